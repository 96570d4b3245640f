import { getLogger } from '../../platform/logging/logger'
import type { TokenTask } from './analyze-tokens'
import { countTasks } from './count-tasks'
import { getTextLength } from './message-tokens'
import { storeCounts, type TokenResult } from './store-counts'
import type { TokenizerType } from './tokenizer-type'

/** Between two writes, while more is being counted: each one writes the whole chat. */
const WRITE_INTERVAL_MS = 1000

/** So many characters are counted together. */
const TOGETHER_LENGTH = 65_536
/** For the page to be idle. */
const LONGEST_WAIT_MS = 1000

const log = getLogger('token-estimation:queue')

/** Counts what the messages of one chat lack, one after the other, and stores it with them. */
export class ComputationQueue {
  /** The next one last. */
  private pending: TokenTask[] = []
  private results: TokenResult[] = []
  /** What is being counted or saved, which the chat still seems to lack. */
  private readonly taken = new Map<object, TokenizerType>()
  private isRunning = false
  private readonly stopping = new AbortController()

  constructor(
    private readonly sessionId: string,
    private readonly count = countTasks,
    private readonly store = storeCounts,
    private readonly waitForTurn = pageIsIdle,
  ) {}

  /** All that the chat lacks, the most urgent first. Whatever else was waiting is dropped. */
  setTasks(tasks: readonly TokenTask[]): void {
    if (this.stopping.signal.aborted) return
    this.pending = tasks.filter(task => this.taken.get(getSource(task)) !== task.tokenizerType).reverse()
    if (!this.isRunning) void this.run()
  }

  /** For good. What has been counted is stored. */
  stop(): void {
    this.pending = []
    this.stopping.abort()
  }

  private async run(): Promise<void> {
    this.isRunning = true
    let lastWrite = Date.now()
    while (this.pending.length > 0) {
      await this.countNext()
      if (this.pending.length > 0 && Date.now() - lastWrite < WRITE_INTERVAL_MS) continue
      await this.save()
      lastWrite = Date.now()
    }
    this.isRunning = false
  }

  private async countNext(): Promise<void> {
    const { signal } = this.stopping
    const tasks = this.takeNext()
    for (const task of tasks) this.taken.set(getSource(task), task.tokenizerType)
    try {
      await this.waitForTurn()
      const counts = await this.count(tasks, signal)
      for (const [index, task] of tasks.entries()) {
        const count = counts[index]
        if (count) this.results.push({ ...task, ...count, calculatedAt: Date.now() })
      }
    } catch (error) {
      if (!signal.aborted) log.error('Task execution failed', error)
    }
  }

  /** The next one, and with a short text the short ones behind it: each way to the worker costs the page time. */
  private takeNext(): TokenTask[] {
    const tasks: TokenTask[] = []
    let length = 0
    for (let task = this.pending.at(-1); task; task = this.pending.at(-1)) {
      length += task.type === 'attachment' ? TOGETHER_LENGTH : getTextLength(task)
      if (tasks.length > 0 && length > TOGETHER_LENGTH) break
      tasks.push(task)
      this.pending.pop()
      if (length >= TOGETHER_LENGTH) break
    }
    return tasks
  }

  private async save(): Promise<void> {
    try {
      if (this.results.length > 0) await this.store(this.sessionId, this.results)
    } catch (error) {
      // They are counted again when somebody asks for them.
      log.warn('Failed to flush updates for session', this.sessionId, error)
    }
    this.results = []
    this.taken.clear()
  }
}

/** What people do goes first. */
const pageIsIdle = () => new Promise<unknown>(resolve => requestIdleCallback(resolve, { timeout: LONGEST_WAIT_MS }))

const getSource = (task: TokenTask) => (task.type === 'attachment' ? task.attachment : task.contentParts)
