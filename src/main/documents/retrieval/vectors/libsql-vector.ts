/*
 * Stores vectors with JSON metadata in libSQL tables and finds the nearest by cosine. Callers
 * create an index first, then write records and query them; the dimension is fixed by the column
 * type when the table is made. Calls to the database run through `read`, which wraps failures in a
 * CarrowError, and changes also through `write`, which tries again while the database is locked.
 * Table names cannot be bound as arguments, so they pass parseSqlIdentifier before they enter a
 * statement, while values are bound.
 */
import { randomUUID } from 'node:crypto'
import { retry } from 'es-toolkit'
import { type Database, DatabaseError } from '../../../database/databases'
import type { Value } from '../../../database/messages'
import { getLogger } from '../../../logging/logger'
import { CarrowError, type ErrorCategory } from './carrow-error'
import { CarrowVector, type IndexDescription } from './carrow-vector'
import { buildFilterQuery } from './filter-query'
import { type MetadataFilter, translateFilter } from './filter-translator'

export type Vector = readonly number[] | Float32Array
type Metadata = Record<string, unknown>

export interface VectorHit {
  id: string
  /** From -1 to 1, the cosine of the angle between the vectors. */
  score: number
  metadata: Metadata
  vector?: number[]
}

const log = getLogger('vectors')

/** Finds texts by the vectors of their meaning. Each index is a table of one database. */
export class LibSQLVector extends CarrowVector {
  private readonly maxRetries: number
  private readonly initialBackoffMs: number

  constructor(
    private readonly database: Database,
    { maxRetries = 5, initialBackoffMs = 100 } = {},
  ) {
    super()
    this.maxRetries = maxRetries
    this.initialBackoffMs = initialBackoffMs
  }

  /** One that exists stays as it is, with its dimension. */
  async createIndex({ indexName, dimension }: { indexName: string; dimension: number }): Promise<void> {
    // The checks run inside the work, so a bad dimension is reported as a failed CREATE_INDEX as
    // well. It is no lock, so it is not tried again.
    await this.write('CREATE_INDEX', { indexName, dimension }, async () => {
      if (!Number.isInteger(dimension) || dimension <= 0) throw new Error('Dimension must be a positive integer')
      const table = parseSqlIdentifier(indexName, 'index name')
      // The table has to come first, as the vector index is declared on its embedding column.
      await this.database.batch([
        { sql: tableOfVectors(table, dimension) },
        {
          // No search reads it, but it refuses vectors of another length. So it is as small as can be.
          sql: `CREATE INDEX IF NOT EXISTS ${table}_vector_idx
                ON ${table} (libsql_vector_idx(embedding, 'compress_neighbors=float1bit', 'max_neighbors=8'))`,
        },
      ])
    })
  }

  /** Writes all or none. A record whose id exists is replaced. */
  async upsert(records: {
    indexName: string
    vectors: readonly Vector[]
    metadata?: readonly Metadata[]
    ids?: readonly string[]
  }): Promise<string[]> {
    // Missing ids are made here, outside the work that may be repeated, so a second try writes the
    // same records and not new ones.
    const { indexName, vectors, metadata = [], ids = vectors.map(() => randomUUID()) } = records
    await this.write('UPSERT', undefined, async () => {
      const sql = `INSERT INTO ${parseSqlIdentifier(indexName, 'index name')} (vector_id, embedding, metadata)
        VALUES (?, ?, ?)
        ON CONFLICT (vector_id) DO UPDATE SET embedding = excluded.embedding, metadata = excluded.metadata`
      // Vectors, ids and metadata belong together by position. A record without metadata gets an
      // empty object.
      const statements = vectors.map((vector, index) => ({
        sql,
        args: [ids[index], toFloats(vector), JSON.stringify(metadata[index] ?? {})],
      }))
      try {
        await this.database.batch(statements)
      } catch (error) {
        // A lock error passes through unchanged, so `write` can still recognise it and try again.
        throw explainMismatch(error, indexName)
      }
    })
    return [...ids]
  }

  /** The nearest records, the nearest first. */
  async query(question: {
    indexName: string
    queryVector: Vector
    topK?: number
    filter?: MetadataFilter
    includeVector?: boolean
    minScore?: number
    signal?: AbortSignal
  }): Promise<VectorHit[]> {
    const { indexName, queryVector, topK = 10, filter = {}, includeVector = false, minScore = -1, signal } = question
    // These refusals are thrown before `read` begins, so they carry the id for invalid arguments
    // and not the one for a failed query.
    const refuse = (text: string) => storageError('QUERY_INVALID_ARGS', 'USER', undefined, new Error(text))
    if (!Number.isInteger(topK) || topK <= 0) throw refuse('topK must be a positive integer')
    if (!queryVector.every(Number.isFinite)) throw refuse('queryVector must be an array of finite numbers')
    return this.read('QUERY', undefined, async () => {
      const table = parseSqlIdentifier(indexName, 'index name')
      const condition = buildFilterQuery(translateFilter(filter))
      // The inner SELECT scores the rows that pass the filter and keeps the best topK; the join
      // then fetches id, metadata and vector for those alone. `WHERE true` stands in when there is
      // no filter, so that the AND can follow. A right angle has distance 1 and thus score 0. The
      // order is given again outside, because a join promises none.
      const sql = `SELECT vector_id, score, metadata${includeVector ? ', vector_extract(embedding) AS vector' : ''}
        FROM (SELECT rowid AS place, 1 - vector_distance_cos(embedding, ?) AS score FROM ${table}
              ${condition.sql || 'WHERE true'} AND score > ? ORDER BY score DESC LIMIT ?)
        JOIN ${table} ON ${table}.rowid = place ORDER BY score DESC`
      // The arguments follow the question marks in the text: first the vector, then the values of
      // the filter, the minimum score and the limit. Moving a part of the statement means moving
      // its argument too.
      const { rows } = await this.database.execute(
        sql,
        [toFloats(queryVector), ...condition.values, minScore, topK],
        signal,
      )
      // The vector arrives as JSON text. When it was not asked for, the column is absent and the
      // hit has no `vector` key.
      return rows.map(({ vector_id, score, metadata, vector }) => ({
        id: String(vector_id),
        score: Number(score),
        metadata: JSON.parse(String(metadata ?? '{}')),
        ...(vector && { vector: JSON.parse(String(vector)) }),
      }))
    })
  }

  async listIndexes(): Promise<string[]> {
    return this.read('LIST_INDEXES', undefined, async () => {
      // SQLite keeps the text of each CREATE TABLE, and the column type in it tells vector tables
      // from others.
      const sql = "SELECT name FROM sqlite_master WHERE type = 'table' AND sql LIKE '%F32_BLOB%'"
      return (await this.database.execute(sql)).rows.map(({ name }) => String(name))
    })
  }

  async describeIndex({ indexName }: { indexName: string }): Promise<IndexDescription> {
    return this.read('DESCRIBE_INDEX', { indexName }, async () => {
      const table = parseSqlIdentifier(indexName, 'index name')
      const sql = "SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?"
      // Here the name is compared as a value and can be bound; in the count below it stands as a
      // table and must be part of the text.
      const [definition] = (await this.database.execute(sql, [table])).rows
      if (!definition?.sql) throw new Error(`Table ${indexName} not found`)
      // The dimension is read back from the stored definition: F32_BLOB(2) gives 2. A table
      // without such a column would give 0.
      const [, dimension = 0] = /F32_BLOB\((\d+)\)/.exec(String(definition.sql)) ?? []
      const [counted] = (await this.database.execute(`SELECT COUNT(*) AS count FROM ${table}`)).rows
      return { dimension: Number(dimension), count: Number(counted?.count ?? 0), metric: 'cosine' }
    })
  }

  /** What is given takes the place of the old; metadata are not merged. */
  async updateVector(change: {
    indexName: string
    id: string
    update: { vector?: Vector; metadata?: Metadata }
  }): Promise<void> {
    const { indexName, id, update } = change
    const table = parseSqlIdentifier(indexName, 'index name')
    // Each piece of SQL is kept with its value, so both lists below have the same order. With both
    // parts given, the text is `embedding = ?, metadata = ?` and the arguments are the floats, the
    // JSON and then the id.
    const assignments: [string, Value][] = []
    if (update.vector) assignments.push(['embedding = ?', toFloats(update.vector)])
    if (update.metadata) assignments.push(['metadata = ?', JSON.stringify(update.metadata)])
    // With nothing to set, the statement would have an empty SET clause and be no valid SQL.
    if (!assignments.length) {
      throw storageError('UPDATE_VECTOR_INVALID_ARGS', 'USER', { indexName, id }, new Error('No updates provided'))
    }
    const sql = `UPDATE ${table} SET ${assignments.map(([text]) => text).join(', ')} WHERE vector_id = ?`
    const args = [...assignments.map(([, value]) => value), id]
    await this.write('UPDATE_VECTOR', { indexName, id }, () => this.database.execute(sql, args))
  }

  async deleteVector({ indexName, id }: { indexName: string; id: string }): Promise<void> {
    await this.write('DELETE_VECTOR', { indexName, id }, () =>
      this.database.execute(`DELETE FROM ${parseSqlIdentifier(indexName, 'index name')} WHERE vector_id = ?`, [id]),
    )
  }

  /** One that is missing is no failure. */
  async deleteIndex({ indexName }: { indexName: string }): Promise<void> {
    await this.write('DELETE_INDEX', { indexName }, () =>
      this.database.execute(`DROP TABLE IF EXISTS ${parseSqlIdentifier(indexName, 'index name')}`),
    )
  }

  async truncateIndex({ indexName }: { indexName: string }): Promise<void> {
    await this.write('TRUNCATE_INDEX', { indexName }, () =>
      // Without a condition the vector index would keep its rows.
      this.database.execute(`DELETE FROM ${parseSqlIdentifier(indexName, 'index name')} WHERE true`),
    )
  }

  /**
   * The `await` matters: without it a rejected promise would leave the `try` before the catch
   * could wrap it. The name becomes part of the error id, so QUERY ends as
   * LIBSQL_VECTOR_QUERY_FAILED.
   */
  private async read<Result>(name: string, details: Metadata | undefined, work: () => Promise<Result>) {
    try {
      return await work()
    } catch (error) {
      throw storageError(`${name}_FAILED`, 'THIRD_PARTY', details, error)
    }
  }

  /** Tries again while another process holds the file. */
  private write(name: string, details: Metadata | undefined, work: () => Promise<unknown>) {
    return this.read(name, details, () =>
      retry(work, {
        retries: this.maxRetries - 1,
        // The wait doubles each time: with the default of 100 it is 100 ms for attempt 0, 200 for
        // attempt 1 and 400 for attempt 2.
        delay: attempt => this.initialBackoffMs * 2 ** attempt,
        shouldRetry: (error, attempt) => {
          if (!isLocked(error)) return false
          log.warn(`LibSQLVector: Attempt ${attempt + 1} failed due to a database lock`)
          return true
        },
      }),
    )
  }
}

/**
 * listIndexes and describeIndex search the stored text for F32_BLOB and its number, so this
 * spelling must stay in step with them.
 */
export const tableOfVectors = (table: string, dimension: number) =>
  `CREATE TABLE IF NOT EXISTS ${table} (id SERIAL PRIMARY KEY, vector_id TEXT UNIQUE NOT NULL,
     embedding F32_BLOB(${dimension}), metadata TEXT DEFAULT '{}')`

/** Names become part of the statement, where no argument can stand. */
export function parseSqlIdentifier(value: string, kind = 'identifier'): string {
  // One first character and up to 62 more make the limit of 63. Spaces, quotes and semicolons do
  // not match, so `places; DROP TABLE places` is refused.
  if (/^[a-zA-Z_][a-zA-Z0-9_]{0,62}$/.test(value)) return value
  throw new Error(
    `Invalid ${kind}: ${value}. Must start with a letter or underscore, contain only letters, numbers, or underscores, and be at most 63 characters long.`,
  )
}

export class VectorDimensionError extends Error {
  constructor(indexName: string, expected: number, given: number) {
    super(
      `Vector dimension mismatch: Index "${indexName}" expects ${expected} dimensions but got ${given} dimensions. Either use a matching embedding model or delete and recreate the index with the new dimension.`,
    )
  }
}

/**
 * A Float32Array is passed on as it is, not copied. Plain numbers are rounded to 32 bits, so 0.1
 * becomes about 0.10000000149.
 */
export const toFloats = (vector: Vector) => (vector instanceof Float32Array ? vector : Float32Array.from(vector))

const isLocked = (error: unknown) =>
  error instanceof DatabaseError && (error.code === 'SQLITE_BUSY' || /database is locked/i.test(error.message))

function storageError(name: string, category: ErrorCategory, details: Metadata | undefined, cause: unknown) {
  return new CarrowError({ id: `LIBSQL_VECTOR_${name}`, domain: 'STORAGE', category, details }, cause)
}

/**
 * The database names the given length first: `dimensions are different: 3 != 2` means that 3 came
 * and 2 were expected. Any other error is returned as it was, for the caller to throw.
 */
function explainMismatch(error: unknown, indexName: string): unknown {
  const [, given, expected] = /dimensions are different: (\d+) != (\d+)/.exec(String(error)) ?? []
  return given ? new VectorDimensionError(indexName, Number(expected), Number(given)) : error
}
