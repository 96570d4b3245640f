/*
 * Keeps the records of knowledge bases and their files, and moves files from state to state. A
 * file begins as pending, is processing once the worker takes it, and ends as done or failed. A
 * processing file can be paused and then resumed, a failed one retried, and both wait as pending
 * again. Moves that people ask for test the old state in the statement that writes the new one.
 * Most statements go through one helper that gives no rows while there is no database; creating a
 * base goes past it and so brings the database into being.
 */
import {
  describeMissingKnowledgeBase,
  KNOWLEDGE_BASE_MAX_FILE_SIZE,
} from '../../../shared/errors/knowledge-base-errors'
import type {
  CreateKnowledgeBaseRequest,
  KnowledgeBase,
  KnowledgeBaseFile,
  KnowledgeBaseFileMeta,
  KnowledgeBaseFileStatus,
  KnowledgeBaseProviderMode,
  KnowledgeBaseUpload,
  UpdateKnowledgeBaseRequest,
} from '../../../shared/knowledge-base/requests'
import type { DocumentParserConfig } from '../../../shared/settings/settings'
import type { Row, Value } from '../../database/messages'
import { parseSQLiteTimestamp } from '../../database/timestamps'
import { Turns } from '../../database/turns'
import type { SecretBox } from '../../store/secret-box'
import { cleanupProcessingFiles, FILE_ID, type KnowledgeBaseDatabase } from './database'
import { readParser, writeParser } from './stored-parser'

/** A file on its way to chunks. */
export interface PendingFile extends KnowledgeBaseFile {
  /** That of its knowledge base, unless a retry has asked for the hosted one. */
  parser: DocumentParserConfig
}

/** The records of knowledge bases and of their files. */
export class KnowledgeBaseStore {
  /** For what takes several steps, between which nobody else may make or drop a table. */
  readonly turns = new Turns()

  constructor(
    private readonly file: KnowledgeBaseDatabase,
    private readonly getSecrets: () => SecretBox,
  ) {}

  /** Fails for one that is gone. */
  async get(id: number): Promise<KnowledgeBase> {
    // Reads all bases anew at each call and keeps none, so a change shows from the next call on.
    const base = (await this.list()).find(known => known.id === id)
    if (!base) throw new Error(describeMissingKnowledgeBase(id))
    return base
  }

  /**
   * Gives an empty list when there is no database yet. Of the parser only its type is handed out;
   * the token stays in here, and takeNextFile reads it for the worker.
   */
  async list(): Promise<KnowledgeBase[]> {
    return (await this.run('SELECT * FROM knowledge_base ORDER BY id')).map(row => {
      const parser = readParser(row.document_parser, this.getSecrets())
      return {
        id: Number(row.id),
        name: String(row.name),
        embeddingModel: String(row.embedding_model),
        rerankModel: text(row.rerank_model),
        visionModel: text(row.vision_model),
        ...(row.provider_mode && { providerMode: row.provider_mode as KnowledgeBaseProviderMode }),
        ...(parser && { documentParser: { type: parser.type } }),
        createdAt: String(row.created_at),
      }
    })
  }

  /**
   * An empty rerank or vision model is stored as null. The parser is written through writeParser
   * with the secrets, never as it came.
   */
  async create(request: CreateKnowledgeBaseRequest): Promise<{ id: number; name: string }> {
    const { embeddingModel, rerankModel, visionModel, documentParser, providerMode } = request
    const name = request.name.trim()
    if (!name) throw new Error('Knowledge base name is required')
    if (!embeddingModel.trim()) throw new Error('Embedding model is required')
    // Not through run, which would return no rows and store nothing as long as the first base has
    // not made the database.
    const { rows } = await this.file.database.execute(
      `INSERT INTO knowledge_base (name, embedding_model, rerank_model, vision_model, document_parser, provider_mode)
       VALUES (?, ?, ?, ?, ?, ?) RETURNING id`,
      [
        name,
        embeddingModel,
        rerankModel || null,
        visionModel || null,
        documentParser ? writeParser(documentParser, this.getSecrets()) : null,
        providerMode ?? null,
      ],
    )
    return { id: Number(rows[0]?.id), name }
  }

  /**
   * Returns the number of changed rows: 0 when no field was given or the id is unknown, else 1. A
   * field left undefined keeps its value. The embedding model is not among those that can be
   * changed here.
   */
  async update({ id, name, rerankModel, visionModel }: UpdateKnowledgeBaseRequest): Promise<number> {
    assertKnowledgeBaseId(id)
    const changes: [string, Value][] = []
    if (name) changes.push(['name', name.trim()])
    // Null becomes an empty string, which list gives back as null.
    if (rerankModel !== undefined) changes.push(['rerank_model', rerankModel ?? ''])
    if (visionModel !== undefined) changes.push(['vision_model', visionModel ?? ''])
    if (!changes.length) return 0
    // A name of blanks is truthy and already stands in the changes as an empty string. This stops
    // it before anything is written.
    if (name !== undefined && !name.trim()) throw new Error('Knowledge base name cannot be empty')
    // The columns are fixed words from above and the values are bound in the same order, the id
    // last. An id of 1 with name 'Theses' and rerankModel null gives "name = ?, rerank_model = ?"
    // and the values 'Theses', '' and 1.
    const assignments = changes.map(([column]) => `${column} = ?`).join(', ')
    const values = changes.map(([, value]) => value)
    return (await this.run(`UPDATE knowledge_base SET ${assignments} WHERE id = ? RETURNING id`, [...values, id]))
      .length
  }

  /** Takes the records of its files and all chunks along. */
  async delete(id: number): Promise<void> {
    // The id is written into the DROP statement as part of a table name, which cannot be bound
    // like a value.
    assertKnowledgeBaseId(id)
    // Calling the database would create it, only to find that it is empty.
    if (this.file.isMissing()) throw new Error(describeMissingKnowledgeBase(id))
    // The files go before the base that their foreign key points to. The second result is that of
    // the base's own row, which alone tells whether the base existed. The turn keeps others from
    // making its table meanwhile.
    const [, deleted] = await this.turns.take(() =>
      this.file.database.batch([
        { sql: 'DELETE FROM kb_file WHERE kb_id = ?', args: [id] },
        { sql: 'DELETE FROM knowledge_base WHERE id = ?', args: [id] },
        { sql: `DROP TABLE IF EXISTS ${tableOf(id)}` },
      ]),
    )
    if (!deleted?.changes) throw new Error(describeMissingKnowledgeBase(id))
  }

  /**
   * An unknown base has 0 files and is no error.
   */
  async countFiles(knowledgeBaseId: number): Promise<number> {
    assertKnowledgeBaseId(knowledgeBaseId)
    const [row] = await this.run('SELECT count(*) AS count FROM kb_file WHERE kb_id = ?', [knowledgeBaseId])
    return Number(row?.count ?? 0)
  }

  /** Many files come in the same second, so their ids decide too. */
  async listFilesPaginated(knowledgeBaseId: number, offset: number, limit: number): Promise<KnowledgeBaseFile[]> {
    assertKnowledgeBaseId(knowledgeBaseId)
    // Put as a negation so that NaN is refused too, since each comparison with it is false.
    if (!(offset >= 0 && limit > 0 && limit <= 100)) throw new Error('Invalid pagination parameters')
    const sql = 'SELECT * FROM kb_file WHERE kb_id = ? ORDER BY created_at DESC, id DESC LIMIT ? OFFSET ?'
    // Fractions are cut off: an offset of 2.7 reads from 2.
    return (await this.run(sql, [knowledgeBaseId, Math.trunc(limit), Math.trunc(offset)])).map(toFile)
  }

  async getFileMetas(knowledgeBaseId: number, fileIds: readonly number[]): Promise<KnowledgeBaseFileMeta[]> {
    assertKnowledgeBaseId(knowledgeBaseId)
    if (fileIds.length > 100) throw new Error('Too many file IDs requested (max 100)')
    // The ids are bound as one JSON text, such as [2,9], so the statement stays the same for any
    // number of them. Unknown ids and those of other bases are left out, duplicates come once, and
    // the order is by id, not as asked.
    const sql = 'SELECT * FROM kb_file WHERE kb_id = ? AND id IN (SELECT value FROM json_each(?)) ORDER BY id'
    return (await this.run(sql, [knowledgeBaseId, JSON.stringify(fileIds)])).map(toFile).map(file => ({
      id: file.id,
      kbId: file.kb_id,
      filename: file.filename,
      mimeType: file.mime_type,
      fileSize: file.file_size,
      chunkCount: file.chunk_count,
      totalChunks: file.total_chunks,
      status: file.status,
      createdAt: file.createdAt,
    }))
  }

  /** Only notes where the file lies. */
  async addFile(knowledgeBaseId: number, { name, path, type, size }: KnowledgeBaseUpload): Promise<{ id: number }> {
    assertKnowledgeBaseId(knowledgeBaseId)
    if (!name || !path || !type) throw new Error('Invalid file metadata')
    if (!(size >= 0 && size <= KNOWLEDGE_BASE_MAX_FILE_SIZE)) throw new Error('Invalid file size')
    // Selecting from the base makes one statement of the check and the insert, so no file can be
    // added to a base deleted in between. An unknown base gives no row, as does a missing
    // database.
    const [row] = await this.run(
      `INSERT INTO kb_file (kb_id, filename, filepath, mime_type, file_size)
       SELECT id, ?, ?, ?, ? FROM knowledge_base WHERE id = ? RETURNING id`,
      [name, path, type, size, knowledgeBaseId],
    )
    if (!row) throw new Error(describeMissingKnowledgeBase(knowledgeBaseId))
    return { id: Number(row.id) }
  }

  /**
   * Fails for a file that is gone, which moveOn and deleteFile rely on for their message.
   */
  async getFile(id: number): Promise<KnowledgeBaseFile> {
    assertId(id, 'Invalid file ID')
    const [row] = await this.run('SELECT * FROM kb_file WHERE id = ?', [id])
    if (!row) throw new Error('File not found')
    return toFile(row)
  }

  /** What the failed attempt has left is replaced when the next one begins. */
  async retryFile(id: number, useRemoteParsing: boolean): Promise<void> {
    // The flag chooses the parser of the next attempt: 1 the hosted one, 0 that of the base. The
    // counts go back to 0, as the file is done from its beginning.
    await this.moveOn(
      id,
      'failed',
      `status = 'pending', error = NULL, chunk_count = 0, total_chunks = 0, processing_started_at = NULL,
       use_remote_parsing = ${Number(useRemoteParsing)}`,
      'Only failed files can be retried',
    )
  }

  async pauseFile(id: number): Promise<void> {
    // The counts of chunks stay, unlike in a retry, as a paused file may go on from where it was.
    const assignments = "status = 'paused', processing_started_at = NULL"
    await this.moveOn(id, 'processing', assignments, 'Only processing files can be paused')
  }

  /** A retry with the hosted parser stays one. */
  async resumeFile(id: number): Promise<void> {
    // takeNextFile sets use_remote_parsing back to 0 and notes the old value in parsed_remotely. A
    // hosted retry that was paused has 0 and 1 there, and gets its 1 back here.
    const assignments = "status = 'pending', error = NULL, use_remote_parsing = parsed_remotely"
    await this.moveOn(id, 'paused', assignments, 'Only paused files can be resumed')
  }

  async deleteFile(id: number): Promise<void> {
    const { kb_id } = await this.getFile(id)
    await this.turns.take(async () => {
      // Asked within the turn, as the table could otherwise come or go before the batch. A base
      // without stored chunks has no table, and deleting from it would fail.
      const table = (await this.hasChunks(kb_id)) && tableOf(kb_id)
      await this.file.database.batch([
        ...(table ? [{ sql: `DELETE FROM ${table} WHERE ${FILE_ID} = ?`, args: [id] }] : []),
        { sql: 'DELETE FROM kb_file WHERE id = ?', args: [id] },
      ])
    })
  }

  /** Puts the oldest waiting file to work. */
  async takeNextFile(): Promise<PendingFile | undefined> {
    // The lowest id counts as the oldest, so a file that is retried or resumed goes before those
    // added after it.
    const [file] = await this.run(
      `SELECT f.*, kb.document_parser FROM kb_file f JOIN knowledge_base kb ON f.kb_id = kb.id
       WHERE f.status = 'pending' ORDER BY f.id LIMIT 1`,
    )
    if (!file) return undefined
    // The order of choice is the hosted parser for such a retry, then the parser of the base, then
    // the local one.
    const parser: DocumentParserConfig = file.use_remote_parsing
      ? { type: 'parlane-ai' }
      : (readParser(file.document_parser, this.getSecrets()) ?? { type: 'local' })
    // SQLite takes the right-hand sides from the row as it was, so parsed_remotely gets the flag
    // although the same statement clears it: 1 and 0 become 0 and 1. Cleared, the flag serves for
    // one attempt.
    await this.run(
      `UPDATE kb_file SET status = 'processing', processing_started_at = CURRENT_TIMESTAMP,
         use_remote_parsing = 0, parsed_remotely = use_remote_parsing, parser_type = ? WHERE id = ?`,
      [parser.type, Number(file.id)],
    )
    // Built from the row as it was read before the update, so its status still says pending. The
    // parser to use is the one added here.
    return { ...toFile(file), parser }
  }

  /** While nothing is at work, these were cut off when the program or its databases ended. People let them go on. */
  async pauseInterruptedFiles(): Promise<void> {
    // Only call it while no file is at work, as it pauses whatever is processing.
    if (!this.file.isMissing()) await cleanupProcessingFiles(this.file.database)
  }

  /** Whoever lets a paused file go on at once has not stopped it. */
  async isStillWanted(id: number): Promise<boolean> {
    // Paused and at once resumed, a file is pending while the worker still holds it. It is set
    // back to processing here, so that it does not count as waiting as well. A paused, failed or
    // deleted one matches no row and gives false.
    const sql =
      "UPDATE kb_file SET status = 'processing' WHERE id = ? AND status IN ('processing', 'pending') RETURNING id"
    return (await this.run(sql, [id])).length > 0
  }

  async noteChunks(id: number, parserType: string, totalChunks: number): Promise<void> {
    await this.run('UPDATE kb_file SET parser_type = ?, total_chunks = ? WHERE id = ?', [parserType, totalChunks, id])
  }

  /**
   * Like markFailed it does not look at the present state, and an id that is gone changes nothing
   * and is no error.
   */
  async markDone(id: number): Promise<void> {
    await this.run("UPDATE kb_file SET status = 'done', processing_started_at = NULL WHERE id = ?", [id])
  }

  async markFailed(id: number, error: string): Promise<void> {
    await this.run("UPDATE kb_file SET status = 'failed', error = ?, processing_started_at = NULL WHERE id = ?", [
      error,
      id,
    ])
  }

  /**
   * Tells by false what get tells by failing.
   */
  async has(id: number): Promise<boolean> {
    return (await this.run('SELECT 1 FROM knowledge_base WHERE id = ?', [id])).length > 0
  }

  /** Whether anything of this base was ever stored. */
  async hasChunks(knowledgeBaseId: number): Promise<boolean> {
    // Looks for the table itself, so it stays true after the last file of the base was deleted.
    const sql = "SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?"
    return (await this.run(sql, [tableOf(knowledgeBaseId)])).length > 0
  }

  /** One step decides and writes, as the worker may have gone on since people clicked. */
  private async moveOn(id: number, from: KnowledgeBaseFileStatus, assignments: string, refusal: string) {
    assertId(id, 'Invalid file ID')
    // The assignments become part of the statement unbound, so callers may only pass fixed text or
    // numbers of their own.
    const sql = `UPDATE kb_file SET ${assignments} WHERE id = ? AND status = ? RETURNING id`
    if ((await this.run(sql, [id, from])).length) return
    // No row has matched, for one of two reasons: this fails if the file is gone, otherwise it is
    // in another state and the refusal is told.
    await this.getFile(id)
    throw new Error(refusal)
  }

  /**
   * While there is no database, a read finds nothing and a write does nothing, and neither starts
   * a process. Callers see the same as for an unknown id.
   */
  private async run(sql: string, args: readonly Value[] = []): Promise<Row[]> {
    return this.file.isMissing() ? [] : (await this.file.database.execute(sql, args)).rows
  }
}

/** The table with the chunks of a base. */
export const tableOf = (knowledgeBaseId: number) => `kb_${knowledgeBaseId}`

/** It becomes part of statements. */
export const assertKnowledgeBaseId = (id: number) => assertId(id, 'Invalid knowledge base ID')

/**
 * Also refuses NaN, fractions and numbers too large to be exact, such as 2 ** 53, so what is left
 * is written as plain digits in a table name.
 */
function assertId(id: number, refusal: string): void {
  if (!Number.isSafeInteger(id) || id <= 0) throw new Error(refusal)
}

/**
 * Null and an empty string both become null, so a model cleared by update reads like one that was
 * never set.
 */
const text = (value: Row[string] | undefined) => (value ? String(value) : null)

/**
 * Turns the loose values of a row into those of the shared type. A row without a parser type
 * counts as parsed locally.
 */
const toFile = (row: Row): KnowledgeBaseFile => ({
  id: Number(row.id),
  kb_id: Number(row.kb_id),
  filename: String(row.filename),
  filepath: String(row.filepath),
  mime_type: String(row.mime_type),
  file_size: Number(row.file_size),
  chunk_count: Number(row.chunk_count),
  total_chunks: Number(row.total_chunks),
  status: row.status as KnowledgeBaseFileStatus,
  error: text(row.error),
  createdAt: parseSQLiteTimestamp(String(row.created_at)),
  parsed_remotely: Number(row.parsed_remotely),
  parser_type: String(row.parser_type || 'local'),
})
