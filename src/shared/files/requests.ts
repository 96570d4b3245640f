import { z } from 'zod'
import { jsonText } from '../json-text'

/** With a `parseId` the work can be ended before it is done. */
export const LocalParseRequestSchema = jsonText(z.object({ filePath: z.string(), parseId: z.string().optional() }))
