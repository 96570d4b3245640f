/*
 * Leaves out messages still generating, failed or marking a fork; the reminder step returns its
 * list unchanged.
 */
import type { Message } from '../../../../shared/session/message'

export async function buildContext(messages: readonly Message[], _options: object): Promise<Message[]> {
  return messages.filter(m => !m.generating && !m.error && !m.isForkMarker)
}
export const insertTimeGapReminders = (messages: Message[], _options: object) => messages
