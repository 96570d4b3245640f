import { normalizeKnowledgeBaseFileError } from '../../../shared/errors/knowledge-base-errors'
import { DatabaseError } from '../../database/databases'
import { getLogger } from '../../logging/logger'
import { describeModelFailure } from '../models/load-models'
import { WorkLoop } from '../retrieval/work-loop'
import { FileGoneError } from './chunk-store'
import type { PendingFile } from './knowledge-base-store'
import { readFileChunks, storeFileChunks, type WorkerParts } from './process-file'
import { reportFailure } from './report-failure'

const log = getLogger('knowledge-base:file-loaders')

/** Makes the files of all knowledge bases searchable, one after the other. */
export class FileWorker {
  private readonly loop = new WorkLoop(() => this.processPendingFiles(), log)
  private running: { id: number; knowledgeBaseId: number; stop: AbortController; isRead: boolean } | undefined

  constructor(private readonly parts: WorkerParts) {}

  start(): void {
    this.loop.start()
  }

  /** There is something to do. */
  wake(): void {
    this.loop.wake()
  }

  /** Nobody wants these any more, so no service need be waited for. */
  leave({ fileId, knowledgeBaseId }: { fileId?: number; knowledgeBaseId?: number }): void {
    const { id, knowledgeBaseId: ofBase, stop } = this.running ?? {}
    if (stop && (id === fileId || ofBase === knowledgeBaseId)) stop.abort()
  }

  /**
   * The file is paused. Reading one can take minutes, for which the others need not wait; a batch that is paid for is still
   * stored.
   */
  pause(fileId: number): void {
    const { id, isRead, stop } = this.running ?? {}
    if (id === fileId && !isRead) stop?.abort()
  }

  /** What is under way can go on from there after the next start. */
  stop(): void {
    this.loop.stop()
    this.running?.stop.abort()
  }

  /** False when there was nothing to do. */
  async processPendingFiles(): Promise<boolean> {
    const { bases } = this.parts
    await bases.pauseInterruptedFiles()
    const file = await bases.takeNextFile()
    if (file) await this.process(file)
    return file !== undefined
  }

  private async process(file: PendingFile): Promise<void> {
    const { id, kb_id: knowledgeBaseId, filename, parser } = file
    const stop = new AbortController()
    const running = { id, knowledgeBaseId, stop, isRead: false }
    this.running = running
    try {
      const chunks = await readFileChunks(file, this.parts, stop.signal)
      stop.signal.throwIfAborted()
      running.isRead = true
      await storeFileChunks(file, chunks, this.parts, stop.signal)
    } catch (error) {
      this.loop.signal.throwIfAborted()
      if (stop.signal.aborted || error instanceof FileGoneError) return
      // The next pass finds the file as it was left.
      if (error instanceof DatabaseError && error.code === 'ENDED') return
      await this.parts.bases.markFailed(id, normalizeKnowledgeBaseFileError(await describeModelFailure(error)))
      const extras = { fileId: id, filename, knowledgeBaseId, parserType: parser.type }
      reportFailure('knowledge-base-file', 'individual_file_processing', error, extras)
    } finally {
      this.running = undefined
    }
  }
}
