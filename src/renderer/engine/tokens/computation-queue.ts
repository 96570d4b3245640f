import { getLogger } from '../../platform/logging/logger'
import type { TokenTask } from './analyze-tokens'
import { countTask } from './count-task'
import { storeCounts, type TokenResult } from './store-counts'

/** Between two writes, while more is being counted: each one writes the whole chat. */
const WRITE_INTERVAL_MS = 1000

/** For the page to be idle. */
const LONGEST_WAIT_MS = 1000

const log = getLogger('token-estimation:queue')

/** Counts what the messages of one chat lack, one after the other, and stores it with them. */
export class ComputationQueue {
  /** The next one last. */
  private pending: TokenTask[] = []
  private current: TokenTask | undefined
  /** By what was counted. */
  private readonly unsaved = new Map<object, TokenResult>()
  private isRunning = false
  private readonly stopping = new AbortController()

  constructor(
    private readonly sessionId: string,
    private readonly count = countTask,
    private readonly store = storeCounts,
    private readonly waitForTurn = pageIsIdle,
  ) {}

  /** All that the chat lacks, the most urgent first. Whatever else was waiting is dropped. */
  setTasks(tasks: readonly TokenTask[]): void {
    if (this.stopping.signal.aborted) return
    this.pending = tasks.filter(task => !this.isTaken(task)).reverse()
    if (!this.isRunning) void this.run()
  }

  /** For good. What has been counted is stored. */
  stop(): void {
    this.pending = []
    this.stopping.abort()
  }

  /** The chat still lacks what has not been stored. */
  private isTaken(task: TokenTask): boolean {
    const source = getSource(task)
    const taken = this.current && getSource(this.current) === source ? this.current : this.unsaved.get(source)
    return taken?.tokenizerType === task.tokenizerType
  }

  private async run(): Promise<void> {
    this.isRunning = true
    let lastWrite = Date.now()
    for (let task = this.pending.pop(); task; task = this.pending.pop()) {
      await this.runTask(task)
      if (this.pending.length > 0 && Date.now() - lastWrite < WRITE_INTERVAL_MS) continue
      await this.save()
      lastWrite = Date.now()
    }
    this.isRunning = false
  }

  private async runTask(task: TokenTask): Promise<void> {
    const { signal } = this.stopping
    this.current = task
    try {
      await this.waitForTurn()
      const count = await this.count(task, signal)
      this.unsaved.set(getSource(task), { ...task, ...count, calculatedAt: Date.now() })
    } catch (error) {
      if (!signal.aborted) log.error('Task execution failed', task.messageId, error)
    }
    this.current = undefined
  }

  private async save(): Promise<void> {
    if (this.unsaved.size === 0) return
    try {
      await this.store(this.sessionId, [...this.unsaved.values()])
    } catch (error) {
      // They are counted again when somebody asks for them.
      log.warn('Failed to flush updates for session', this.sessionId, error)
    }
    this.unsaved.clear()
  }
}

/** Each text costs the page little, but there may be thousands: what people do goes first. */
const pageIsIdle = () => new Promise<unknown>(resolve => requestIdleCallback(resolve, { timeout: LONGEST_WAIT_MS }))

const getSource = (task: TokenTask) => (task.type === 'attachment' ? task.attachment : task.contentParts)
