import { isDeepStrictEqual } from 'node:util'
import type { UserExecRequest, UserExecResult } from '../../../shared/commands/user-exec'
import { PageGoneError, runningCommands } from '../../commands/running-commands'

const COMPLETED_TTL_MS = 600_000
const MAX_COMPLETED_ENTRIES = 32

interface Entry {
  /** What must be the same when the call comes again. */
  binding: Partial<UserExecRequest>
  result: Promise<UserExecResult>
  completedAt?: number
}

type Execute = (request: UserExecRequest, signal: AbortSignal) => Promise<UserExecResult>

/** Runs each tool call once, however often it is asked for: the page may have been loaded anew meanwhile. */
export class UserExecRunner {
  /** The oldest first. */
  private readonly entries = new Map<string, Entry>()

  constructor(
    private readonly execute: Execute,
    private readonly now: () => number = Date.now,
  ) {}

  run(request: UserExecRequest): Promise<UserExecResult> {
    const { sessionId = '', toolCallId, command, cwd, retryOf, shell, baseCwd, injectBundledNode } = request
    const call = { place: 'outside', sessionId, toolCallId } as const
    if (!toolCallId) return runningCommands.run(call, signal => this.execute(request, signal))
    this.prune()
    const key = `${sessionId}:${toolCallId}`
    const binding = { command, cwd, retryOf, shell, baseCwd, injectBundledNode }
    const known = this.entries.get(key)
    if (known && isDeepStrictEqual(known.binding, binding)) return known.result
    if (known) {
      const stderr = `Tool call ${toolCallId} was reused with a different command or working directory, or retry binding`
      return Promise.resolve({ success: false, stdout: '', stderr, exitCode: null })
    }

    const forget = () => {
      if (this.entries.get(key) === entry) this.entries.delete(key)
    }
    const result = runningCommands.run(call, async signal => {
      // A call that was stopped may come again, as when the service breaks off the reply, and people retry that. What has
      // ended with its page is not run again by the next one.
      const isStopped = () => signal.aborted && !(signal.reason instanceof PageGoneError)
      signal.addEventListener('abort', () => isStopped() && forget())
      const result = await this.execute(request, signal)
      if (result.needsApproval || isStopped()) forget() // It has not run yet, or not to its end.
      return result
    })
    const entry: Entry = { binding, result }
    this.entries.set(key, entry)
    void result.then(() => {
      entry.completedAt = this.now()
      this.prune()
    })
    return result
  }

  private prune(): void {
    const completed = [...this.entries]
      .flatMap(([key, { completedAt }]) => (completedAt === undefined ? [] : [{ key, completedAt }]))
      .sort((one, other) => other.completedAt - one.completedAt)
    const isOld = ({ completedAt }: { completedAt: number }) => this.now() - completedAt >= COMPLETED_TTL_MS
    for (const [index, entry] of completed.entries())
      if (index >= MAX_COMPLETED_ENTRIES || isOld(entry)) this.entries.delete(entry.key)
  }
}
