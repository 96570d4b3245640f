import { setTimeout as wait } from 'node:timers/promises'
import { getLogger } from '../logging/logger'
import { describeIndexingFailure } from './attachment-models'
import type { AttachmentRecord } from './attachment-store'
import { processAttachment, type WorkerDependencies } from './process-attachment'

const PAUSE_BETWEEN_PASSES = 3000
const PAUSE_AFTER_FAILURE = 10_000

const log = getLogger('session-attachment-rag:file-loaders')

/** Indexes long files one after the other. Without work it sleeps. */
export class AttachmentWorker {
  private readonly stopping = new AbortController()
  private wakeUp = () => {}
  private running: { id: number; stop: AbortController } | undefined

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

  /** Nobody wants these any more, so the service need not be waited for. */
  leave(ids: readonly number[]): void {
    if (this.running && ids.includes(this.running.id)) this.running.stop.abort()
    this.wake()
  }

  /** What is under way is left as it is, and can go on from there after the next start. */
  stop(): void {
    this.stopping.abort()
    this.running?.stop.abort()
  }

  /** False when there was nothing to do. */
  async processPendingAttachmentsOnce(): Promise<boolean> {
    const { store } = this.dependencies
    await store.cleanupInterruptedIndexingAttachments()
    const purged = await store.purgeCanceledSessionAttachments(20)
    const pending = await store.listPendingSessionAttachments(5)
    for (const attachment of pending) {
      this.stopping.signal.throwIfAborted()
      if (await store.markSessionAttachmentIndexing(attachment.id)) await this.index(attachment) // or it was canceled
    }
    return purged + pending.length > 0
  }

  private async index({ id, filename }: AttachmentRecord): Promise<void> {
    const { store } = this.dependencies
    this.running = { id, stop: new AbortController() }
    try {
      await processAttachment(id, this.dependencies, this.running.stop.signal)
      if (!(await store.markSessionAttachmentReady(id))) throw new Error(`Failed to mark attachment ${id} ready`)
    } catch (error) {
      this.stopping.signal.throwIfAborted()
      const attachment = await store.getSessionAttachment(id)
      if (!attachment || attachment.status === 'canceled') return await store.deleteAttachmentGraphsBatch([id])
      log.error(`Failed to process attachment ${id} (${filename}):`, error)
      await store.markSessionAttachmentFailed(id, await describeIndexingFailure(error))
    } finally {
      this.running = undefined
    }
  }

  private async startWorkerLoop(signal: AbortSignal): Promise<void> {
    await this.dependencies.store.openIndexes()
    for (;;) {
      const woken = new Promise<void>(resolve => {
        this.wakeUp = resolve
      })
      try {
        const hadWork = await this.processPendingAttachmentsOnce()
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
