// What it costs to search a long file, and what people notice while one is indexed.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import type { Page } from 'playwright'
import { Databases } from '../src/main/database/databases'
import { LibSQLVector } from '../src/main/documents/retrieval/vectors/libsql-vector'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import { databaseProgram } from '../tests/services/database-program'
import { createEmbeddingSettings } from '../tests/services/embedding-settings'
import { startModelService } from '../tests/services/model-service'
import type { Ratio } from './ratio'

/**
 * Times a vector search through the store's own class against the plain SQL statement on the same
 * file, and a key press while an attachment is indexed against one in an idle program. Both
 * benches use one temporary folder, the first for a bare database and the second as the program's
 * data folder. In each, a round takes both sides shortly after one another, and medians become the
 * ratio. The helpers for timing, key presses and medians also serve the benchmark of knowledge
 * bases.
 */
const CHUNKS = 15_000
const DIMENSION = 1536
const SEARCHES = 15
const ROUNDS = 7
const KEYS = 40

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const ratios = [await benchSearch(folder), await benchTyping(folder)]
  rmSync(folder, { recursive: true, maxRetries: 5 })
  return ratios
}

async function benchSearch(folder: string): Promise<Ratio> {
  const path = join(folder, 'vectors.db')
  const databases = new Databases(databaseProgram)
  const store = new LibSQLVector(databases.open(path, async () => {}))
  const indexName = 'sa_1'
  await store.createIndex({ indexName, dimension: DIMENSION })
  // Thirty batches of 500 fill the index; seeds run from 0 to 14,999, so a row's vector follows
  // from its `chunkOrder`.
  for (let start = 0; start < CHUNKS; start += 500) {
    const vectors = Array.from({ length: 500 }, (_, index) => vectorOf(start + index))
    const metadata = vectors.map((_, index) => ({ chunkOrder: start + index, text: 'word '.repeat(200) }))
    await store.upsert({ indexName, vectors, metadata })
  }
  // A second connection to the same file, so both sides search the same rows.
  const bare = new Connection(path)
  const statement = bare.prepare(
    `SELECT vector_id, metadata, 1 - vector_distance_cos(embedding, ?) AS score FROM ${indexName} ORDER BY score DESC LIMIT 20`,
  )
  const times: { ours: number; floor: number }[] = []
  for (let round = 0; round < SEARCHES; round++) {
    // Seeds 0 to 14 were also stored, so each search has a row that matches it fully, with a score
    // of about 1. Both sides get the same vector.
    const queryVector = vectorOf(round)
    const ours = await time(() => store.query({ indexName, queryVector, topK: 20 }))
    times.push({ ours, floor: await time(async () => statement.all([Buffer.from(queryVector.buffer)])) })
  }
  bare.close()
  await databases.stop()
  return {
    name: `search of ${CHUNKS} chunks, to the plain statement`,
    ratio: median(times.map(({ ours, floor }) => ours / floor)),
    limit: 1.5,
    detail: `${median(times.map(({ ours }) => ours)).toFixed(0)} ms to ${median(times.map(({ floor }) => floor)).toFixed(0)} ms`,
  }
}

async function benchTyping(folder: string): Promise<Ratio> {
  const models = await startModelService()
  // Written before the start, so that the program finds the embedding settings in its data folder
  // when it comes up.
  writeFileSync(join(folder, 'config.json'), JSON.stringify({ settings: createEmbeddingSettings(models.origin) }))
  const program = await startProgram({ userData: folder })
  const { page } = program
  await page.getByTestId('message-input').waitFor()
  // Maintenance would delete the index of a message that does not exist.
  const message: Message = { id: 'message', role: 'user', contentParts: [] }
  await storeChats(page, [{ id: 'chat', name: 'Reading', messages: [message] }])
  await page.getByTestId('message-input').waitFor()
  const ask = (...call: unknown[]): Promise<any> =>
    page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)
  // 53 characters times 115,000 are 6,095,000, near the `fileSize` given below; the token estimate
  // is a quarter of that size.
  await ask('setStoreBlob', 'file:book', 'Some words that stand in a long book of many pages.\n\n'.repeat(115_000))

  const times: { idle: number; busy: number }[] = []
  // Eight rounds run, and the first is left out of `times` as a warm-up.
  for (let round = 0; round <= ROUNDS; round++) {
    const idle = await measureKeyPress(page)
    const { id } = await ask('session-attachment-rag:create', {
      ...{ sessionId: 'chat', messageId: 'message', attachmentStorageKey: 'file:book', filename: 'book.txt' },
      ...{ mimeType: 'text/plain', fileSize: 6_000_000, tokenEstimate: 1_500_000 },
    })
    const readStatus = async () => (await ask('session-attachment-rag:get-attachments', [id]))[0].status
    while ((await readStatus()) === 'pending') await page.waitForTimeout(50)
    const busy = await measureKeyPress(page) // it is cut up and then embedded meanwhile
    // If indexing had ended by now, some keys would have been measured in an idle program, so the
    // round is worthless and the bench stops.
    if ((await readStatus()) !== 'indexing') throw new Error('The file is indexed before the typing is over')
    await ask('session-attachment-rag:delete-attachment', id)
    // The next round begins with an idle measurement, so it must wait until no owner of an index
    // is listed any more.
    while ((await ask('session-attachment-rag:list-owners')).length) await page.waitForTimeout(100)
    if (round) times.push({ idle, busy })
  }
  await program.stop()
  await models.close()
  const [idle, busy] = [median(times.map(({ idle }) => idle)), median(times.map(({ busy }) => busy))]
  return {
    name: 'a key press while 6 MB are indexed, to one in an idle program',
    ratio: busy / idle,
    limit: 1.2,
    detail: `${busy.toFixed(1)} ms to ${idle.toFixed(1)} ms`,
  }
}

/** How long a key takes on average until the page has drawn it, by the page's own clock: ours is also busy as the service. */
export async function measureKeyPress(page: Page): Promise<number> {
  // Emptying the field gives each measurement the same start, and `fill` also puts the focus
  // there, which the bare key presses below need.
  await page.getByTestId('message-input').fill('')
  // The handle keeps the list and the controller alive in the page, where the later calls reach
  // them again.
  const measured = await page.evaluateHandle(() => {
    const times: number[] = []
    const end = new AbortController()
    // The clock starts at the event's own time stamp. The frame callback runs before the page is
    // drawn, so the timeout inside it puts the end after the drawing. Capturing on the window sees
    // the key before handlers further down could stop it.
    addEventListener(
      'keydown',
      ({ timeStamp }) => requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp))),
      { capture: true, signal: end.signal },
    )
    return { times, end }
  })
  for (let key = 1; key <= KEYS; key++) {
    await page.keyboard.press('a')
    // The next key waits until this one is recorded, so two keys never share a frame and the list
    // ends with 40 times.
    await page.waitForFunction(([{ times }, key]) => times.length === key, [measured, key] as const)
  }
  return measured.evaluate(({ times, end }) => {
    // Removes the listener; left in place, one more would run at every key of each later
    // measurement.
    end.abort()
    return times.reduce((total, time) => total + time, 0) / times.length
  })
}

/**
 * Gives milliseconds until the promise settles; a failure of the work is passed on and yields no
 * time.
 */
export async function time(work: () => Promise<unknown>): Promise<number> {
  const before = performance.now()
  await work()
  return performance.now() - before
}

/**
 * The same seed gives the same vector: for seed 2, the entry at index 3 is the sine of 62 + 9.
 */
const vectorOf = (seed: number) =>
  Float32Array.from({ length: DIMENSION }, (_, index) => Math.sin(seed * 31 + index * index))
/**
 * Sorts the caller's array in place, so pass a fresh one if its order matters. An even count gives
 * the upper of the middle two: [4, 1] becomes [1, 4] and yields 4. An empty list yields 0.
 */
export const median = (values: number[]) => values.sort((one, other) => one - other)[values.length >> 1] ?? 0
