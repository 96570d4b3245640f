// Where the second column of the panel goes: beside the first one, or over it where there is no room.

export const SUB_PAGE_WIDTH = 240
const NARROWEST = 200
/** From the edges of the window. */
const MARGIN = 8
/** Between the two. */
const GAP = 4

interface Surroundings {
  panel: { left: number; top: number; width: number; height: number }
  window: { width: number; height: number }
  /** Of the second column. */
  height: number
  /** Of the row that it belongs to, in the panel. Without it both columns end at the same height. */
  rowTop?: number
  /** There rows lead to the left. */
  isRightToLeft?: boolean
}

/** In pixels from the panel's corner. */
export function placeSubPage(surroundings: Surroundings) {
  const { panel, window, height, rowTop = panel.height - height, isRightToLeft = false } = surroundings
  const left = panel.left - MARGIN - GAP
  const right = window.width - panel.left - panel.width - MARGIN - GAP
  const [ahead, behind] = isRightToLeft ? [left, right] : [right, left]
  const isAhead = ahead >= SUB_PAGE_WIDTH || ahead >= behind
  const room = isAhead ? ahead : behind
  const top = clamp(rowTop, MARGIN - panel.top, window.height - MARGIN - height - panel.top)
  if (room >= NARROWEST) {
    const width = Math.min(SUB_PAGE_WIDTH, room)
    return { width, top, left: isAhead === isRightToLeft ? -width - GAP : panel.width + GAP }
  }
  const width = Math.min(SUB_PAGE_WIDTH, window.width - 2 * MARGIN)
  return { width, top, left: clamp(panel.left, MARGIN, window.width - MARGIN - width) - panel.left }
}

/** The lower limit wins where both can't be kept. */
const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(value, most))
