// Moves the message list that is on screen; without one nothing happens.
import { type MessageScroller, uiStore } from '../../platform/ui-state/ui-store'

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
