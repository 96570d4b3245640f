import { z } from 'zod'
import { jsonText } from '../json-text'

export const LocalParseRequestSchema = jsonText(
  z.object({
    filePath: z.string(),
    /** With it the work can be ended before it is done. */
    parseId: z.string().optional(),
    /** The blob that is to hold the text: a long one would stop the page if it had to send it back. */
    storeAs: z.string().optional(),
  }),
)
