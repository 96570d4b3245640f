interface Checkpoint {
  write: () => Promise<void>
  resolve: () => void
  reject: (error: unknown) => void
}

interface ReplyWrites {
  inFlight?: Promise<void>
  /** The newest checkpoint, which waits for the running one. */
  pending?: Checkpoint
  cacheUpdates: Set<Promise<unknown>>
  /** Nothing on the way is written any more. */
  terminalRequested: boolean
  terminal?: Promise<void>
}

/** Orders the writes of each reply, so that what is written last is its end and never an older state. */
export class StreamingWriteCoordinator {
  private readonly replies = new Map<string, ReplyWrites>()

  /** Resolves when the write has run, or at once when a newer one or the end has taken its place. */
  scheduleCheckpoint(key: string, write: () => Promise<void>): Promise<void> {
    const writes = this.getWrites(key)
    if (writes.terminalRequested) return Promise.resolve()
    if (!writes.inFlight) return this.runCheckpoint(key, writes, write)
    writes.pending?.resolve()
    return new Promise((resolve, reject) => {
      writes.pending = { write, resolve, reject }
    })
  }

  async runCacheUpdate(key: string, update: () => Promise<void>): Promise<void> {
    const writes = this.getWrites(key)
    if (writes.terminalRequested) return
    const running = update()
    writes.cacheUpdates.add(running)
    try {
      await running
    } finally {
      writes.cacheUpdates.delete(running)
      this.forgetIdle(key, writes)
    }
  }

  isTerminalRequested(key: string): boolean {
    return this.replies.get(key)?.terminalRequested ?? false
  }

  /** Of two ends asked for at once the first is written, and both callers wait for it. */
  persistTerminal(key: string, write: () => Promise<void>): Promise<void> {
    const writes = this.getWrites(key)
    writes.terminalRequested = true
    writes.terminal ??= this.runTerminal(key, writes, write)
    return writes.terminal
  }

  private async runTerminal(key: string, writes: ReplyWrites, write: () => Promise<void>): Promise<void> {
    writes.pending?.resolve()
    writes.pending = undefined
    try {
      await writes.inFlight?.catch(() => {}) // Its own caller hears of it.
      await write()
    } finally {
      writes.terminal = undefined
      this.forgetIdle(key, writes)
    }
  }

  private async runCheckpoint(key: string, writes: ReplyWrites, write: () => Promise<void>): Promise<void> {
    const running = write()
    writes.inFlight = running
    try {
      await running
    } finally {
      writes.inFlight = undefined
      const { pending } = writes
      writes.pending = undefined
      if (pending) this.runCheckpoint(key, writes, pending.write).then(pending.resolve, pending.reject)
      else this.forgetIdle(key, writes)
    }
  }

  private getWrites(key: string): ReplyWrites {
    const known = this.replies.get(key)
    if (known) return known
    const writes: ReplyWrites = { cacheUpdates: new Set(), terminalRequested: false }
    this.replies.set(key, writes)
    return writes
  }

  private forgetIdle(key: string, writes: ReplyWrites): void {
    const isBusy = writes.inFlight || writes.pending || writes.terminal || writes.cacheUpdates.size > 0
    if (!isBusy && this.replies.get(key) === writes) this.replies.delete(key)
  }
}
