// The database of all knowledge bases: one table of them, one of their files, and for each base one with its chunks.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Database, Databases } from '../../database/databases'
import { addMissingColumns, findDamagedFiles, skipOldIds } from '../../database/older-files'
import { getLogger } from '../../logging/logger'
import type { SecretBox } from '../../store/secret-box'
import { sealOldTokens } from './stored-parser'

const log = getLogger('knowledge-base:db')

export interface KnowledgeBaseDatabase {
  database: Database
  /** Most people have no knowledge base. For them no process is started. */
  isMissing(): boolean
  /** The last one that was put aside because it was damaged, and all knowledge bases with it. */
  findDamaged(): Promise<string | null>
}

export function initializeDatabase(
  databases: Databases,
  userData: string,
  getSecrets: () => SecretBox,
): KnowledgeBaseDatabase {
  const path = join(userData, 'parlane-databases', 'parlane_kb.db')
  const prepare = async (database: Database) => {
    await initDB(database)
    if ((await findDamagedFiles(path)).length) await skipOldIds(database, 'knowledge_base')
    await sealOldTokens(database, getSecrets())
  }
  return {
    database: databases.open(path, prepare),
    isMissing: () => !existsSync(path),
    findDamaged: async () => (await findDamagedFiles(path)).at(-1) ?? null,
  }
}

/** Runs before the first call, and anew when a damaged file was put aside. */
async function initDB(database: Database): Promise<void> {
  await database.batch([KNOWLEDGE_BASES, FILES].map(sql => ({ sql })))
  await addMissingColumns(database, 'knowledge_base', { document_parser: 'TEXT DEFAULT NULL', provider_mode: 'TEXT' })
  await addMissingColumns(database, 'kb_file', {
    total_chunks: 'INTEGER DEFAULT 0',
    use_remote_parsing: 'INTEGER DEFAULT 0',
    parsed_remotely: 'INTEGER DEFAULT 0',
    parser_type: "TEXT DEFAULT 'local'",
  })
  await modernizeChunkTables(database)
  await cleanupProcessingFiles(database)
  log.info('[DB] Database initialized')
}

/** The end of the program cut them off. People decide whether they go on, as that may cost them money. */
export async function cleanupProcessingFiles(database: Database): Promise<void> {
  const { changes } = await database.execute(
    "UPDATE kb_file SET status = 'paused', processing_started_at = NULL WHERE status = 'processing'",
  )
  if (changes) {
    log.info(`[DB] Set ${changes} interrupted processing files to paused status (manual resume required)`)
  }
}

/** The vector indexes of earlier versions make each write a hundred times slower, and no search reads them. */
async function modernizeChunkTables(database: Database): Promise<void> {
  const { rows } = await database.execute(
    `SELECT type, name FROM sqlite_master
     WHERE (type = 'table' AND sql LIKE '%F32_BLOB%') OR (type = 'index' AND sql LIKE '%libsql_vector_idx%')`,
  )
  const names = (wanted: string) => rows.filter(({ type }) => type === wanted).map(({ name }) => String(name))
  const tables = names('table').filter(name => /^kb_\d+$/.test(name))
  await database.batch([
    ...names('index').map(name => ({ sql: `DROP INDEX "${name}"` })),
    ...tables.map(table => ({ sql: indexOfChunks(table) })),
  ])
}

/** Finds the chunks of a file. Their place in it stands in the metadata. */
export const indexOfChunks = (table: string) =>
  `CREATE INDEX IF NOT EXISTS ${table}_chunk_idx ON ${table} (${FILE_ID}, ${CHUNK_INDEX})`

/** The index is only used by statements that write these exactly so. */
export const FILE_ID = "json_extract(metadata, '$.fileId')"
export const CHUNK_INDEX = "json_extract(metadata, '$.chunkIndex')"

const KNOWLEDGE_BASES = `CREATE TABLE IF NOT EXISTS knowledge_base (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  name TEXT NOT NULL,
  embedding_model TEXT NOT NULL,
  rerank_model TEXT,
  vision_model TEXT,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP
)`
const FILES = `CREATE TABLE IF NOT EXISTS kb_file (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kb_id INTEGER NOT NULL,
  filename TEXT NOT NULL,
  filepath TEXT NOT NULL,
  mime_type TEXT NOT NULL,
  file_size INTEGER DEFAULT 0,
  chunk_count INTEGER DEFAULT 0,
  total_chunks INTEGER DEFAULT 0,
  status TEXT NOT NULL DEFAULT 'pending',
  error TEXT,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  processing_started_at DATETIME,
  FOREIGN KEY (kb_id) REFERENCES knowledge_base(id)
)`
