// Makes one file searchable. It can be stopped at any moment; the next attempt goes on behind the last batch.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import { once } from 'es-toolkit'
import { getLogger } from '../../logging/logger'
import { embedManyWithRetry } from '../models/embed'
import { embedInBatches } from '../models/embed-in-batches'
import type { ChunkStore } from './chunk-store'
import type { Chunk } from './chunking'
import type { KnowledgeBaseStore, PendingFile } from './knowledge-base-store'
import { type ParserParts, parseFileWithRouter } from './parsers/parser-router'

const log = getLogger('knowledge-base:file-loaders')

export interface WorkerParts {
  bases: KnowledgeBaseStore
  chunks: ChunkStore
  parsers: ParserParts
  cutIntoChunks(text: string, signal: AbortSignal): Promise<Chunk[]>
  getEmbeddingModel(knowledgeBaseId: number): Promise<EmbeddingModelV4>
}

/** The chunks of the file as it is now. */
export async function readFileChunks(
  file: PendingFile,
  { bases, parsers, cutIntoChunks }: WorkerParts,
  signal: AbortSignal,
): Promise<Chunk[]> {
  const { id, parser } = file
  const { content, parserUsed } = await parseFileWithRouter(file, parsers, signal)
  // The database reads a text only up to its first NUL character.
  const chunks = content.trim() ? await cutIntoChunks(content.replaceAll('\0', ' '), signal) : []
  await bases.noteChunks(id, parserUsed, chunks.length)
  // The services tell of a document without text by an empty answer.
  const mayBeEmpty = parser.type === 'parlane-ai' || parser.type === 'mineru'
  if (!chunks.length && !mayBeEmpty) throw new Error('No content extracted from file')
  return chunks
}

/** Ends when all is stored, or when people have paused or deleted the file. */
export async function storeFileChunks(
  file: PendingFile,
  chunks: readonly Chunk[],
  { bases, chunks: store, getEmbeddingModel }: WorkerParts,
  signal: AbortSignal,
): Promise<void> {
  const { id, kb_id, filename } = file
  const missing = await store.keepUnchanged(file, chunks)
  const kept = chunks.length - missing.length
  const getModel = once(() => getEmbeddingModel(kb_id))
  const isWhole = await embedInBatches({
    total: missing.length,
    signal,
    read: async (start, count) => ((await bases.isStillWanted(id)) ? missing.slice(start, start + count) : undefined),
    embed: async batch =>
      embedManyWithRetry(
        await getModel(),
        batch.map(({ text }) => `filename: ${filename}\nchunk:\n${text}`),
        { signal },
      ),
    store: (batch, vectors, done) => store.add(file, batch, vectors, kept + done),
  })
  if (!isWhole) {
    log.info(`[FILE] File processing ended by user: ${filename} (id=${id})`)
    return
  }
  await bases.markDone(id)
  log.info(`[FILE] File processed successfully: ${filename} (id=${id}), total chunks: ${chunks.length}`)
}
