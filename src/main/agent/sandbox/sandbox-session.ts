import { ConfinedShell, type Room } from './confine'

/** How long a cancellation waits for its command: some services number their calls anew in each reply. */
const EARLY_CANCEL_MS = 30_000

interface Run {
  toolCallId?: string
  stop: AbortController
}

/** The room of one chat, and what runs in it. */
export class SandboxSession {
  readonly shell: ConfinedShell
  private readonly running = new Set<Run>()
  /** Tool calls that were cancelled before they came, each with the time. */
  private readonly cancelledEarly = new Map<string, number>()

  constructor(readonly room: Room) {
    this.shell = new ConfinedShell(room)
  }

  get workingDirectory(): string {
    return this.room.workingDirectoryGrant.root
  }

  /** Does what people can cancel, by its tool call or with all else in this room. */
  async run<Result>(toolCallId: string | undefined, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const run = { toolCallId, stop: new AbortController() }
    if (toolCallId !== undefined) {
      const cancelled = this.cancelledEarly.get(toolCallId) ?? Number.NEGATIVE_INFINITY
      if (Date.now() - cancelled < EARLY_CANCEL_MS) run.stop.abort()
      this.cancelledEarly.delete(toolCallId)
    }
    this.running.add(run)
    try {
      return await work(run.stop.signal)
    } finally {
      this.running.delete(run)
    }
  }

  /** Whether something was running. */
  cancel(toolCallId?: string): boolean {
    const runs = [...this.running].filter(run => toolCallId === undefined || run.toolCallId === toolCallId)
    for (const run of runs) run.stop.abort()
    if (!runs.length && toolCallId !== undefined) this.cancelledEarly.set(toolCallId, Date.now())
    return runs.length > 0
  }
}
