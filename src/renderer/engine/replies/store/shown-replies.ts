/** A drawing of the window takes this long, so more changes than that would only be work. */
const SHOW_INTERVAL_MS = 16

interface ShownReply<Reply> {
  timer: ReturnType<typeof setTimeout>
  /** The newest state, which waits for its turn. */
  waiting?: Reply
}

/**
 * Shows replies while they grow, each at most once per drawing: a model may send thousands of pieces a second. By timer,
 * since a hidden window draws nothing and must stay up to date all the same.
 */
export class ShownReplies<Reply> {
  private readonly replies = new Map<string, ShownReply<Reply>>()

  constructor(private readonly show: (reply: Reply) => void) {}

  /** The first state at once, later ones when it is their turn. */
  update(key: string, reply: Reply): void {
    const shown = this.replies.get(key)
    if (shown) shown.waiting = reply
    else this.showNow(key, reply)
  }

  /** Shows what waits, of all replies whose key begins so. */
  flush(keyStart: string): void {
    for (const [key, { waiting }] of [...this.replies]) {
      if (waiting !== undefined && key.startsWith(keyStart)) this.showNow(key, waiting)
    }
  }

  /** The reply has ended: what waits is older than its end. */
  drop(key: string): void {
    clearTimeout(this.replies.get(key)?.timer)
    this.replies.delete(key)
  }

  private showNow(key: string, reply: Reply): void {
    clearTimeout(this.replies.get(key)?.timer)
    const due = performance.now() + SHOW_INTERVAL_MS
    const shown: ShownReply<Reply> = { timer: setTimeout(takeBreath, SHOW_INTERVAL_MS) }
    this.replies.set(key, shown)
    this.show(reply)

    const showNext = () => {
      if (shown.waiting === undefined) this.replies.delete(key)
      else this.showNow(key, shown.waiting)
    }
    /** A long reply takes long to draw, and the page has as much time for everything else. */
    function takeBreath() {
      const delay = performance.now() - due
      if (delay < 1) showNext()
      else shown.timer = setTimeout(showNext, delay)
    }
  }
}
