import { setTimeout as wait } from 'node:timers/promises'
import { getLogger } from '../logging/logger'
import {
  ensureAttachmentNotCanceled,
  processAttachment,
  SessionAttachmentCanceledError,
  type WorkerDependencies,
} from './process-attachment'

const PAUSE_BETWEEN_PASSES = 3000
const PAUSE_AFTER_FAILURE = 10_000

const log = getLogger('session-attachment-rag:file-loaders')

/** Indexes long files one after the other. Without work it sleeps. */
export class AttachmentWorker {
  private readonly stopping = new AbortController()
  private wakeUp = () => {}

  constructor(private readonly dependencies: WorkerDependencies) {}

  start(): void {
    this.startWorkerLoop(this.stopping.signal).catch(error => {
      if (!this.stopping.signal.aborted) log.error('The worker ended:', error)
    })
  }

  /** There is something to do. */
  wake(): void {
    this.wakeUp()
  }

  /** What is under way is left as it is, and can go on from there after the next start. */
  stop(): void {
    this.stopping.abort()
  }

  /** False when there was nothing to do. */
  async processPendingAttachmentsOnce(signal = this.stopping.signal): Promise<boolean> {
    const { store } = this.dependencies
    await store.cleanupInterruptedIndexingAttachments()
    const purged = await store.purgeCanceledSessionAttachments(20)
    const pending = await store.listPendingSessionAttachments(5)
    for (const { id, filename } of pending) {
      signal.throwIfAborted()
      if (!(await store.markSessionAttachmentIndexing(id))) continue // canceled meanwhile
      try {
        await processAttachment(id, this.dependencies, signal)
        if (await store.markSessionAttachmentReady(id)) continue
        await ensureAttachmentNotCanceled(store, id)
        throw new Error(`Failed to mark attachment ${id} ready`)
      } catch (error) {
        signal.throwIfAborted()
        if (error instanceof SessionAttachmentCanceledError) {
          await store.deleteAttachmentGraphsBatch([id])
          continue
        }
        log.error(`Failed to process attachment ${id} (${filename}):`, error)
        await store.markSessionAttachmentFailed(id, error instanceof Error ? error.message : String(error))
      }
    }
    return purged + pending.length > 0
  }

  private async startWorkerLoop(signal: AbortSignal): Promise<void> {
    await this.dependencies.store.openIndexes()
    for (;;) {
      const woken = new Promise<void>(resolve => {
        this.wakeUp = resolve
      })
      try {
        const hadWork = await this.processPendingAttachmentsOnce(signal)
        if (!hadWork) await woken
        else await wait(PAUSE_BETWEEN_PASSES, undefined, { signal })
      } catch (error) {
        signal.throwIfAborted()
        log.error('Session attachment rag worker loop error:', error)
        await wait(PAUSE_AFTER_FAILURE + PAUSE_BETWEEN_PASSES, undefined, { signal })
      }
    }
  }
}
