import type { VirtuosoHandle } from 'react-virtuoso'
import type { ScrollBehavior } from './follow-output'

export interface RowPlace {
  index: number
  align: 'start' | 'center'
  /** Kept free above the row. */
  gap?: number
}

const FRAMES_OF_REST = 3
const MOST_ATTEMPTS = 10

/**
 * Scrolls to a row, again and again until that changes nothing: the list only guesses the height of rows that were never
 * drawn, so a long way ends beside its goal, and a list that has just opened still moves by itself. The returned
 * function gives up.
 */
export function bringToPlace(
  list: VirtuosoHandle,
  scroller: Element,
  { index, align, gap = 0 }: RowPlace,
  behavior: ScrollBehavior,
): () => void {
  const go = (how: ScrollBehavior) => list.scrollToIndex({ index, align, offset: -gap, behavior: how })
  let attempts = 1
  let lastPlace: number | undefined
  let place = scroller.scrollTop
  let framesAtRest = 0

  const watch = () => {
    framesAtRest = scroller.scrollTop === place ? framesAtRest + 1 : 0
    place = scroller.scrollTop
    if (framesAtRest >= FRAMES_OF_REST) {
      if (place === lastPlace || attempts === MOST_ATTEMPTS) return
      attempts++
      lastPlace = place
      framesAtRest = 0
      go('auto')
    }
    frame = requestAnimationFrame(watch)
  }
  go(behavior)
  let frame = requestAnimationFrame(watch)
  return () => cancelAnimationFrame(frame)
}
