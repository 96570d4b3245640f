import { isDeepStrictEqual } from 'node:util'
import type { UserExecRequest, UserExecResult } from '../../../shared/commands/user-exec'

const COMPLETED_TTL_MS = 600_000
const MAX_COMPLETED_ENTRIES = 32

interface Entry {
  /** What must be the same when the call comes again. */
  binding: Partial<UserExecRequest>
  result: Promise<UserExecResult>
  stop: AbortController
  completedAt?: number
}

type Execute = (request: UserExecRequest, signal: AbortSignal) => Promise<UserExecResult>
type Call = Pick<UserExecRequest, 'sessionId' | 'toolCallId'>

/** Runs each tool call once, however often it is asked for: the page may have been loaded anew meanwhile. */
export class UserExecRunner {
  /** The oldest first. */
  private readonly entries = new Map<string, Entry>()
  /** Also those without a tool call. */
  private readonly running = new Map<AbortController, Promise<UserExecResult>>()

  constructor(
    private readonly execute: Execute,
    private readonly now: () => number = Date.now,
  ) {}

  run(request: UserExecRequest): Promise<UserExecResult> {
    if (!request.toolCallId) return this.start(request).result
    this.prune()
    const { command, cwd, retryOf, shell, baseCwd, injectBundledNode } = request
    const binding = { command, cwd, retryOf, shell, baseCwd, injectBundledNode }
    const known = this.entries.get(keyOf(request))
    if (known && isDeepStrictEqual(known.binding, binding)) return known.result
    if (known) {
      const stderr = `Tool call ${request.toolCallId} was reused with a different command or working directory, or retry binding`
      return Promise.resolve({ success: false, stdout: '', stderr, exitCode: null })
    }
    const entry: Entry = { binding, ...this.start(request) }
    this.entries.set(keyOf(request), entry)
    void entry.result.then(({ needsApproval }) => {
      if (needsApproval) this.forget(request, entry) // It has not run yet.
      entry.completedAt = this.now()
      this.prune()
    })
    return entry.result
  }

  /** The same call may come again: it is cancelled, too, when the service breaks off the reply, and people retry that. */
  cancel(call: Call): { killed: boolean } {
    const entry = call.toolCallId ? this.entries.get(keyOf(call)) : undefined
    const killed = entry !== undefined && this.running.has(entry.stop)
    if (killed) {
      entry.stop.abort()
      this.forget(call, entry)
    }
    return { killed }
  }

  /** Ends all that runs, also what is still about to start. */
  async stop(): Promise<void> {
    for (const stop of this.running.keys()) stop.abort()
    await Promise.all(this.running.values())
  }

  private start(request: UserExecRequest): Pick<Entry, 'result' | 'stop'> {
    const stop = new AbortController()
    const result = this.execute(request, stop.signal).finally(() => this.running.delete(stop))
    this.running.set(stop, result)
    return { result, stop }
  }

  private forget(call: Call, entry: Entry): void {
    if (this.entries.get(keyOf(call)) === entry) this.entries.delete(keyOf(call))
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

const keyOf = ({ sessionId = '', toolCallId }: Call) => `${sessionId}:${toolCallId}`
