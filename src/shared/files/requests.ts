import { z } from 'zod'
import { jsonText } from '../json-text'

export const LocalParseRequestSchema = jsonText(
  z.object({
    filePath: z.string(),
    /** With it the work can be ended before it is done. */
    parseId: z.string().optional(),
    /** The blob that is to hold the text: a long one would stop the page if it had to send it back. */
    storeAs: z.string().optional(),
    /** Lets the hosted service read the file, which it gets for that; it wants to know the type. */
    hosted: z.object({ mimeType: z.string() }).optional(),
  }),
)
export type LocalParseRequest = z.output<typeof LocalParseRequestSchema>
