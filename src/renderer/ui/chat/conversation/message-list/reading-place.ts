/** Some parts get their final size only later, when they have been drawn again for a small or a large screen. */
const SETTLING_MILLISECONDS = 2000

/**
 * Where people read. A new width breaks every line anew, and the browser then holds on to the text that the upper edge
 * cuts, or to none at all; this is the text a little further down.
 */
export class ReadingPlace {
  private text: Element | undefined
  private top = 0
  private width = 0
  private heldUntil = 0

  /** Looks where they read now. The same text is kept for as long as it doesn't move. */
  update(scroller: HTMLElement): void {
    this.width ||= scroller.clientWidth
    // The browser's own correction may be told of before the new width is.
    if (this.isHeld || scroller.clientWidth !== this.width || Math.abs(this.measureMove()) < 2) return
    const { left, top, width, height } = scroller.getBoundingClientRect()
    const text = document.elementFromPoint(left + width / 2, top + height / 4)
    this.text = text && scroller.contains(text) ? text : undefined
    this.top = this.text?.getBoundingClientRect().top ?? 0
  }

  /** How far the text has gone because the list has got another width. */
  measureShift(scroller: HTMLElement): number {
    if (scroller.clientWidth !== this.width) this.heldUntil = performance.now() + SETTLING_MILLISECONDS
    this.width = scroller.clientWidth
    return this.isHeld && this.text?.isConnected ? this.measureMove() : 0
  }

  /** People go somewhere else, or change what they see. */
  release(): void {
    this.heldUntil = 0
  }

  private get isHeld(): boolean {
    return performance.now() < this.heldUntil
  }

  private measureMove(): number {
    return this.text?.isConnected ? this.text.getBoundingClientRect().top - this.top : Number.POSITIVE_INFINITY
  }
}
