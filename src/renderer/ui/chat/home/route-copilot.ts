import { type Copilot, CopilotSchema } from '../../../agent/copilots/copilot'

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
