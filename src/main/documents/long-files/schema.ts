/*
 * Brings the database of long files to the current schema when it is opened. Tables and indexes
 * are created where they are missing, then the version number stored in the file decides whether
 * columns have to be added. A file has parents, the larger blocks of text, and chunks, each of
 * which belongs to a parent and to the file. The added columns are listed once and used both for
 * new tables and for old ones.
 */
import type { Database } from '../../database/databases'
import { addMissingColumns } from '../../database/older-files'
import { getLogger } from '../../logging/logger'

const log = getLogger('session-attachment-rag:db')

/**
 * Has to rise with each addition to ADDED_COLUMNS, or files that already have this number return
 * early and never get the new column.
 */
const SCHEMA_VERSION = 3

/** A file of an earlier version has fewer columns; one of a later version is left as it is. */
export async function prepareRecords(database: Database): Promise<void> {
  // Runs whatever the version is, as IF NOT EXISTS leaves existing tables alone. Indexes are made
  // before columns are added, so none of them may name an added column.
  await database.batch([...TABLES, ...INDEXES].map(sql => ({ sql })))
  const [version] = (await database.execute('PRAGMA user_version')).rows
  // A new database reports 0 and goes on as well, though its table already has the columns.
  if (Number(version?.user_version) >= SCHEMA_VERSION) return
  log.info(`Migrating schema: current=${version?.user_version}, target=${SCHEMA_VERSION}`)
  await addMissingColumns(database, 'session_attachment', ADDED_COLUMNS)
  // Comes last: if adding columns fails, the old number stays and the next start tries again.
  await database.execute(`PRAGMA user_version = ${SCHEMA_VERSION}`)
}

/** Since version 2, the last two since version 3. */
const ADDED_COLUMNS = {
  indexing_stage: 'TEXT DEFAULT NULL',
  total_chunks: 'INTEGER DEFAULT 0',
  embedded_chunks: 'INTEGER DEFAULT 0',
  embedding_model: 'TEXT DEFAULT NULL',
  embedding_dimension: 'INTEGER DEFAULT NULL',
}

/**
 * Reads ADDED_COLUMNS while the module loads, so it has to stand below it. Each entry becomes a
 * line such as "total_chunks INTEGER DEFAULT 0,".
 */
const TABLES = [
  `CREATE TABLE IF NOT EXISTS session_attachment (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    session_id TEXT NOT NULL,
    message_id TEXT NOT NULL,
    attachment_storage_key TEXT NOT NULL,
    filename TEXT NOT NULL,
    mime_type TEXT NOT NULL,
    file_size INTEGER DEFAULT 0,
    token_estimate INTEGER DEFAULT 0,
    parser_type TEXT,
    status TEXT NOT NULL DEFAULT 'pending',
    ${Object.entries(ADDED_COLUMNS)
      .map(column => `${column.join(' ')},`)
      .join('\n    ')}
    error TEXT,
    created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
    processing_started_at DATETIME,
    completed_at DATETIME
  )`,
  `CREATE TABLE IF NOT EXISTS session_attachment_parent (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    attachment_id INTEGER NOT NULL REFERENCES session_attachment(id) ON DELETE CASCADE,
    parent_order INTEGER NOT NULL,
    section_path TEXT,
    doc_type TEXT,
    page_start INTEGER,
    page_end INTEGER,
    text TEXT NOT NULL,
    token_estimate INTEGER DEFAULT 0,
    char_count INTEGER DEFAULT 0,
    created_at DATETIME DEFAULT CURRENT_TIMESTAMP
  )`,
  `CREATE TABLE IF NOT EXISTS session_attachment_chunk (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    attachment_id INTEGER NOT NULL REFERENCES session_attachment(id) ON DELETE CASCADE,
    parent_id INTEGER NOT NULL REFERENCES session_attachment_parent(id) ON DELETE CASCADE,
    chunk_order INTEGER NOT NULL,
    section_path TEXT,
    page_start INTEGER,
    page_end INTEGER,
    raw_text TEXT NOT NULL,
    embedded_text TEXT NOT NULL,
    token_estimate INTEGER DEFAULT 0,
    created_at DATETIME DEFAULT CURRENT_TIMESTAMP
  )`,
]

/**
 * The names follow from table and column: the third pair gives idx_session_attachment_status on
 * session_attachment(status).
 */
const INDEXES = [
  ['session_attachment', 'session_id'],
  ['session_attachment', 'message_id'],
  ['session_attachment', 'status'],
  ['session_attachment_parent', 'attachment_id'],
  ['session_attachment_chunk', 'attachment_id'],
  ['session_attachment_chunk', 'parent_id'],
].map(([table, column]) => `CREATE INDEX IF NOT EXISTS idx_${table}_${column} ON ${table}(${column})`)
