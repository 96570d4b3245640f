// All that runs for models, and what a stop does to it.

/** What a stop can name: a command, a script or a search, by its tool call or with all others of its chat. */
export interface Call {
  /** In the closed room of its chat, or outside, on the user's own machine. */
  place: 'room' | 'outside'
  sessionId: string
  toolCallId?: string
}

interface Run extends Call {
  stop: AbortController
  result: Promise<unknown>
}

/** How long a stop waits for its command. */
const EARLY_STOP_MS = 30_000
/** A stop that comes this soon after the end is late. The same call may come again, once people have allowed it. */
const LATE_STOP_MS = 1000

/** Why all of them end. People have stopped none of them. */
export class PageGoneError extends Error {
  override message = 'The page has gone'
}

/** Work gets a signal and hands it to `runProgram`, which ends a program with all that it started. */
class RunningCommands {
  private readonly running = new Set<Run>()
  /** Calls that were stopped before they came, and calls that have ended, each with the time. */
  private readonly stoppedEarly = new Map<string, number>()
  private readonly ended = new Map<string, number>()

  run<Result>(call: Call, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    const stop = new AbortController()
    forgetOld(this.stoppedEarly, EARLY_STOP_MS)
    forgetOld(this.ended, LATE_STOP_MS)
    if (this.stoppedEarly.delete(keyOf(call))) stop.abort()
    const result = work(stop.signal).finally(() => {
      this.running.delete(run)
      this.ended.set(keyOf(call), Date.now())
    })
    const run: Run = { ...call, stop, result }
    this.running.add(run)
    return result
  }

  /** Without a tool call it means all that its chat runs in that place. Tells whether something was running. */
  stop(call: Call): boolean {
    const { place, sessionId, toolCallId } = call
    const runs = [...this.running].filter(
      run =>
        run.place === place &&
        run.sessionId === sessionId &&
        (toolCallId === undefined || run.toolCallId === toolCallId),
    )
    for (const { stop } of runs) stop.abort()
    forgetOld(this.ended, LATE_STOP_MS)
    if (!runs.length && toolCallId !== undefined && !this.ended.has(keyOf(call)))
      this.stoppedEarly.set(keyOf(call), Date.now())
    return runs.length > 0
  }

  /** For a page that has gone, and for the end of the program. It is over when all of them have ended. */
  async stopAll(place: Call['place']): Promise<void> {
    const runs = [...this.running].filter(run => run.place === place)
    for (const { stop } of runs) stop.abort(new PageGoneError())
    await Promise.allSettled(runs.map(({ result }) => result))
  }
}

export const runningCommands = new RunningCommands()

const keyOf = ({ place, sessionId, toolCallId }: Call) => [place, sessionId, toolCallId].join(':')

function forgetOld(times: Map<string, number>, age: number): void {
  for (const [key, time] of times) if (Date.now() - time >= age) times.delete(key)
}
