import type { Message } from '../../../../shared/session/message'

/** Stands in until the program sums up the older part of a long chat: there is always room for one more message. */
export async function runCompactionWithUIState(
  _sessionId: string,
  _options: { pendingMessage?: Message } = {},
): Promise<{ success: boolean; compacted: boolean; error?: string }> {
  return { success: true, compacted: false }
}
