/** Some parts get their final size only when the page has been drawn again for a small or a large screen. */
const SETTLING_MILLISECONDS = 500

/**
 * Where people read. A new width breaks every line anew, and the browser then holds on to the text that the upper edge
 * cuts, or to none at all; this is the text a little further down.
 */
export class ReadingPlace {
  private text: Element | undefined
  private top = 0
  private width = 0
  private changedAt = Number.NEGATIVE_INFINITY

  /** Looks where they read now. The same text is kept for as long as it doesn't move. */
  update(scroller: HTMLElement): void {
    this.width = scroller.clientWidth
    if (Math.abs(this.measureMove()) < 2) return
    const { left, top, width, height } = scroller.getBoundingClientRect()
    const text = document.elementFromPoint(left + width / 2, top + height / 4)
    this.text = text && scroller.contains(text) ? text : undefined
    this.top = this.text?.getBoundingClientRect().top ?? 0
  }

  /** How far the text has gone because the list has got another width. */
  measureShift(scroller: HTMLElement): number {
    const now = performance.now()
    if (scroller.clientWidth !== this.width) this.changedAt = now
    return this.text?.isConnected && now - this.changedAt < SETTLING_MILLISECONDS ? this.measureMove() : 0
  }

  private measureMove(): number {
    return this.text?.isConnected ? this.text.getBoundingClientRect().top - this.top : Number.POSITIVE_INFINITY
  }
}
