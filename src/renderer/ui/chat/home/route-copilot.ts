import { z } from 'zod'
import { ImageSourceSchema } from '../../../../shared/session/session'

/** A persona that chats begin with, as far as this page uses it. */
export const CopilotSchema = z.object({
  id: z.string().min(1).max(200),
  name: z.string().max(1000).catch(''),
  prompt: z.string().max(40_000),
  avatar: ImageSourceSchema.optional().catch(undefined),
  picUrl: z.string().optional().catch(undefined),
  backgroundImage: ImageSourceSchema.optional().catch(undefined),
})
export type Copilot = z.infer<typeof CopilotSchema>

const LONGEST_TEXT = 100_000

/** The copilot that an address carries as JSON. Anything else is no copilot. */
export function readRouteCopilot(text: string | undefined): Copilot | undefined {
  if (!text || text.length > LONGEST_TEXT) return undefined
  try {
    return CopilotSchema.safeParse(JSON.parse(text)).data
  } catch {
    return undefined
  }
}
