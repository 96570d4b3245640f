// The stops of replies that are under way or have failed: one for each chat, and one for each reply.

export type ReplyStopStatus = 'idle' | 'stopping' | 'failed'

interface ReplyStopOperation {
  status: 'stopping' | 'failed'
  /** Absent once it has failed. */
  task?: Promise<void>
}

/** Ids never hold this character, so no key is the beginning of another chat's. */
const SEPARATOR = '\0'

export const sessionStopOperationKey = (sessionId: string) => `session:${sessionId}`

export const messageStopOperationKey = (sessionId: string, messageId: string) =>
  `message:${sessionId}${SEPARATOR}${messageId}`

/** Part of `GenerationRuntimeStore`, which ends them with the replies that they are for. */
export class StopOperations {
  private readonly operations = new Map<string, ReplyStopOperation>()
  /** The last stop of each chat. */
  private readonly lastStops = new Map<string, Promise<unknown>>()

  constructor(private readonly notify: () => void) {}

  getGenerationStopStatus(key: string | undefined): ReplyStopStatus {
    return (key !== undefined && this.operations.get(key)?.status) || 'idle'
  }

  /** Runs a stop. Whoever asks for the same one while it runs gets its promise. */
  startGenerationStop(key: string, stop: () => unknown): Promise<void> {
    const running = this.operations.get(key)
    if (running?.status === 'stopping' && running.task) return running.task

    const operation: ReplyStopOperation = { status: 'stopping' }
    this.operations.set(key, operation)
    this.notify()
    const run = async () => void (await stop())
    const task = run()
    operation.task = task
    task.then(
      () => this.clearGenerationStopOperation(key, operation),
      () => {
        if (this.operations.get(key) !== operation) return
        this.operations.set(key, { status: 'failed' })
        this.notify()
      },
    )
    return task
  }

  /** Lets the stops of one chat run one after the other, whether the earlier one failed or not. */
  async serializeSessionStop(sessionId: string, task: () => Promise<void>): Promise<void> {
    const earlier = this.lastStops.get(sessionId)
    const running = earlier ? earlier.then(task) : task()
    const settled = running.catch(() => {}) // The caller hears of it, below.
    this.lastStops.set(sessionId, settled)
    try {
      await running
    } finally {
      if (this.lastStops.get(sessionId) === settled) this.lastStops.delete(sessionId)
    }
  }

  /** With an operation given, only while the key still has that one. */
  clearGenerationStopOperation(key: string, operation = this.operations.get(key)): void {
    if (!operation || this.operations.get(key) !== operation) return
    this.operations.delete(key)
    this.notify()
  }

  /** For a reply that is finished or deleted. */
  clearMessageGenerationStopOperation(sessionId: string, messageId: string): void {
    this.clearGenerationStopOperation(messageStopOperationKey(sessionId, messageId))
  }

  /** For a deleted chat. */
  clearSessionGenerationStopOperations(sessionId: string): void {
    const ofSession = sessionStopOperationKey(sessionId)
    const ofMessages = messageStopOperationKey(sessionId, '')
    const keys = [...this.operations.keys()].filter(key => key === ofSession || key.startsWith(ofMessages))
    for (const key of keys) this.operations.delete(key)
    if (keys.length > 0) this.notify()
  }

  /** A new reply is being written: nobody wants to stop once more what was there before. */
  forgetFailures(sessionId: string, messageId: string): void {
    for (const key of [sessionStopOperationKey(sessionId), messageStopOperationKey(sessionId, messageId)]) {
      if (this.getGenerationStopStatus(key) === 'failed') this.clearGenerationStopOperation(key)
    }
  }
}
