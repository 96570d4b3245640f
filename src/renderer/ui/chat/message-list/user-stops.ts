// Where "previous" leads in a chat: to what the user said.
import type { Message } from '../../../../shared/session/message'
import type { MessageRenderItem } from './render-items'

/** A row that is drawn, with its place below the upper edge of the list. */
export interface RenderedRow {
  index: number
  top: number
  bottom: number
}

const TOLERANCE = 2

/** The row to go to; null when none is in view. */
export function findPreviousStop(items: readonly MessageRenderItem[], rows: readonly RenderedRow[]): number | null {
  const first = rows.find(({ bottom }) => bottom > TOLERANCE)
  if (!first) return null
  const isStop = (index: number) => items[index]?.messages.some(isUserNavigationMessage) ?? false
  if (first.top < -TOLERANCE && isStop(first.index)) return first.index
  for (let index = first.index - 1; index > 0; index--) if (isStop(index)) return index
  return 0
}

export function isUserNavigationMessage({ role, isSummary, backgroundTask }: Message): boolean {
  return role === 'user' && !isSummary && !backgroundTask
}
