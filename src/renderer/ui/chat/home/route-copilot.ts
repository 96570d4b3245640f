import { type Copilot, CopilotSchema } from '../../../agent/copilots/copilot'

const LONGEST_TEXT = 200_000

/**
 * What an address says of the copilot with which a chat begins. One of people's own list needs only its name there. Any
 * other is written out.
 */
export function toRouteSearch(copilot: Copilot): { copilotId: string } | { copilot: string } {
  const { id, name, prompt, avatar, picUrl, backgroundImage, isToldByOthers } = copilot
  if (!isToldByOthers) return { copilotId: id }
  return { copilot: JSON.stringify({ id, name, prompt, avatar, picUrl, backgroundImage }) }
}

/** The copilot that an address carries as JSON. Anything else is no copilot. Links can come from anybody. */
export function readRouteCopilot(text: string | undefined): Copilot | undefined {
  if (!text || text.length > LONGEST_TEXT) return undefined
  try {
    const { data } = CopilotSchema.safeParse(JSON.parse(text))
    return data && { ...data, isToldByOthers: true }
  } catch {
    return undefined
  }
}
