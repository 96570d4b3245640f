// Makes one long file searchable. It can be stopped at any moment; the next attempt goes on behind the last batch.
import { getLogger } from '../../logging/logger'
import { embedManyWithRetry } from '../models/embed'
import { embedInBatches } from '../models/embed-in-batches'
import type { Vector } from '../retrieval/vectors/libsql-vector'
import type { EmbeddingResolution } from './embedding-model'
import {
  type ChunkMetadata,
  type IndexingProgress,
  indexOf,
  type LongFileRecord,
  type LongFileStore,
  type StoredChunk,
} from './long-file-store'

const log = getLogger('session-attachment-rag:file-loaders')

export interface WorkerDependencies {
  store: LongFileStore
  /** The file with the text of a storage key. */
  findContent(key: string): Promise<string>
  /**
   * Asked anew at each attempt, so the model may differ from the one in the record.
   */
  resolveEmbeddingProvider(): Promise<EmbeddingResolution>
}

/**
 * Also thrown when the record is gone, so a deleted file ends its run as a canceled one does.
 */
class SessionAttachmentCanceledError extends Error {
  override name = 'SessionAttachmentCanceledError'

  constructor(id: number) {
    super(`Session attachment ${id} was canceled`)
  }
}

/**
 * Has its own class because `processAttachment` answers it with a rebuild, unlike other errors.
 */
class SessionAttachmentEmbeddingDimensionMismatchError extends Error {
  override name = 'SessionAttachmentEmbeddingDimensionMismatchError'

  constructor(expected: number, actual: number) {
    super(`Embedding dimension changed from ${expected} to ${actual}`)
  }
}

/** Leaves the file with all its vectors. Who calls it marks it as ready, or as failed. */
export async function processAttachment(id: number, dependencies: WorkerDependencies, signal: AbortSignal) {
  const { store } = dependencies
  // Comes first, so a canceled file fails before a model is loaded.
  const file = await ensureAttachmentNotCanceled(store, id)
  const resolution = await dependencies.resolveEmbeddingProvider()
  const run = new IndexingRun(file, resolution, dependencies, signal)
  if (await isSessionAttachmentCheckpointResumable(store, file, resolution.modelString)) {
    const { embeddedChunks, totalChunks } = file
    log.info(
      `Continuing attachment indexing: attachmentId=${id}, embeddedChunks=${embeddedChunks}, totalChunks=${totalChunks}`,
    )
    try {
      await run.continue()
    } catch (error) {
      // Other errors, a cancellation among them, go to the caller without a rebuild, so the next
      // attempt can go on from the noted progress.
      if (!(error instanceof SessionAttachmentEmbeddingDimensionMismatchError)) throw error
      log.warn(`Embedding space changed; rebuilding attachment index: attachmentId=${id}, error=${error.message}`)
      // The stored vectors can't share an index with ones of another length, so the same run
      // starts over from the text.
      await run.begin()
    }
  } else await run.begin()
  // Both ways meet here, with the vectors stored but the file not yet marked as ready.
  await store.updateSessionAttachmentIndexingProgress(id, { indexingStage: 'finalizing' })
}

/** Whether the next attempt with this model can go on where the last one has stopped. */
export async function isSessionAttachmentCheckpointResumable(
  { vectors }: LongFileStore,
  { id, totalChunks, embeddedChunks, chunkCount, embeddingModel, embeddingDimension }: LongFileRecord,
  modelString: string | undefined,
): Promise<boolean> {
  // The noted total must agree with the record's `chunkCount`. A record with 40 of 40 embedded
  // still passes: then no chunk is left to embed and just the final stage follows.
  if (totalChunks <= 0 || embeddedChunks > totalChunks || chunkCount !== totalChunks) return false
  // Vectors of different models can't be compared with each other, so another model means a new
  // start.
  if (!embeddingDimension || embeddingModel !== modelString) return false
  const index = await vectors.describeIndex({ indexName: indexOf(id) }).catch(() => undefined) // there may be none
  // More vectors than noted are fine, because a batch is stored before its progress is. With 30
  // noted and 40 in the index, chunks 30 to 39 are embedded again and replace themselves under the
  // same ids. Fewer would leave gaps.
  return index !== undefined && index.count >= embeddedChunks
}

/** Gives the file as it is now. */
async function ensureAttachmentNotCanceled(store: LongFileStore, id: number): Promise<LongFileRecord> {
  // Read from the store each time, since the status may change while a run is waiting.
  const file = await store.getSessionAttachment(id)
  if (!file || file.status === 'canceled') throw new SessionAttachmentCanceledError(id)
  return file
}

/**
 * One attempt at one file. `continue` starts at the checkpoint of the record, `begin` from the
 * text, and both end in `embedAttachmentChunks`. `file` is the record as it was at the start;
 * progress goes to the store and is not written back to it.
 */
class IndexingRun {
  private readonly id: number
  private readonly indexName: string
  /** A ready file with the same text: nobody pays twice for its vectors. */
  private twin?: Promise<LongFileRecord | undefined>

  constructor(
    private readonly file: LongFileRecord,
    private readonly resolution: EmbeddingResolution,
    private readonly dependencies: WorkerDependencies,
    private readonly signal: AbortSignal,
  ) {
    this.id = file.id
    this.indexName = indexOf(file.id)
  }

  async continue(): Promise<void> {
    // The default serves the type: `processAttachment` calls this only after the resumable check,
    // which refuses a missing or zero dimension.
    const { embeddedChunks, totalChunks, embeddingDimension = 0 } = this.file
    await this.noteProgress({ totalChunks, embeddedChunks })
    await this.embedAttachmentChunks(embeddedChunks, totalChunks, embeddingDimension)
  }

  async begin(): Promise<void> {
    const { store, findContent } = this.dependencies
    // The old index goes first. If the run stops right behind this, the next attempt finds no
    // index and begins anew, instead of trusting counts whose vectors are gone.
    await store.vectors.deleteIndex({ indexName: this.indexName })
    await store.resetSessionAttachmentIndexingCheckpoint(this.id)
    const textPath = await findContent(this.file.attachmentStorageKey)
    const totalChunks = await store.replaceAttachmentParentsAndChunks(this.file, textPath)
    // A text without chunks is a failure, so such a file is not left looking searchable.
    if (!totalChunks) throw new Error('Attachment did not produce any retrievable chunks')
    await this.noteProgress({ totalChunks, embeddedChunks: 0 })

    // One text alone shows whether the model answers, and how long its vectors are.
    const first = await this.getVectors(await store.listSessionAttachmentChunks(this.id, 0, 1))
    const embeddingDimension = first[0]?.length ?? 0
    // The model may have taken long to answer; a file canceled meanwhile gets no new index.
    await ensureAttachmentNotCanceled(store, this.id)
    const embeddingModel = this.resolution.modelString
    // Noted before the index exists. A stop between the two is harmless, as the resumable check
    // also asks for the index.
    await this.noteProgress({ totalChunks, embeddedChunks: 0, embeddingModel, embeddingDimension })
    await store.vectors.createIndex({ indexName: this.indexName, dimension: embeddingDimension })
    // Hands the first vector on, so that chunk 0 isn't embedded twice.
    await this.embedAttachmentChunks(0, totalChunks, embeddingDimension, first)
  }

  /** `known` are the vectors of the first chunks. */
  private async embedAttachmentChunks(from: number, totalChunks: number, dimension: number, known: Vector[] = []) {
    const { store } = this.dependencies
    await embedInBatches({
      total: totalChunks,
      done: from,
      signal: this.signal,
      read: async (start, count) => {
        // Asked before each batch is read, so a cancellation takes effect between batches.
        await ensureAttachmentNotCanceled(store, this.id)
        return store.listSessionAttachmentChunks(this.id, start, count)
      },
      embed: async chunks => {
        // Empties `known`, so later batches find nothing in it. With one known vector, a batch of
        // 10 sends just chunks 1 to 9, and the vectors stay in the order of the chunks.
        const first = known.splice(0)
        return [...first, ...(await this.getVectors(chunks.slice(first.length), dimension))]
      },
      store: async (chunks, vectors, embeddedChunks) => {
        // Asked again because embedding takes time: vectors that arrive after a cancellation are
        // not stored.
        await ensureAttachmentNotCanceled(store, this.id)
        // The ids come from `chunkOrder`, so a repeated batch replaces its vectors instead of
        // doubling them.
        await store.vectors.upsert({
          indexName: this.indexName,
          vectors,
          ids: chunks.map(({ chunkOrder }) => `${this.indexName}_${chunkOrder}`),
          metadata: chunks.map(chunk => this.toMetadata(chunk)),
        })
        // Must follow the upsert. Noted earlier, a stop between the two would make the next
        // attempt skip chunks without vectors.
        await this.noteProgress({ totalChunks, embeddedChunks })
      },
    })
  }

  private async getVectors(chunks: readonly StoredChunk[], dimension?: number): Promise<Vector[]> {
    // Happens when the known vector covers the whole batch, as with a file of one chunk.
    if (!chunks.length) return []
    const { store } = this.dependencies
    // Keeps the promise and not its value, so the search for a twin runs once per run even if it
    // finds none.
    this.twin ??= store.findTwin(this.file, this.resolution.modelString)
    const twin = await this.twin
    const copied = twin && (await store.readVectors(twin.id, chunks).catch(() => undefined)) // it may be deleted by now
    // A batch is either copied whole or embedded whole; after a failed copy the model is asked for
    // all its texts.
    if (copied) return copied
    const texts = chunks.map(({ embeddedText }) => embeddedText)
    const vectors = await embedManyWithRetry(this.resolution.provider, texts, { signal: this.signal })
    // The first request passes no dimension, as it is the one that finds it out, and so skips this
    // check.
    const misfit = dimension && vectors.find(({ length }) => length !== dimension)
    if (misfit) throw new SessionAttachmentEmbeddingDimensionMismatchError(dimension, misfit.length)
    return vectors
  }

  /** What a search gives back. */
  private toMetadata({ parentId, sectionPath, chunkOrder, embeddedText, rawText }: StoredChunk): ChunkMetadata {
    const { id, filename } = this.file
    // `text` is what was embedded, with file name and section in front, while `rawText` is the
    // bare chunk.
    return { attachmentId: id, parentId, filename, sectionPath, chunkOrder, text: embeddedText, rawText }
  }

  private noteProgress(progress: Omit<IndexingProgress, 'indexingStage'>): Promise<void> {
    const { store } = this.dependencies
    return store.updateSessionAttachmentIndexingProgress(this.id, { indexingStage: 'embedding', ...progress })
  }
}
