// The databases of long files: one with the records and their texts, one with a vector index for each file.
import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type {
  CreateLongFileRequest,
  IndexingStage,
  LongFile,
  LongFileDebugSnapshot,
  LongFileOwner,
  LongFileStatus,
  MaintenanceRequest,
  ParentBlock,
} from '../../../shared/long-files/requests'
import type { Database, Databases } from '../../database/databases'
import type { Row, Value } from '../../database/messages'
import { skipOldIds } from '../../database/older-files'
import { parseSQLiteTimestamp } from '../../database/timestamps'
import { getLogger } from '../../logging/logger'
import { LibSQLVector } from '../retrieval/vectors/libsql-vector'
import { planOrphanCleanup } from './plan-orphan-cleanup'
import { prepareRecords } from './schema'

/**
 * Adds the signature of `storeChunks` to the known procedures, so that `records.call` checks its
 * arguments. This is only a type and loads nothing at run time.
 */
declare module '../../database/messages' {
  interface Procedures {
    storeChunks: typeof import('./store-chunks').storeChunks
  }
}

/** A canceled one is never shown; the worker deletes it. */
export interface LongFileRecord extends Omit<LongFile, 'availability' | 'indexStatus' | 'resumable' | 'status'> {
  status: LongFileStatus | 'canceled'
}

/**
 * A field that is left out keeps the value that is stored.
 */
export interface IndexingProgress {
  indexingStage: IndexingStage
  totalChunks?: number
  embeddedChunks?: number
  embeddingModel?: string
  embeddingDimension?: number
}

export interface StoredChunk {
  parentId: number
  chunkOrder: number
  sectionPath?: string
  rawText: string
  embeddedText: string
}

/** What a vector knows of its chunk. */
export interface ChunkMetadata extends Record<string, unknown> {
  attachmentId: number
  parentId: number
  filename: string
  sectionPath?: string
  chunkOrder: number
  /** With the names of file and section, as it was embedded. */
  text: string
  rawText: string
}

const log = getLogger('session-attachment-rag:db')

/**
 * Each file has a row whose status leads: pending, indexing, then ready or failed, and a retry
 * turns failed into pending. A single file deleted while pending or indexing becomes canceled
 * first. Every change of status names the status it may start from, so a late write by the worker
 * can't bring a canceled file back. The vectors of file 7 are in the index `sa_7` of the other
 * database, and no transaction spans the two.
 */
export class LongFileStore {
  readonly vectors: LibSQLVector
  private readonly recordsPath: string
  private readonly vectorsPath: string
  private readonly records: Database
  private readonly vectorFile: Database
  /** When files were given to another message. */
  private readonly bound = new Map<number, number>()

  constructor(databases: Databases, userData: string) {
    const inFolder = (name: string) => join(userData, 'parlane-databases', name)
    // With `||` an empty variable counts as unset too.
    this.recordsPath = process.env.SESSION_ATTACHMENT_RAG_DB_PATH || inFolder('parlane_session_rag.db')
    this.vectorsPath = process.env.SESSION_ATTACHMENT_RAG_VECTOR_DB_PATH || inFolder('parlane_session_rag_vectors.db')
    // Each of these also runs when a damaged file was put aside: what it held is then missing in an empty one.
    this.records = databases.open(this.recordsPath, async records => {
      // The table must be there before the other two steps can work on it.
      await prepareRecords(records)
      await skipOldIds(records, 'session_attachment')
      await this.cleanupInterruptedIndexingAttachments(records)
    })
    // Comes after `this.records` is set, because the cleanup compares the indexes with the records
    // and writes to them.
    this.vectorFile = databases.open(this.vectorsPath, vectors => this.cleanupVectorIndexes(new LibSQLVector(vectors)))
    this.vectors = new LibSQLVector(this.vectorFile)
  }

  /** Most people have no long files. For them no process is started. */
  get isEmpty(): boolean {
    // Looked up each time and not remembered, as the file can come into being while the program
    // runs.
    return !existsSync(this.recordsPath)
  }

  /** Finds out early which indexes are missing. */
  async openIndexes(): Promise<void> {
    // The names are not used. The finding out is done by `cleanupVectorIndexes`, which belongs to
    // the opening of the vector file. A failure here is only logged.
    await this.listIndexNames()
  }

  /**
   * Goes to the database without asking `isEmpty`, since the first long file has to be stored when
   * there is no records file yet. The row starts as pending, which is what
   * `listPendingSessionAttachments` looks for.
   */
  async createSessionAttachment(file: CreateLongFileRequest): Promise<number> {
    const { rows } = await this.records.execute(
      `INSERT INTO session_attachment (session_id, message_id, attachment_storage_key, filename, mime_type, file_size,
         token_estimate, parser_type, status, indexing_stage)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'pending', 'queued') RETURNING id`,
      [
        file.sessionId,
        file.messageId,
        file.attachmentStorageKey,
        file.filename,
        file.mimeType,
        file.fileSize,
        file.tokenEstimate,
        file.parserType,
      ],
    )
    return Number(rows[0]?.id)
  }

  /**
   * Gives canceled files too; undefined means that there is no row.
   */
  async getSessionAttachment(id: number): Promise<LongFileRecord | undefined> {
    return (await this.listSessionAttachmentsByIds([id]))[0]
  }

  /** By id, so that a model reads them in the same order each time. */
  listSessionAttachmentsByIds(ids: readonly number[]): Promise<LongFileRecord[]> {
    // The ids go in as one JSON parameter, so the statement is the same for any number of them.
    // Unknown ids are skipped and repeated ones count once: `[7, 3, 7]` gives files 3 and 7.
    return this.listAttachments('id IN (SELECT value FROM json_each(?)) ORDER BY id', [JSON.stringify(ids)])
  }

  /** While nothing is being indexed, these were cut off when the program or its databases ended. */
  async cleanupInterruptedIndexingAttachments(records = this.records): Promise<void> {
    if (this.isEmpty) return
    const sql = `UPDATE session_attachment SET status = 'failed', ${NOT_RUNNING} WHERE status = 'indexing'`
    // Uses the database it was given and not `run`, because at opening `this.records` is the very
    // one that is still being prepared.
    const { changes } = await records.execute(sql)
    if (changes) log.info(`Marked ${changes} interrupted indexing attachments as failed`)
  }

  listPendingSessionAttachments(limit = 10): Promise<LongFileRecord[]> {
    // Times are stored in whole seconds, so the id decides between files made in the same second.
    return this.listAttachments("status = 'pending' ORDER BY created_at, id LIMIT ?", [limit])
  }

  /** The oldest first. Gives their number. */
  async purgeCanceledSessionAttachments(limit = 20): Promise<number> {
    // What is beyond the limit stays canceled and is left for a later call.
    const canceled = await this.listAttachments("status = 'canceled' ORDER BY created_at, id LIMIT ?", [limit])
    await this.deleteAttachmentGraphsBatch(canceled.map(({ id }) => id))
    return canceled.length
  }

  /** A ready file with the same chunks, whose vectors are of use here too. */
  async findTwin({ id, attachmentStorageKey, filename }: LongFileRecord, embeddingModel: string) {
    // The filename must match as well as the content, because it is part of the text that was
    // embedded. The model must match because vectors of different models can't be mixed in one
    // index.
    const same = "status = 'ready' AND attachment_storage_key = ? AND filename = ? AND embedding_model = ? AND id <> ?"
    const [twin] = await this.listAttachments(`${same} LIMIT 1`, [attachmentStorageKey, filename, embeddingModel, id])
    return twin
  }

  /** False when it was canceled or deleted meanwhile. */
  markSessionAttachmentIndexing(id: number): Promise<boolean> {
    // Only a pending file can be claimed, so a second claim of the same file also gives false.
    return this.change(
      id,
      "status = 'pending'",
      `status = 'indexing', indexing_stage = 'queued', error = NULL, processing_started_at = CURRENT_TIMESTAMP,
       completed_at = NULL`,
    )
  }

  async updateSessionAttachmentIndexingProgress(id: number, progress: IndexingProgress): Promise<void> {
    const { indexingStage, totalChunks, embeddedChunks, embeddingModel, embeddingDimension } = progress
    // An omitted value arrives as NULL, and `coalesce` then keeps the column. With 100 chunks in
    // total stored, an update with only `embeddedChunks: 40` leaves the 100; a 0 is a value and
    // does overwrite. When the file is no longer being indexed, nothing is written and no error is
    // raised.
    await this.change(
      id,
      "status = 'indexing'",
      `indexing_stage = ?, total_chunks = coalesce(?, total_chunks), embedded_chunks = coalesce(?, embedded_chunks),
       embedding_model = coalesce(?, embedding_model), embedding_dimension = coalesce(?, embedding_dimension)`,
      [indexingStage, totalChunks, embeddedChunks, embeddingModel, embeddingDimension],
    )
  }

  async resetSessionAttachmentIndexingCheckpoint(id: number): Promise<void> {
    // The progress update can't do this, since it takes NULL to mean that the old value stays. The
    // status remains indexing, so the same run can begin again from the chunks.
    await this.change(
      id,
      "status = 'indexing'",
      `indexing_stage = 'chunking', total_chunks = 0, embedded_chunks = 0, embedding_model = NULL,
       embedding_dimension = NULL`,
    )
  }

  /** False when it was canceled or deleted meanwhile. */
  markSessionAttachmentReady(id: number): Promise<boolean> {
    // The count of embedded chunks is brought up to the total: with 120 in total and 100 last
    // reported, it becomes 120. With a total of 0 it stays as it was.
    return this.change(
      id,
      "status = 'indexing'",
      `status = 'ready', indexing_stage = 'ready', error = NULL, processing_started_at = NULL,
       embedded_chunks = CASE WHEN total_chunks > 0 THEN total_chunks ELSE embedded_chunks END,
       completed_at = CURRENT_TIMESTAMP`,
    )
  }

  /** What was done so far stays, for a retry. */
  async markSessionAttachmentFailed(id: number, error: string): Promise<void> {
    // A canceled file must stay canceled, or it would be shown again as failed and
    // `purgeCanceledSessionAttachments` would no longer find it.
    await this.change(id, "status <> 'canceled'", `status = 'failed', error = ?, ${NOT_RUNNING}`, [error])
  }

  async retrySessionAttachment(id: number): Promise<void> {
    // Chunk counts and embedding model are left alone, so that the next run can tell how far the
    // last one came.
    const isRetried = await this.change(
      id,
      "status = 'failed'",
      `status = 'pending', indexing_stage = 'queued', error = NULL, ${NOT_RUNNING}`,
    )
    if (isRetried) return
    // Nothing was changed, so this read only chooses between the two messages.
    const isKnown = await this.getSessionAttachment(id)
    throw new Error(isKnown ? 'Only failed session attachments can be retried' : `Session attachment ${id} not found`)
  }

  async rebindSessionAttachment({ attachmentId, sessionId, messageId }: LongFileOwner): Promise<void> {
    // Noted before the write, so that a cleanup running at the same moment already sees the file
    // as just given away, even if it read the old owner. The note lasts only as long as this
    // store.
    this.bound.set(attachmentId, Date.now())
    // Allowed in any status. An unknown id changes nothing and raises no error.
    await this.change(attachmentId, 'true', 'session_id = ?, message_id = ?', [sessionId, messageId])
  }

  /** Cuts the text up and stores the chunks; gives their number. */
  replaceAttachmentParentsAndChunks({ id, filename, mimeType }: LongFileRecord, textPath: string): Promise<number> {
    // Only the path of the text is handed over, not the text itself, which may be long.
    return this.records.call('storeChunks', { attachmentId: id, filename, mimeType, textPath })
  }

  /**
   * `from` is a chunk order and not a number of rows to skip. From 20 with a count of 10 gives the
   * orders 20 to 29; past the last chunk the list is empty.
   */
  async listSessionAttachmentChunks(attachmentId: number, from: number, count: number): Promise<StoredChunk[]> {
    const rows = await this.run(
      `SELECT parent_id, chunk_order, section_path, raw_text, embedded_text FROM session_attachment_chunk
       WHERE attachment_id = ? AND chunk_order >= ? ORDER BY chunk_order LIMIT ?`,
      [attachmentId, from, count],
    )
    return rows.map(row => ({
      parentId: Number(row.parent_id),
      chunkOrder: Number(row.chunk_order),
      sectionPath: text(row.section_path),
      rawText: String(row.raw_text),
      embeddedText: String(row.embedded_text),
    }))
  }

  /** The vectors that another file has for the same texts; nothing unless it has all. */
  async readVectors(attachmentId: number, chunks: readonly StoredChunk[]): Promise<Float32Array[] | undefined> {
    // A table name can't be a parameter, so it is put into the statement; it is built from a
    // number.
    const name = indexOf(attachmentId)
    // The vector of chunk 4 of file 7 has the id `sa_7_4`. `key` is the place in the JSON list, so
    // the rows come back in the order of `chunks`. A vector that is missing drops out of the join
    // and makes the result shorter.
    const { rows } = await this.vectorFile.execute(
      `SELECT embedding, json_extract(metadata, '$.text') AS text FROM json_each(?) JOIN ${name} ON vector_id = value
       ORDER BY key`,
      [JSON.stringify(chunks.map(({ chunkOrder }) => `${name}_${chunkOrder}`))],
    )
    // The number alone would not do: the other file may have been cut up differently, and then the
    // vector at a place belongs to another text.
    const isSame =
      rows.length === chunks.length && chunks.every((chunk, index) => rows[index]?.text === chunk.embeddedText)
    // The blob is read as 32-bit floats. For an empty list of chunks the result is an empty list,
    // not undefined.
    return isSame ? rows.map(({ embedding }) => new Float32Array(embedding as ArrayBuffer)) : undefined
  }

  async readSessionAttachmentParents(
    parentIds: readonly number[],
    attachmentIds: readonly number[],
  ): Promise<ParentBlock[]> {
    // A parent is given only when its file is among `attachmentIds` as well, so an id from another
    // file is left out without an error. The order is that of the ids, not that of the request.
    const rows = await this.run(
      `SELECT parent.*, attachment.filename FROM session_attachment_parent AS parent
       JOIN session_attachment AS attachment ON attachment.id = parent.attachment_id
       WHERE parent.id IN (SELECT value FROM json_each(?)) AND attachment_id IN (SELECT value FROM json_each(?))
       ORDER BY parent.id`,
      [JSON.stringify(parentIds), JSON.stringify(attachmentIds)],
    )
    // A page that is NULL becomes 0 through `Number` and then undefined, so page 0 can't be told
    // from no page.
    return rows.map(row => ({
      id: Number(row.id),
      attachmentId: Number(row.attachment_id),
      filename: String(row.filename),
      sectionPath: text(row.section_path),
      docType: text(row.doc_type),
      pageStart: Number(row.page_start) || undefined,
      pageEnd: Number(row.page_end) || undefined,
      parentOrder: Number(row.parent_order),
      text: String(row.text),
      tokenEstimate: Number(row.token_estimate),
      charCount: Number(row.char_count),
    }))
  }

  async listOwners(): Promise<LongFileOwner[]> {
    // Canceled files are among these as well.
    const rows = await this.run('SELECT id, session_id, message_id FROM session_attachment ORDER BY id')
    return rows.map(toOwner)
  }

  /** Those that are at work are canceled, and the worker then deletes them. */
  async deleteSingleAttachment(id: number): Promise<void> {
    // False for files that are ready, failed, already canceled or unknown. Nothing is at work on
    // those, so they are deleted at once.
    const isCanceled = await this.change(
      id,
      "status IN ('pending', 'indexing')",
      `status = 'canceled', error = NULL, ${NOT_RUNNING}`,
    )
    if (!isCanceled) await this.deleteAttachmentGraphsBatch([id])
  }

  deleteMessageAttachments(messageId: string): Promise<number[]> {
    return this.deleteWhere('message_id = ?', messageId)
  }

  deleteSessionAttachments(sessionId: string): Promise<number[]> {
    return this.deleteWhere('session_id = ?', sessionId)
  }

  /** An index that can't be deleted goes at the next start. */
  async deleteAttachmentGraphsBatch(ids: readonly number[]): Promise<void> {
    // Also spares an empty cleanup from touching either database.
    if (!ids.length) return
    // Records go before indexes. If the program ends in between, an index without a record is
    // left, which the next opening removes; the other way round, a ready file would be left
    // without its vectors.
    await this.run('DELETE FROM session_attachment WHERE id IN (SELECT value FROM json_each(?))', [JSON.stringify(ids)])
    // Each failure is caught and logged on its own, so one bad index doesn't keep the others from
    // being deleted.
    for (const id of ids) await this.deleteAttachmentIndex(indexOf(id))
  }

  async clearAllSessionAttachments(): Promise<number> {
    const ids = await this.deleteWhere('true')
    // The line above took the indexes that belong to records; this takes those that had none. The
    // number given back counts only the records.
    for (const name of await this.listIndexNames()) await this.deleteAttachmentIndex(name)
    log.info(`Cleared all session attachment rag data: attachments=${ids.length}`)
    return ids.length
  }

  /** Gives files whose message is gone to one that names them, and deletes the others. */
  async cleanupOrphanAttachments({ scanStartedAt = Infinity, ...live }: MaintenanceRequest): Promise<number[]> {
    // Without `scanStartedAt` it is Infinity, every time is earlier, and no file is spared for
    // being new.
    const rows = await this.run('SELECT id, session_id, message_id, created_at FROM session_attachment ORDER BY id')
    // The page may not have seen the message of those that were made or given away while it looked.
    const old = rows.filter(({ id, created_at }) => {
      // Taken as the last moment of its second. A file made at 12:00:05.700 is stored as 12:00:05
      // and counts as 05.999, so a scan begun at 05.600 leaves it alone. With the bare 12:00:05 it
      // would look older than the scan.
      const made = parseSQLiteTimestamp(String(created_at)) + 999 // cut to whole seconds
      // The later of the two times counts, so an old file that was given to another message during
      // the scan is spared as well.
      return Math.max(made, this.bound.get(Number(id)) ?? 0) < scanStartedAt
    })
    const { repairs, deleteIds } = planOrphanCleanup(old.map(toOwner), live)
    await this.deleteAttachmentGraphsBatch(deleteIds) // first, before any of them can be given to a message
    // Goes through the method and not straight to the table, so that the time is noted and a scan
    // that began earlier won't judge the file by its former message.
    for (const owner of repairs) await this.rebindSessionAttachment(owner)
    return deleteIds
  }

  async getSessionAttachmentDebugSnapshot(): Promise<
    Omit<LongFileDebugSnapshot, 'recentAttachments'> & { recentAttachments: LongFileRecord[] }
  > {
    // The table name becomes part of the statement, so only fixed names may be passed.
    const countRows = async (table: string) =>
      Number((await this.run(`SELECT count(*) AS count FROM ${table}`))[0]?.count ?? 0)
    const byStatus = await this.run('SELECT status, count(*) AS count FROM session_attachment GROUP BY status')
    // A status that no file has is missing from the groups and counts as 0. Canceled files are in
    // `attachmentCount` but in none of these: of five files with one canceled, the four counts add
    // up to 4.
    const count = (status: LongFileStatus) => Number(byStatus.find(row => row.status === status)?.count ?? 0)
    // The queries run one after another, so the numbers can differ slightly while files are being
    // indexed.
    return {
      dbPath: this.recordsPath,
      dbSizeBytes: fileSize(this.recordsPath),
      vectorDbPath: this.vectorsPath,
      vectorDbSizeBytes: fileSize(this.vectorsPath),
      attachmentCount: await countRows('session_attachment'),
      parentCount: await countRows('session_attachment_parent'),
      chunkCount: await countRows('session_attachment_chunk'),
      vectorIndexNames: await this.listIndexNames(),
      statusCounts: {
        pending: count('pending'),
        indexing: count('indexing'),
        ready: count('ready'),
        failed: count('failed'),
      },
      recentAttachments: await this.listAttachments("status <> 'canceled' ORDER BY id DESC LIMIT 20", []),
    }
  }

  private async listIndexNames(): Promise<string[]> {
    // Keeps the vector database untouched for those who have no long files.
    if (this.isEmpty) return []
    try {
      return (await this.vectors.listIndexes()).sort()
    } catch (error) {
      log.warn('Failed to list vector indexes:', error)
      // Callers can't tell this from having no indexes, so nothing may be marked or deleted
      // because a name is absent here.
      return []
    }
  }

  private async deleteAttachmentIndex(indexName: string): Promise<void> {
    try {
      await this.vectors.deleteIndex({ indexName })
    } catch (error) {
      // Not passed on, because the record is already gone by now and the callers have more indexes
      // to delete.
      log.warn(`Failed to delete vector index ${indexName}:`, error)
    }
  }

  /** The two files can differ when the program ended between two writes, or when one of them was damaged. */
  private async cleanupVectorIndexes(vectors: LibSQLVector): Promise<void> {
    // Works on the vectors it was given, as `this.vectors` wraps the database that is still being
    // prepared. It asks them directly and not through `listIndexNames`: a failure must end the
    // cleanup, since an empty list would mark every ready file as failed.
    const names = JSON.stringify(await vectors.listIndexes())
    // With files 3 and 4 ready and the indexes `sa_4` and `sa_9`, this marks file 3 as failed, and
    // the second half below deletes `sa_9`. Only ready files are checked, as the others may
    // rightly have no index yet.
    const missing = await this.run(
      `UPDATE session_attachment SET status = 'failed', error = ?, ${NOT_RUNNING}
       WHERE status = 'ready' AND 'sa_' || id NOT IN (SELECT value FROM json_each(?)) RETURNING id`,
      ['Vector index is missing. Please retry indexing this attachment.', names],
    )
    const ids = missing.map(({ id }) => id).join(',')
    if (ids) log.warn(`Marked ready attachments with missing vector indexes as failed: attachmentIds=${ids}`)
    // Any record keeps its index, whatever its status, so vectors made before a failure are still
    // there for a retry.
    const left = await this.run(
      "SELECT value FROM json_each(?) WHERE value NOT IN (SELECT 'sa_' || id FROM session_attachment)",
      [names],
    )
    for (const { value } of left) await vectors.deleteIndex({ indexName: String(value) })
  }

  /**
   * The condition ends the statement, so it may carry ORDER BY and LIMIT. It is put in as it
   * stands: only fixed text belongs there, and values go into `args`.
   */
  private async listAttachments(condition: string, args: readonly Value[]): Promise<LongFileRecord[]> {
    // Counts the chunks that are really stored, whereas `total_chunks` is what the indexing last
    // reported.
    const chunks = 'SELECT count(*) FROM session_attachment_chunk WHERE attachment_id = session_attachment.id'
    const rows = await this.run(`SELECT *, (${chunks}) AS chunk_count FROM session_attachment WHERE ${condition}`, args)
    return rows.map(mapRowToSessionAttachmentRecord)
  }

  private async deleteWhere(condition: string, ...args: string[]): Promise<number[]> {
    // The ids are read before the rows are deleted, because the caller needs them to tell the
    // worker. The status isn't asked, so files being indexed are deleted too and not canceled
    // first.
    const rows = await this.run(`SELECT id FROM session_attachment WHERE ${condition} ORDER BY id`, args)
    const ids = rows.map(({ id }) => Number(id))
    await this.deleteAttachmentGraphsBatch(ids)
    return ids
  }

  /** One step decides and writes, as the page may cancel while the worker goes on. */
  private async change(id: number, condition: string, assignments: string, args: readonly Value[] = []) {
    // The id is bound last, since its mark follows those of the assignments: for a rebind the
    // values are session, message, id. A condition must therefore hold no mark of its own.
    const sql = `UPDATE session_attachment SET ${assignments} WHERE id = ? AND ${condition} RETURNING id`
    return (await this.run(sql, [...args, id])).length > 0
  }

  private async run(sql: string, args: readonly Value[] = []): Promise<Row[]> {
    // Without a records file, reads give nothing and `change` gives false, and the database isn't
    // used for either.
    return this.isEmpty ? [] : (await this.records.execute(sql, args)).rows
  }
}

/**
 * Names the index and begins the ids of its vectors. `cleanupVectorIndexes` builds the same name
 * in SQL as `'sa_' || id`, so the two must change together.
 */
export const indexOf = (attachmentId: number) => `sa_${attachmentId}`

/**
 * Part of an UPDATE, for each status in which no run is going on or finished.
 */
const NOT_RUNNING = 'processing_started_at = NULL, completed_at = NULL'

/**
 * NULL and the empty text both become undefined.
 */
const text = (value: Row[string] | undefined) => (value ? String(value) : undefined)
const time = (value: Row[string] | undefined) => (value ? parseSQLiteTimestamp(String(value)) : undefined)

const toOwner = (row: Row): LongFileOwner => ({
  attachmentId: Number(row.id),
  sessionId: String(row.session_id),
  messageId: String(row.message_id),
})

function mapRowToSessionAttachmentRecord(row: Row): LongFileRecord {
  // A count that is NULL becomes 0, while a dimension of 0 or NULL becomes undefined, as no vector
  // has that length.
  return {
    id: Number(row.id),
    sessionId: String(row.session_id),
    messageId: String(row.message_id),
    attachmentStorageKey: String(row.attachment_storage_key),
    filename: String(row.filename),
    mimeType: String(row.mime_type),
    fileSize: Number(row.file_size),
    tokenEstimate: Number(row.token_estimate),
    parserType: text(row.parser_type),
    status: row.status as LongFileRecord['status'],
    indexingStage: text(row.indexing_stage) as IndexingStage | undefined,
    chunkCount: Number(row.chunk_count),
    totalChunks: Number(row.total_chunks),
    embeddedChunks: Number(row.embedded_chunks),
    embeddingModel: text(row.embedding_model),
    embeddingDimension: Number(row.embedding_dimension) || undefined,
    error: text(row.error),
    createdAt: time(row.created_at),
    processingStartedAt: time(row.processing_started_at),
    completedAt: time(row.completed_at),
  }
}

/**
 * A file that doesn't exist has size 0; other errors, such as a denied access, are still thrown.
 */
const fileSize = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0
