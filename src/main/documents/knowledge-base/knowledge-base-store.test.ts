/*
 * Tests the knowledge base service through the channels that the page uses, against real database
 * files in a temporary folder. Each test gets its own folder, store and program from the hook,
 * which also clears them away. Two tests start a second program on the same store, to see what
 * becomes of a damaged database and of one from an earlier version. They stop a program before
 * they touch its file, as a running one still has it open.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { startKnowledgeBaseProgram } from '../../../../tests/services/knowledge-base-program'
import { openStore, type Store } from '../../store/store'

/**
 * Made anew for each test by the hook below, so no test sees the bases of another.
 */
let folder: string
let store: Store
let program: ReturnType<typeof startKnowledgeBaseProgram>

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-bases-'))
  store = openStore(folder, [new Uint8Array(32)])
  program = startKnowledgeBaseProgram(store)
  // The order matters: the program and the store have to be finished with the folder before it is
  // removed. The retries help where a file is released a moment late.
  onTestFinished(async () => {
    await program.stop()
    store.backups.stop()
    await store.settled()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  })
})

/**
 * The blanks around the name are there to show that it is stored trimmed.
 */
const base = { name: ' Papers ', embeddingModel: 'openai:text-embedding-3-small' }

// Reading, deleting and retrying must all get by without starting the database process, each with
// the answer that an empty database would give.
test('without a knowledge base no database is opened', async () => {
  const { ask, databases } = program
  expect([await ask('kb:list'), await ask('kb:file:list-paginated', 1, 0, 100), await ask('kb:file:count', 1)]).toEqual(
    [[], [], 0],
  )
  // Deleting tells its failure as a result, while the retry below rejects. The page has to handle
  // both kinds.
  expect(await ask('kb:delete', 1)).toEqual({ success: false, error: 'Knowledge base 1 not found' })
  await expect(ask('kb:file:retry', 1, false)).rejects.toThrow('File not found')
  // No process was started, and the next line shows that no folder was made either.
  expect(databases.pid).toBeUndefined()
  expect(readdirSync(folder)).not.toContain('parlane-databases')
})

test('a base keeps what people have chosen, and the page never sees its token', async () => {
  const { ask } = program
  const mineru = { type: 'mineru' as const, mineru: { apiToken: 'secret' } }
  // An empty vision model is stored as null, so it counts as not chosen.
  const chosen = { ...base, rerankModel: 'cohere:judge', visionModel: '', documentParser: mineru }
  expect(await ask('kb:create', { ...chosen, providerMode: 'custom' })).toEqual({ id: 1, name: 'Papers' })
  // With no field to change, nothing is written and the count of changed rows is 0.
  expect(await ask('kb:update', { id: 1 })).toBe(0)
  // Null clears the rerank model, which the list below has to show as null again.
  expect(await ask('kb:update', { id: 1, name: 'Theses', rerankModel: null, visionModel: 'openai:eye' })).toBe(1)
  // Compared as a whole, so a token next to the parser's type would fail the test.
  expect(await ask('kb:list')).toEqual([
    {
      id: 1,
      name: 'Theses',
      embeddingModel: base.embeddingModel,
      rerankModel: null,
      visionModel: 'openai:eye',
      providerMode: 'custom',
      documentParser: { type: 'mineru' },
      createdAt: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
    },
  ])
  // A name of blanks is refused, unlike a name left out, which keeps the old one.
  await expect(ask('kb:update', { id: 1, name: ' ' })).rejects.toThrow('Knowledge base name cannot be empty')
  await expect(ask('kb:create', { ...base, name: ' ' })).rejects.toThrow('Knowledge base name is required')
  await expect(ask('kb:create', { ...base, embeddingModel: '' })).rejects.toThrow('Embedding model is required')
})

test('files of one second keep their order from page to page, and go with their base', async () => {
  const { ask } = program
  const { id } = await ask('kb:create', base)
  // Exactly the largest size allowed: it is accepted here, and one byte more is refused below.
  const file = { path: '/project/a.txt', type: 'text/plain', size: 50 * 1024 * 1024 }
  // Uploaded one after the other, they get the ids 1, 2 and 3, mostly with the same created_at.
  for (const name of ['a', 'b', 'c']) await ask('kb:file:upload', id, { ...file, name })
  const names = async (offset: number, limit: number) =>
    (await ask('kb:file:list-paginated', id, offset, limit)).map(({ filename }) => filename)
  // Newest first: the first page holds ids 3 and 2, the second only id 1. Without the id as second
  // key, files of one second could repeat or go missing between pages.
  expect([...(await names(0, 2)), ...(await names(2, 2))]).toEqual(['c', 'b', 'a'])
  await expect(names(0, 101)).rejects.toThrow('Invalid pagination parameters')
  // There is no file 9. Unknown ids are left out and are no error.
  expect(await ask('kb:file:get-metas', id, [2, 9])).toMatchObject([{ id: 2, kbId: id, filename: 'b', chunkCount: 0 }])
  await expect(ask('kb:file:upload', id, { ...file, name: 'd', size: file.size + 1 })).rejects.toThrow(
    'Invalid file size',
  )
  await expect(ask('kb:file:upload', 7, { ...file, name: 'd' })).rejects.toThrow('Knowledge base 7 not found')
  expect(await ask('kb:file:delete', 2)).toEqual({ success: true })
  // The second deletion finds no record, and the count after it is still 3 - 1 = 2.
  expect(await ask('kb:file:delete', 2)).toEqual({ success: false, error: 'File not found' })
  expect(await ask('kb:file:count', id)).toBe(2)
  expect(await ask('kb:delete', id)).toEqual({ success: true })
  // The file list is asked for by the id of the deleted base, which shows that its records went
  // too.
  expect([await ask('kb:list'), await ask('kb:file:list-paginated', id, 0, 100)]).toEqual([[], []])
})

test('people learn that their bases were damaged, and no chat finds another base in the place of the old one', async () => {
  const { id } = await program.ask('kb:create', base)
  const nextSecond = Date.now() + 1000 // ids count on from the second in which their database was made
  expect(await program.ask('kb:find-damaged')).toBeNull()
  // The file must be closed before it is overwritten. The hook stops this program once more at the
  // end.
  await program.stop()
  // Within the same second the new database could begin at the same ids, and the last check would
  // prove nothing.
  await expect.poll(() => Date.now()).toBeGreaterThan(nextSecond)
  const file = join(folder, 'parlane-databases', 'parlane_kb.db')
  // 11,000 bytes of plain text overwrite the header too, so SQLite cannot take it for a database.
  writeFileSync(file, 'no database'.repeat(1000))
  rmSync(`${file}-wal`, { force: true }) // it would mend the file

  const { ask, stop } = startKnowledgeBaseProgram(store)
  // This first call meets the damage, puts the file aside and goes on with an empty database.
  expect(await ask('kb:list')).toEqual([])
  const aside = await ask('kb:find-damaged')
  // The damaged file is kept under the path that is told, with its content unchanged.
  expect(readFileSync(aside!, 'utf8')).toContain('no database')
  expect((await ask('kb:create', base)).id).not.toBe(id)
  await stop()
})

test('the database of an earlier version is taken over with its chunks, and loses its slow index', async () => {
  // The earlier folder, next to which the program now uses parlane-databases.
  const old = join(folder, 'databases')
  mkdirSync(old)
  const database = new Connection(join(old, 'parlane_kb.db'))
  // Lacks provider_mode, and the files below lack total_chunks and the columns about remote
  // parsing. They have to be added before the list can be read.
  database.exec(`CREATE TABLE knowledge_base (id INTEGER PRIMARY KEY AUTOINCREMENT, name TEXT NOT NULL,
    embedding_model TEXT NOT NULL, rerank_model TEXT, vision_model TEXT, created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
    document_parser TEXT DEFAULT NULL)`)
  database.exec(`CREATE TABLE kb_file (id INTEGER PRIMARY KEY AUTOINCREMENT, kb_id INTEGER NOT NULL,
    filename TEXT NOT NULL, filepath TEXT NOT NULL, mime_type TEXT NOT NULL, file_size INTEGER DEFAULT 0,
    chunk_count INTEGER DEFAULT 0, status TEXT NOT NULL DEFAULT 'pending', error TEXT,
    created_at DATETIME DEFAULT CURRENT_TIMESTAMP, processing_started_at DATETIME)`)
  // The token lies here in clear text, so that its sealing can be checked at the end.
  database.exec(`INSERT INTO knowledge_base (name, embedding_model, document_parser)
    VALUES ('Old', 'openai:m', '{"type":"mineru","mineru":{"apiToken":"clear"}}')`)
  // One file is finished and one was cut off in the middle of its work.
  database.exec(`INSERT INTO kb_file (kb_id, filename, filepath, mime_type, chunk_count, status)
    VALUES (1, 'a.txt', '/project/a.txt', 'text/plain', 1, 'done'), (1, 'b.txt', '/project/b.txt', 'text/plain', 0, 'processing')`)
  // The F32_BLOB column is what marks this as a table of chunks when the database is prepared.
  database.exec(`CREATE TABLE kb_1 (id SERIAL PRIMARY KEY, vector_id TEXT UNIQUE NOT NULL, embedding F32_BLOB(3),
    metadata TEXT DEFAULT '{}')`)
  database.exec('CREATE INDEX kb_1_vector_idx ON kb_1 (libsql_vector_idx(embedding))')
  const metadata = { text: 'Old text', fileId: 1, filename: 'a.txt', mimeType: 'text/plain', chunkIndex: 0 }
  database
    .prepare("INSERT INTO kb_1 (vector_id, embedding, metadata) VALUES ('v', vector32('[1,2,3]'), ?)")
    .run([JSON.stringify(metadata)])
  database.close()
  // Read after closing, when everything has been written, to compare the old file byte by byte at
  // the end.
  const before = readFileSync(join(old, 'parlane_kb.db'))

  const { ask, stop } = startKnowledgeBaseProgram(store)
  expect(await ask('kb:list')).toMatchObject([{ name: 'Old', documentParser: { type: 'mineru' } }])
  // Both rows have the same time, so the higher id comes first: b.txt, which went from processing
  // to paused, then a.txt.
  expect(await ask('kb:file:list-paginated', 1, 0, 100)).toMatchObject([
    { status: 'paused' },
    { status: 'done', total_chunks: 0 },
  ])
  // Chunk 7 does not exist and is left out, while chunk 0 is asked for twice and comes twice.
  const chunks = [0, 7, 0].map(chunkIndex => ({ fileId: 1, chunkIndex }))
  const found = { fileId: 1, filename: 'a.txt', chunkIndex: 0, text: 'Old text' }
  expect(await ask('kb:file:read-chunks', 1, chunks)).toEqual([found, found])
  await stop()
  const moved = new Connection(join(folder, 'parlane-databases', 'parlane_kb.db'))
  // The indexes that SQLite makes for unique columns begin with sqlite_autoindex and do not match,
  // so just the slow and the new one could show up.
  const indexes = moved.prepare("SELECT name FROM sqlite_master WHERE type = 'index' AND name LIKE 'kb_1_%'").all([])
  const parser = moved.prepare('SELECT document_parser FROM knowledge_base').all([])
  moved.close()
  expect(indexes).toEqual([{ name: 'kb_1_chunk_idx' }])
  expect(JSON.stringify(parser)).not.toContain('clear')
  // The old file was only read, so the earlier version could still open it.
  expect(readFileSync(join(old, 'parlane_kb.db'))).toEqual(before)
})
