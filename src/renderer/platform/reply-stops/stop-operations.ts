// The stops of replies that are under way or have failed: one for each chat, and one for each reply.

export type ReplyStopStatus = 'idle' | 'stopping' | 'failed'

export interface ReplyStop {
  status: 'stopping' | 'failed'
  /** Absent once it has failed. */
  task?: Promise<void>
}

const operations = new Map<string, ReplyStop>()
const listeners = new Set<() => void>()

/** Ids never hold this character, so no key is the beginning of another chat's. */
const SEPARATOR = '\0'

export const sessionStopOperationKey = (sessionId: string) => `session:${sessionId}`

export const messageStopOperationKey = (sessionId: string, messageId: string) =>
  `message:${sessionId}${SEPARATOR}${messageId}`

/** The listener is called after every change. */
export function subscribeGenerationStopOperations(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function getGenerationStopStatus(key: string | undefined): ReplyStopStatus {
  return (key !== undefined && operations.get(key)?.status) || 'idle'
}

/** Runs a stop. Whoever asks for the same one while it runs gets its promise. */
export function startGenerationStop(key: string, stop: () => unknown): Promise<void> {
  const running = operations.get(key)
  if (running?.status === 'stopping' && running.task) return running.task

  const operation: ReplyStop = { status: 'stopping' }
  operations.set(key, operation)
  notify()
  const run = async () => void (await stop())
  const task = run()
  operation.task = task
  task.then(
    () => clearGenerationStopOperation(key, operation),
    () => {
      if (operations.get(key) !== operation) return
      operations.set(key, { status: 'failed' })
      notify()
    },
  )
  return task
}

/** With an operation given, only while the key still has that one. */
export function clearGenerationStopOperation(key: string, operation = operations.get(key)): void {
  if (!operation || operations.get(key) !== operation) return
  operations.delete(key)
  notify()
}

/** For a reply that is finished or deleted. */
export function clearMessageGenerationStopOperation(sessionId: string, messageId: string): void {
  clearGenerationStopOperation(messageStopOperationKey(sessionId, messageId))
}

/** For a deleted chat. */
export function clearSessionGenerationStopOperations(sessionId: string): void {
  const ofMessages = messageStopOperationKey(sessionId, '')
  const keys = [...operations.keys()].filter(
    key => key === sessionStopOperationKey(sessionId) || key.startsWith(ofMessages),
  )
  for (const key of keys) operations.delete(key)
  if (keys.length > 0) notify()
}

function notify() {
  for (const listener of listeners) listener()
}
