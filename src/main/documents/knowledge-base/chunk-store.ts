// The chunks of files with their vectors: one table for each knowledge base.
import { randomUUID } from 'node:crypto'
import { sortBy } from 'es-toolkit'
import type { KnowledgeBaseChunk, KnowledgeBaseChunkReference } from '../../../shared/knowledge-base/requests'
import type { Statement } from '../../database/messages'
import { LibSQLVector, tableOfVectors, toFloats, VectorDimensionError } from '../retrieval/vectors/libsql-vector'
import type { Chunk } from './chunking'
import { CHUNK_INDEX, FILE_ID, indexOfChunks, type KnowledgeBaseDatabase } from './database'
import { assertKnowledgeBaseId, type KnowledgeBaseStore, tableOf } from './knowledge-base-store'

/** What stands with each vector. */
interface ChunkMetadata extends KnowledgeBaseChunk {
  mimeType: string
}

/** With its place in the file. */
interface PlacedChunk extends Chunk {
  chunkIndex: number
}

/** Whose chunks are stored. */
export interface ChunkedFile {
  id: number
  kb_id: number
  filename: string
  mime_type: string
}

const ROWS_AT_ONCE = 500
/** In one answer. */
const MOST_CHUNKS = 200

/** The file or its knowledge base was deleted, so nobody wants its chunks. */
export class FileGoneError extends Error {}

export class ChunkStore {
  readonly vectors: LibSQLVector

  constructor(
    private readonly file: KnowledgeBaseDatabase,
    private readonly bases: KnowledgeBaseStore,
  ) {
    this.vectors = new LibSQLVector(file.database)
  }

  /**
   * Keeps the chunks of earlier attempts that the file still has, also where they stand at another place now, and deletes
   * all others: the file may have changed since, and a picture is never read twice in the same words. Gives those that are
   * missing.
   */
  async keepUnchanged({ id, kb_id }: ChunkedFile, chunks: readonly Chunk[]): Promise<PlacedChunk[]> {
    const placed = chunks.map((chunk, chunkIndex) => ({ ...chunk, chunkIndex }))
    if (!(await this.bases.hasChunks(kb_id))) return placed
    const wanted = new Map(chunks.map(({ text }) => [text, [] as PlacedChunk[]]))
    for (const chunk of placed) wanted.get(chunk.text)?.push(chunk)
    const changes: Statement[] = []
    for await (const { vectorId, text, sectionPath, chunkIndex } of this.readAll(kb_id, id)) {
      const chunk = wanted.get(text)?.shift()
      if (!chunk) changes.push({ sql: `DELETE FROM ${tableOf(kb_id)} WHERE vector_id = ?`, args: [vectorId] })
      else if (chunk.chunkIndex !== chunkIndex || chunk.sectionPath !== sectionPath) {
        const place = JSON.stringify({ chunkIndex: chunk.chunkIndex, sectionPath: chunk.sectionPath ?? null })
        const sql = `UPDATE ${tableOf(kb_id)} SET metadata = json_patch(metadata, ?) WHERE vector_id = ?`
        changes.push({ sql, args: [place, vectorId] })
      }
    }
    const missing = sortBy([...wanted.values()].flat(), ['chunkIndex'])
    const kept = chunks.length - missing.length
    await this.file.database.batch([
      ...changes,
      { sql: 'UPDATE kb_file SET chunk_count = ? WHERE id = ?', args: [kept, id] },
    ])
    return missing
  }

  /** Chunks and progress are written at once or not at all, and only while somebody wants them. */
  async add(
    file: ChunkedFile,
    chunks: readonly PlacedChunk[],
    vectors: readonly number[][],
    storedByThen: number,
  ): Promise<void> {
    const { id, kb_id, filename, mime_type: mimeType } = file
    await this.bases.turns.take(async () => {
      await this.prepareTable(kb_id, vectors)
      const results = await this.file.database.batch([
        ...chunks.map((chunk, index) => {
          const metadata: ChunkMetadata = { ...chunk, fileId: id, filename, mimeType }
          return {
            sql: `INSERT INTO ${tableOf(kb_id)} (vector_id, embedding, metadata)
                  SELECT ?, ?, ? WHERE EXISTS (SELECT 1 FROM kb_file WHERE id = ?)`,
            args: [randomUUID(), toFloats(vectors[index] ?? []), JSON.stringify(metadata), id],
          }
        }),
        { sql: 'UPDATE kb_file SET chunk_count = ? WHERE id = ?', args: [storedByThen, id] },
      ])
      if (!results.at(-1)?.changes) throw new FileGoneError()
    })
  }

  /** In the order of the request. Those that don't exist are left out. */
  async readChunks(
    knowledgeBaseId: number,
    wanted: readonly KnowledgeBaseChunkReference[],
  ): Promise<KnowledgeBaseChunk[]> {
    assertKnowledgeBaseId(knowledgeBaseId)
    if (wanted.length > MOST_CHUNKS) throw new Error(`Too many chunks requested (max ${MOST_CHUNKS})`)
    if (!wanted.length) return []
    const { rows } = await this.file.database.execute(
      `SELECT metadata FROM json_each(?) AS wanted CROSS JOIN ${tableOf(knowledgeBaseId)}
       ON ${FILE_ID} = json_extract(wanted.value, '$[0]') AND ${CHUNK_INDEX} = json_extract(wanted.value, '$[1]')
       GROUP BY wanted.key ORDER BY wanted.key`,
      [JSON.stringify(wanted.map(({ fileId, chunkIndex }) => [fileId, chunkIndex]))],
    )
    return rows.map(({ metadata }) => {
      const { fileId, filename, chunkIndex, sectionPath, text } = parseMetadata(metadata)
      return { fileId, filename, chunkIndex, sectionPath, text }
    })
  }

  /** What is stored of a file, in its order. */
  private async *readAll(
    knowledgeBaseId: number,
    fileId: number,
  ): AsyncGenerator<ChunkMetadata & { vectorId: string }> {
    for (let start = 0, isMore = true; isMore; start += ROWS_AT_ONCE) {
      const { rows } = await this.file.database.execute(
        `SELECT vector_id, metadata FROM ${tableOf(knowledgeBaseId)} WHERE ${FILE_ID} = ?
         ORDER BY ${CHUNK_INDEX} LIMIT ? OFFSET ?`,
        [fileId, ROWS_AT_ONCE, start],
      )
      yield* rows.map(({ vector_id, metadata }) => ({ ...parseMetadata(metadata), vectorId: String(vector_id) }))
      isMore = rows.length === ROWS_AT_ONCE
    }
  }

  /** There is no index over the vectors, which would refuse those of another length. */
  private async prepareTable(knowledgeBaseId: number, vectors: readonly number[][]): Promise<void> {
    const table = tableOf(knowledgeBaseId)
    if (!(await this.bases.hasChunks(knowledgeBaseId))) {
      const isWanted = await this.bases.has(knowledgeBaseId)
      if (!isWanted) throw new FileGoneError()
      const dimension = vectors[0]?.length ?? 0
      await this.file.database.batch([{ sql: tableOfVectors(table, dimension) }, { sql: indexOfChunks(table) }])
    }
    const { dimension } = await this.vectors.describeIndex({ indexName: table })
    const misfit = vectors.find(({ length }) => length !== dimension)
    if (misfit) throw new VectorDimensionError(table, dimension, misfit.length)
  }
}

function parseMetadata(json: unknown): ChunkMetadata {
  return JSON.parse(typeof json === 'string' ? json : '{}')
}
