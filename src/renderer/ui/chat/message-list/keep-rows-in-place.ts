/**
 * While people scroll up, the list moves the view by every change of its height, so that rows above that turn out
 * higher than guessed push nothing away. A reply that grows below changes the height as well, and would carry them
 * along. So the view moves as far as the row at its upper edge has been pushed, and no further.
 */
export function keepRowsInPlace(scroller: HTMLElement, onMove: (movement: number) => void): void {
  let anchor: { row: Element; place: number } | undefined
  const placeOf = (row: Element) => row.getBoundingClientRect().top + scroller.scrollTop
  const remember = () => {
    const { top } = scroller.getBoundingClientRect()
    const rows = scroller.querySelectorAll('[data-item-index]')
    const row = [...rows].find(candidate => candidate.getBoundingClientRect().bottom > top)
    anchor = row && { row, place: placeOf(row) }
  }
  // Before the list hears of it and draws other rows.
  scroller.addEventListener('scroll', remember, { capture: true, passive: true })

  const scrollBy = scroller.scrollBy.bind(scroller)
  // The list uses this method for nothing else.
  scroller.scrollBy = (options?: ScrollToOptions | number) => {
    if (typeof options !== 'object') return
    const before = scroller.scrollTop
    scrollBy({ ...options, top: anchor?.row.isConnected ? placeOf(anchor.row) - anchor.place : options.top })
    onMove(scroller.scrollTop - before)
  }
}

/** Rows that are measured and drawn again within one frame make the browser report an error, which it is not. */
export function ignoreMeasuringErrors(): () => void {
  const ignore = (event: ErrorEvent) => {
    if (event.message.startsWith('ResizeObserver loop')) event.stopImmediatePropagation()
  }
  addEventListener('error', ignore, { capture: true })
  return () => removeEventListener('error', ignore, { capture: true })
}
