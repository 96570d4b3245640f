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
    const timer = setTimeout(() => {
      const waiting = this.replies.get(key)?.waiting
      if (waiting === undefined) this.replies.delete(key)
      else this.showNow(key, waiting)
    }, SHOW_INTERVAL_MS)
    this.replies.set(key, { timer })
    this.show(reply)
  }
}
