/*
 * Drives the long-file program from outside: requests go in through ask, and the outcome is polled
 * from the records, the search hits and the requests that a local model service has received. Each
 * test gets a fresh folder, store and service from beforeEach, then calls start(), which can be
 * called again after program.stop() to play a restart over the same folder. Since indexing runs in
 * the background, a test waits for a state with until before it relies on it. Counting embedded
 * texts shows what was paid for twice, and stalling one batch holds indexing at a known place.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import {
  book,
  chooseModel,
  makeBook,
  openStoreWithModel,
  QUESTION,
  SENTENCE,
  startLongFileProgram,
} from '../../../../tests/services/long-file-program'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { Store } from '../../store/store'

/**
 * Differs from book just in its storage key, which leads to the text made with 50,000 instead of
 * 5,000, enough for several batches of 50 chunks.
 */
const longBook = { ...book, attachmentStorageKey: 'file:long' }

let folder: string
let store: Store
let models: ModelService

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-attachments-'))
  models = await startModelService()
  store = await openStoreWithModel(folder, models.origin)
  await store.blobs.setStoreBlob('file:book', makeBook(5000))
  await store.blobs.setStoreBlob('file:long', makeBook(50_000))
  // Vitest runs these hooks in reverse order, so programs that a test registers later in start()
  // stop first. The folder can go once the store has settled and nothing writes to it.
  onTestFinished(async () => {
    vi.useRealTimers()
    vi.unstubAllEnvs()
    store.backups.stop()
    await store.settled()
    await models.close()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  })
})

/** How many texts each request has brought so far. */
const embedded = () => models.requests.flatMap(({ embeds }) => embeds?.length ?? [])
/**
 * A full batch has 50 texts, so the match skips smaller requests. The first batch of a file goes
 * out as 1 and 49, which makes the second batch the one that hangs.
 */
const hangNextBatch = () => models.script(['stall'], ({ embeds }) => embeds?.length === 50)

function start() {
  const program = startLongFileProgram(store)
  const { ask } = program
  onTestFinished(program.stop)
  return {
    ...program,
    // Compares the named fields and ignores the rest of the record. A file that is gone gives
    // undefined, which matches no state, so the poll fails after 20 seconds.
    async until(id: number, state: object) {
      await expect.poll(async () => (await ask('get-attachments', [id]))[0], { timeout: 20_000 }).toMatchObject(state)
    },
    // Gives the text of the best hit, or undefined when there is none.
    search: async (...attachmentIds: number[]) => (await ask('query', { attachmentIds, query: QUESTION }))[0]?.text,
  }
}

test('a question finds its sentence, and an interrupted file goes on where it stopped', async () => {
  let program = start()
  hangNextBatch()
  const { id } = await program.ask('create', longBook)
  await program.until(id, { status: 'indexing', embeddedChunks: 50 })
  // 1 and 49 are the first batch, already stored; the 50 have reached the service and hang there.
  // The kill below therefore hits a request under way.
  await expect.poll(embedded).toEqual([1, 49, 50])
  // SIGKILL leaves the process no chance to tidy up, as in a crash.
  process.kill(program.databases.pid!, 'SIGKILL')
  await expect.poll(() => program.databases.pid).toBeUndefined()
  // The search takes files with the status ready, and this one is still being indexed.
  expect(await program.search(id)).toBeUndefined()
  await program.stop()

  program = start()
  // The 50 stored chunks survive the restart, but the file waits as failed until someone asks for
  // a retry.
  await program.until(id, { status: 'failed', embeddedChunks: 50, resumable: true })
  await program.ask('retry', id)
  await program.until(id, { status: 'ready' })
  const [{ totalChunks }] = await program.ask('get-attachments', [id])
  // The batch that hung is sent a second time and nothing else is. With 120 chunks that would be
  // 50 stored, 50 lost and 70 after the retry, 170 in all. This has to be counted before the next
  // search, whose question is embedded too.
  expect(embedded().reduce((sum, count) => sum + count)).toBe(totalChunks + 50)
  expect(await program.search(id)).toContain(SENTENCE)
  await expect(program.ask('retry', id)).rejects.toThrow('Only failed session attachments can be retried')
})

test('without long files no database is opened', async () => {
  const { ask, databases } = start()
  const live = { sessionIds: [], messageIds: [] }
  for (const ids of ['get-attachments', 'delete-session-attachments', 'list-owners', 'clear-all']) {
    expect(await ask(ids, ids === 'get-attachments' ? [1] : 'chat')).toEqual(ids === 'clear-all' ? 0 : [])
  }
  expect(await ask('run-maintenance', live)).toMatchObject({ orphanDeletedIds: [] })
  // No process has been started, and no folder made, to answer that there is nothing.
  expect(databases.pid).toBeUndefined()
  expect(readdirSync(folder)).not.toContain('parlane-databases')
})

test('a copy is searched on its own, though its text is embedded only once', async () => {
  const { ask, until, search } = start()
  const { id } = await ask('create', book)
  await until(id, { status: 'ready' })
  // Taken before the copy is made: if its text were embedded again, the list would grow.
  const requests = embedded()
  const copy = await ask('create', { ...book, sessionId: 'copy', messageId: 'copied' })
  await until(copy.id, { status: 'ready' })
  expect(embedded()).toEqual(requests)
  expect(await ask('delete-session-attachments', 'chat')).toEqual([id])
  // Asks for both files, though the source has just been deleted, so the hit has to come from the
  // copy's own index.
  const [hit] = await ask('query', { attachmentIds: [id, copy.id], query: QUESTION })
  expect(hit).toMatchObject({ attachmentId: copy.id, text: expect.stringContaining(SENTENCE) })
  // A block is given out only together with the file it belongs to: the same parentId yields text
  // for the copy and nothing for the source.
  const read = (attachmentIds: number[]) => ask('read-parents', { parentIds: [hit.parentId], attachmentIds })
  expect(await read([copy.id])).toEqual([expect.objectContaining({ text: expect.stringContaining(SENTENCE) })])
  expect(await read([id])).toEqual([])
  expect(await search(id)).toBeUndefined()
})

test('a copy outlives its source, also while it is made', async () => {
  const { ask, until, search } = start()
  const { id } = await ask('create', longBook)
  await until(id, { status: 'ready' })
  const copy = await ask('create', { ...longBook, sessionId: 'copy' })
  // At 50 chunks the copy is under way but not complete, so its source disappears in the middle of
  // the work.
  await until(copy.id, { embeddedChunks: 50 })
  await ask('delete-session-attachments', 'chat')
  await until(copy.id, { status: 'ready' })
  expect(await search(copy.id)).toContain(SENTENCE)
})

test('a file is found with the model that has indexed it, whatever is chosen since', async () => {
  const { ask, until, search } = start()
  const { id } = await ask('create', book)
  await until(id, { status: 'ready' })
  // The record keeps the model that made its vectors, and the question is embedded with that one,
  // not with the new choice.
  await chooseModel(store, models.origin, 'text-embedding-3-large')
  expect(await search(id)).toContain(SENTENCE)
  // Without a provider the question can't be embedded. As this is the sole file, all searches have
  // failed and the error comes through instead of an empty answer.
  await store.set('settings', {})
  await expect(search(id)).rejects.toThrow('provider openai not set')
})

test('whoever removes a file while it is indexed ends that, and the next one takes its turn', async () => {
  const { ask, until } = start()
  hangNextBatch()
  const { id } = await ask('create', longBook)
  const next = await ask('create', { ...book, messageId: 'next' })
  // Waits until the request hangs, so that the deletion has something to end. The next file is
  // still queued, as files are indexed one after the other.
  await expect.poll(embedded).toEqual([1, 49, 50])
  await ask('delete-attachment', id)
  expect(await ask('get-attachments', [id])).toEqual([])
  await until(next.id, { status: 'ready' })
  // Neither the record nor the vector index of the removed file is left.
  expect(await ask('get-debug-snapshot')).toMatchObject({ attachmentCount: 1, vectorIndexNames: [`sa_${next.id}`] })
})

test('of files whose message is gone only those stay that another message names, or that nobody could see yet', async () => {
  // Who owns a file doesn't depend on its index, so texts are refused with status 400, which is
  // not retried after a pause.
  models.script({ status: 400 }, ({ embeds }) => Boolean(embeds))
  const { ask } = start()
  const create = async (sessionId: string, messageId: string) =>
    (await ask('create', { ...book, sessionId, messageId })).id as number
  // With the live ids below, the first has both session and message, the second lacks its message
  // and the third its session. The fourth starts as a draft and is moved later.
  const [kept, inherited, lost, sent] = [
    await create('chat', 'one'),
    await create('chat', 'gone'),
    await create('gone', 'one'),
    await create('new', 'draft'),
  ]
  // Lies two seconds ahead, so the files just created count as older than the scan.
  const scanStartedAt = Date.now() + 2000
  const live = { sessionIds: ['chat'], messageIds: ['one', 'two'], scanStartedAt }
  // The first reference names a session that is gone and is passed over; the second is live and
  // becomes the new owner.
  const attachmentReferences = [
    { attachmentId: inherited, sessionId: 'gone', messageId: 'two' },
    { attachmentId: inherited, sessionId: 'chat', messageId: 'two' },
  ]
  // The move to message three happens after the scan began, so its absence from the live ids
  // proves nothing and the file stays.
  vi.setSystemTime(scanStartedAt + 1)
  await ask('rebind', { attachmentId: sent, sessionId: 'chat', messageId: 'three' })
  expect(await ask('run-maintenance', { ...live, attachmentReferences })).toMatchObject({ orphanDeletedIds: [lost] })
  expect(await ask('list-owners')).toEqual([
    { attachmentId: kept, sessionId: 'chat', messageId: 'one' },
    { attachmentId: inherited, sessionId: 'chat', messageId: 'two' },
    { attachmentId: sent, sessionId: 'chat', messageId: 'three' },
  ])
  // Message three is still not among the live ids, but with a scan start of 0 the file is newer
  // than the scan and is kept.
  expect(await ask('run-maintenance', { ...live, scanStartedAt: 0 })).toMatchObject({ orphanDeletedIds: [] })
})

test.each(['parlane_session_rag.db', 'parlane_session_rag_vectors.db'])(
  'with %s damaged, files are indexed anew',
  async name => {
    let program = start()
    const { id } = await program.ask('create', book)
    const nextSecond = Date.now() + 1000 // ids count on from the second in which their database was made
    await program.until(id, { status: 'ready' })
    await program.stop()
    // Records made anew in the same second could give out the old id again, and the check for a
    // different id would fail.
    await expect.poll(() => Date.now()).toBeGreaterThan(nextSecond)
    const path = join(folder, 'parlane-databases', name)
    writeFileSync(path, 'no database'.repeat(1000))
    rmSync(`${path}-wal`, { force: true }) // it would mend the file

    program = start()
    // With the vectors damaged the record is still there, fails for want of its index and can be
    // retried. With the records damaged nothing is left, and the file has to be created again.
    const [left] = await program.ask('get-attachments', [id])
    if (left) {
      await program.until(id, { status: 'failed', error: expect.stringContaining('Vector index is missing') })
      await program.ask('retry', id)
    }
    const again = left ?? (await program.ask('create', book))
    // Another chat may still name the old one.
    if (!left) expect(again.id).not.toBe(id)
    await program.until(again.id, { status: 'ready' })
    expect(await program.search(again.id)).toContain(SENTENCE)
  },
)

test('records of an earlier version are kept', async () => {
  const database = new Connection(join(folder, 'records.db'))
  // Has none of the columns for chunk counts and the embedding model, which the program has to
  // add.
  database.exec(`CREATE TABLE session_attachment (id INTEGER PRIMARY KEY AUTOINCREMENT, session_id TEXT, message_id TEXT,
    attachment_storage_key TEXT, filename TEXT, mime_type TEXT, file_size INTEGER, token_estimate INTEGER,
    parser_type TEXT, status TEXT, error TEXT, created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
    processing_started_at DATETIME, completed_at DATETIME)`)
  database.exec("INSERT INTO session_attachment (session_id, filename, status) VALUES ('chat', 'old.txt', 'failed')")
  // A number below the current schema version is what sets off the adding of columns.
  database.exec('PRAGMA user_version = 1')
  database.close()
  // Has to be set before start(), so that the program opens this file instead of its own.
  vi.stubEnv('SESSION_ATTACHMENT_RAG_DB_PATH', join(folder, 'records.db'))
  const { ask } = start()
  // The old row keeps its values, and totalChunks shows the default of the added column.
  expect(await ask('get-attachments', [1])).toMatchObject([{ filename: 'old.txt', status: 'failed', totalChunks: 0 }])
})
