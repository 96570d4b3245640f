/**
 * Keeps what people read where it is while rows above it change their height: rows are drawn a good way ahead, and are
 * seldom as high as the list has guessed. The view moves as far as the row at its upper edge is pushed, within the same
 * frame. The list by itself would move it a frame later, and would also follow a reply that grows below.
 */
export function keepRowsInPlace(
  scroller: HTMLElement,
  { isMoving, onMove }: { isMoving(): boolean; onMove(movement: number): void },
): () => void {
  let anchor: { row: Element; place: number } | undefined
  const placeOf = (row: Element) => row.getBoundingClientRect().top + scroller.scrollTop
  const remember = () => {
    const { top } = scroller.getBoundingClientRect()
    const rows = [...scroller.querySelectorAll('[data-item-index]')]
    const row = rows.find(candidate => candidate.getBoundingClientRect().bottom > top)
    anchor = row && { row, place: placeOf(row) }
  }
  const scrollBy = scroller.scrollBy.bind(scroller)
  const follow = () => {
    const movement = anchor?.row.isConnected && !isMoving() ? placeOf(anchor.row) - anchor.place : 0
    if (Math.abs(movement) >= 1) {
      const before = scroller.scrollTop
      scrollBy({ top: movement, behavior: 'instant' })
      onMove(scroller.scrollTop - before)
    }
    remember()
  }
  // The list moves the view by this method, and uses it for nothing else.
  scroller.scrollBy = follow

  // Before the list hears of it and draws other rows.
  scroller.addEventListener('scroll', remember, { capture: true, passive: true })
  const observer = new ResizeObserver(follow)
  const rows = scroller.querySelector('[data-testid=virtuoso-item-list]')
  if (rows) observer.observe(rows)
  return () => {
    observer.disconnect()
    scroller.removeEventListener('scroll', remember, { capture: true })
  }
}
