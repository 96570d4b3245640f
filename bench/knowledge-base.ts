// What people notice while a long file becomes part of a knowledge base, and what a search costs beside its bare parts.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import type { Page } from 'playwright'
import { until } from '../tests/app/desktop'
import { startProgram } from '../tests/app/program'
import { startKnowledgeBaseProgram } from '../tests/services/knowledge-base-program'
import { openStoreWithModel, QUESTION } from '../tests/services/long-file-program'
import { type ModelService, startModelService } from '../tests/services/model-service'
import { measureKeyPress, median, time } from './long-files'
import type { Ratio } from './ratio'

/**
 * Times two things against a floor taken in the same run: a search over many stored chunks against
 * its bare embedding request and SQL statement, and typing and a streamed reply during the reading
 * of a long file against the same while idle. The two benches run one after the other, each with a
 * data folder of its own inside one temporary directory. They share one model service, so it is
 * closed after both have ended. Medians over the rounds become the ratios, which are returned with
 * their limits.
 */
const CHUNKS = 20_000
const SEARCHES = 25
const ROUNDS = 5
const MODEL = 'openai:text-embedding-3-small'
/** Nearly as much as may be read of one file. */
const LONG_TEXT = 'Some words that stand in a long book of many pages.\n\n'.repeat(390_000)

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const models = await startModelService()
  const ratios = [
    await benchSearch(join(folder, 'search'), models),
    ...(await benchWindow(join(folder, 'window'), models)),
  ]
  await models.close()
  rmSync(folder, { recursive: true, maxRetries: 5 })
  return ratios
}

async function benchSearch(folder: string, models: ModelService): Promise<Ratio> {
  const store = await openStoreWithModel(folder, models.origin)
  store.backups.stop()
  const path = join(folder, '..', 'first.txt')
  // This small upload is there to bring about the table `kb_1` in the program's own way, so that
  // the many rows can then go straight into it.
  writeFileSync(path, 'A first file, which makes the table.')
  const { ask, stop } = startKnowledgeBaseProgram(store)
  await ask('kb:create', { name: 'Books', embeddingModel: MODEL })
  await ask('kb:file:upload', 1, { name: 'first.txt', path, type: 'text/plain', size: 1 })
  // Until the file is done the table may be absent, and preparing the insert below would throw.
  await until(async () => (await ask('kb:file:list-paginated', 1, 0, 100))[0]?.status === 'done')

  const bare = new Connection(join(folder, 'parlane-databases', 'parlane_kb.db'))
  const insert = bare.prepare('INSERT INTO kb_1 (vector_id, embedding, metadata) VALUES (?, ?, ?)')
  // One transaction commits all rows together; without it every insert would be a commit of its
  // own. `transaction` returns a function, hence the call at the end.
  bare.transaction(() => {
    // Starting at 1 adds 19,999 rows to what `first.txt` left in the table.
    for (let chunkIndex = 1; chunkIndex < CHUNKS; chunkIndex++) {
      // The sine makes the same vectors on every run. The length of 256 has to agree with that of
      // the question's embedding, as a cosine distance needs two vectors of equal length.
      const vector = Float32Array.from({ length: 256 }, (_, index) => Math.sin(chunkIndex * 31 + index * index))
      const metadata = { text: 'word '.repeat(240), fileId: 1, filename: 'first.txt', chunkIndex }
      // The buffer is the raw memory of the floats, 256 times 4 or 1,024 bytes.
      insert.run([String(chunkIndex), Buffer.from(vector.buffer), JSON.stringify(metadata)])
    }
  })()
  // The score is one minus the distance, so 1 means the same direction. Sorting by a computed
  // score makes the database work out the distance of every row before it can keep 20.
  const statement = bare.prepare(
    'SELECT vector_id, metadata, 1 - vector_distance_cos(embedding, ?) AS score FROM kb_1 ORDER BY score DESC LIMIT 20',
  )
  const searchBare = async () => {
    const response = await fetch(`${models.origin}/v1/embeddings`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ model: 'text-embedding-3-small', input: [QUESTION] }),
    })
    const { data } = (await response.json()) as { data: { embedding: number[] }[] }
    statement.all([Buffer.from(Float32Array.from(data[0]?.embedding ?? []).buffer)])
  }
  const times: { ours: number; floor: number }[] = []
  for (let round = 0; round < SEARCHES; round++) {
    // The two are awaited in turn and never overlap. Each round gives a ratio of its own, so a
    // slow spell of the machine tends to weigh on both sides of it.
    times.push({ ours: await time(() => ask('kb:search', 1, QUESTION)), floor: await time(searchBare) })
  }
  bare.close()
  await stop()
  return {
    name: `search of ${CHUNKS} chunks, to the plain statement and request`,
    ratio: median(times.map(({ ours, floor }) => ours / floor)),
    limit: 1.3,
    detail: describe(times.map(({ ours, floor }) => [ours, floor])),
  }
}

async function benchWindow(folder: string, models: ModelService): Promise<Ratio[]> {
  // In a process of its own: making vectors would hold up the replies.
  const embeddings = spawn(process.execPath, ['--import', 'tsx', 'tests/services/model-service.ts'])
  // The first output of the child is taken as its origin. This service makes the embeddings, while
  // `models` in this process streams the chat replies.
  const [origin] = await once(embeddings.stdout, 'data')
  const store = await openStoreWithModel(folder, String(origin).trim())
  store.backups.stop()
  await store.settled()
  const path = join(folder, '..', 'book.txt')
  writeFileSync(path, LONG_TEXT)
  const program = await startProgram({ userData: folder, env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
  const { page } = program
  await page.getByTestId('message-input').waitFor()
  const ask = (...call: unknown[]): Promise<any> =>
    page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)
  await ask('kb:create', { name: 'Books', embeddingModel: MODEL })

  // Busy stands first and idle second in each pair; `toRatio` and `describe` rely on that order.
  const keys: [busy: number, idle: number][] = []
  const replies: [busy: number, idle: number][] = []
  // Six rounds run and five count: round 0 warms things up and is dropped below.
  for (let round = 0; round <= ROUNDS; round++) {
    const idle = [await measureKeyPress(page), await measureReply(page, models)] as const
    // The text is 53 characters repeated 390,000 times, so 20,670,000 bytes, as each character is
    // one byte.
    const { id } = await ask('kb:file:upload', 1, {
      name: 'book.txt',
      path,
      type: 'text/plain',
      size: LONG_TEXT.length,
    })
    const readStatus = async () =>
      (await ask('kb:file:list-paginated', 1, 0, 100)).find((file: any) => file.id === id).status
    // Measuring before the file has left the queue would count idle time as busy.
    while ((await readStatus()) === 'pending') await page.waitForTimeout(50)
    const busy = [await measureKeyPress(page), await measureReply(page, models)] as const
    // Checked after both measurements: had the file been finished by now, part of them would have
    // run in an idle program and the ratio would look too good.
    if ((await readStatus()) !== 'processing') throw new Error('The file is done before the measuring is over')
    await ask('kb:file:delete', id)
    if (!round) continue
    keys.push([busy[0], idle[0]])
    replies.push([busy[1], idle[1]])
  }
  await program.stop()
  embeddings.kill()
  return [
    ['a key press', keys],
    ['a streaming reply', replies],
  ].map(([what, times]) => toRatio(what as string, times as typeof keys))
}

/**
 * Divides the median of the busy times by that of the idle ones, unlike the search, which takes
 * the median of the ratios of its rounds.
 */
const toRatio = (what: string, times: [number, number][]): Ratio => ({
  name: `${what} while 20 MB are read, to one in an idle program`,
  ratio: median(times.map(([busy]) => busy)) / median(times.map(([, idle]) => idle)),
  limit: 1.2,
  detail: describe(times),
})

const describe = (times: [number, number][]) =>
  `${median(times.map(([ours]) => ours)).toFixed(1)} ms to ${median(times.map(([, floor]) => floor)).toFixed(1)} ms`

/**
 * Counts through all rounds, so each reply has marks of its own and the text of an earlier one
 * cannot end the wait.
 */
let replies = 0

/** From the first word to the last one, as the page shows them. */
async function measureReply(page: Page, models: ModelService): Promise<number> {
  const last = `end${++replies}`
  // The script has to be in place before Enter sends the request. It holds 302 pieces: the first
  // mark, 300 words and the last mark.
  models.script({ steps: [{ text: [`begin${replies} `, ...Array(300).fill('word '), last] }], pace: 5 })
  await page.getByTestId('message-input').fill('Tell me')
  await page.getByTestId('message-input').press('Enter')
  const seen = (text: string) =>
    page.waitForFunction(text => {
      const shown = [...document.querySelectorAll('[data-testid="message-content"]')].at(-1)?.textContent
      // A time above zero counts as true, so it both ends the wait and is the result. Being read
      // in the page, it leaves out the way back to this process.
      return shown?.includes(text) && performance.now()
    }, text)
  const begun = await seen(`begin${replies}`)
  // The left side is awaited first, so the value of the first mark is fetched after the reply has
  // ended and does not disturb it.
  return Number(await (await seen(last)).jsonValue()) - Number(await begun.jsonValue())
}
