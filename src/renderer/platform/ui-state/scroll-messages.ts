// Moves the message list that is on screen; without one nothing happens.
import { type MessageScroller, uiStore } from './ui-store'

type Place = Parameters<MessageScroller['scrollToIndex']>[0]

export function scrollToIndex(
  index: Place['index'],
  align: Place['align'] = 'start',
  behavior: Place['behavior'] = 'auto',
): void {
  uiStore.getState().messageScrolling?.scrollToIndex({ index, align, behavior })
}

export function scrollToBottom(behavior?: Place['behavior']): void {
  scrollToIndex('LAST', 'end', behavior)
}

/** False while that chat, or the message in it, is not on screen. `words` that people have looked for are marked in it. */
export function scrollToMessage(
  sessionId: string,
  messageId: string,
  align: Place['align'] = 'start',
  behavior: Place['behavior'] = 'auto',
  words?: string,
): boolean {
  const scroller = uiStore.getState().messageScrolling
  return scroller?.scrollToMessage(sessionId, { messageId, align, behavior, words }) ?? false
}
