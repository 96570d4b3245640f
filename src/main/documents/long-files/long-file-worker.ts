import { getLogger } from '../../logging/logger'
import { describeModelFailure } from '../models/load-models'
import { WorkLoop } from '../retrieval/work-loop'
import { processAttachment, type WorkerDependencies } from './index-long-file'
import type { LongFileRecord } from './long-file-store'

const PAUSE_BETWEEN_PASSES = 3000

const log = getLogger('session-attachment-rag:file-loaders')

/** Indexes long files one after the other. Without work it sleeps. */
export class LongFileWorker {
  private readonly loop = new WorkLoop(() => this.processPendingAttachmentsOnce(), log, PAUSE_BETWEEN_PASSES)
  private running: { id: number; stop: AbortController } | undefined

  constructor(private readonly dependencies: WorkerDependencies) {}

  start(): void {
    void this.dependencies.store.openIndexes().then(() => this.loop.start())
  }

  /** There is something to do. */
  wake(): void {
    this.loop.wake()
  }

  /** Nobody wants these any more, so the service need not be waited for. */
  leave(ids: readonly number[]): void {
    if (this.running && ids.includes(this.running.id)) this.running.stop.abort()
    this.wake()
  }

  /** What is under way is left as it is, and can go on from there after the next start. */
  stop(): void {
    this.loop.stop()
    this.running?.stop.abort()
  }

  /** False when there was nothing to do. */
  async processPendingAttachmentsOnce(): Promise<boolean> {
    const { store } = this.dependencies
    await store.cleanupInterruptedIndexingAttachments()
    const purged = await store.purgeCanceledSessionAttachments(20)
    const pending = await store.listPendingSessionAttachments(5)
    for (const file of pending) {
      this.loop.signal.throwIfAborted()
      if (await store.markSessionAttachmentIndexing(file.id)) await this.index(file) // or it was canceled
    }
    return purged + pending.length > 0
  }

  private async index({ id, filename }: LongFileRecord): Promise<void> {
    const { store } = this.dependencies
    this.running = { id, stop: new AbortController() }
    try {
      await processAttachment(id, this.dependencies, this.running.stop.signal)
      if (!(await store.markSessionAttachmentReady(id))) throw new Error(`Failed to mark attachment ${id} ready`)
    } catch (error) {
      this.loop.signal.throwIfAborted()
      const file = await store.getSessionAttachment(id)
      if (!file || file.status === 'canceled') return await store.deleteAttachmentGraphsBatch([id])
      log.error(`Failed to process attachment ${id} (${filename}):`, error)
      await store.markSessionAttachmentFailed(id, await describeModelFailure(error))
    } finally {
      this.running = undefined
    }
  }
}
