// Where "previous" and "next" lead in a chat: to what the user said.
import { isUserNavigationMessage } from '../minimap/anchors'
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
  const first = findFirst(rows)
  if (!first) return null
  if (first.top < -TOLERANCE && isStop(items[first.index])) return first.index
  for (let index = first.index - 1; index > 0; index--) if (isStop(items[index])) return index
  return 0
}

/** The row to go to; null when only the end of the chat follows. */
export function findNextStop(items: readonly MessageRenderItem[], rows: readonly RenderedRow[]): number | null {
  const first = findFirst(rows)
  const index = first ? items.findIndex((item, index) => index > first.index && isStop(item)) : -1
  return index < 0 ? null : index
}

function findFirst(rows: readonly RenderedRow[]): RenderedRow | undefined {
  return rows.find(({ bottom }) => bottom > TOLERANCE)
}

function isStop(item: MessageRenderItem | undefined): boolean {
  return item?.messages.some(isUserNavigationMessage) ?? false
}
