// Damages the browser's database of chats at random, while the program is closed, after a crash, and while it runs.
// Whatever happens, the next start must list all chats. One that was written since the last copy may be unreadable.
import { randomBytes, randomInt } from 'node:crypto'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { TestId } from '../../src/renderer/ui/test-ids'
import { createMessage } from '../../src/shared/session/message'
import { freePort, type Launched, launch, PAGE_READY, startProgram } from '../app/program'
import { storeChats } from '../app/stored-chats'
import { killBrowser } from './kill-browser'

/** Short ones fill tables, and those of more than 64 KB have files of their own. */
const LENGTHS = [...Array(120).fill(40_000), ...Array(12).fill(200_000)]
const DATABASE = 'web-view/Default/IndexedDB'
const DAMAGED = /Your chats were damaged on disk/

interface Outcome {
  listed: number
  readable: number
  isTold: boolean
}
interface Run {
  program: Launched
  port: number
}

export default async function soak(rounds: number): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  /** Rounds after which all was there, after which it was there from a copy, and after which a chat could not be read. */
  const found = { whole: 0, told: 0, unreadable: 0 }
  let run = await startWithChats(userData)
  for (let round = 1; round <= rounds; round++) {
    const state = (['closed', 'crashed', 'open'] as const)[round % 3] ?? 'closed'
    let damage = ''
    let isTold = false
    if (state !== 'closed') await readAndWrite(run)
    if (state === 'open') {
      damage = damageFiles(userData)
      await readAndWrite(run).catch(() => {}) // the window goes when its chats are lost
      isTold = (await look(run)).isTold
    }
    if (state === 'crashed') killBrowser(userData)
    await run.program.end(state === 'crashed' ? 'SIGKILL' : 'SIGTERM')
    if (state !== 'open') damage = damageFiles(userData)

    run = await start(userData)
    const outcome = await look(run)
    isTold ||= outcome.isTold
    const isWhole = outcome.listed === LENGTHS.length && outcome.readable === LENGTHS.length
    const what = `round ${round}, ${state}, ${damage}: ${JSON.stringify({ ...outcome, isTold })}`
    if (process.env.VERBOSE) console.log(what)
    if (outcome.listed < LENGTHS.length) throw new Error(`Chats are gone in ${userData}, ${what}`)
    if (!isWhole) found.unreadable++
    else if (isTold) found.told++
    else found.whole++
    if (!isWhole) {
      await run.program.end('SIGTERM')
      rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
      run = await startWithChats(userData)
    }
  }
  await run.program.end('SIGTERM')
  console.log(found)
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
}

/** Ends it once, so that there is a copy. */
async function startWithChats(userData: string): Promise<Run> {
  const program = await startProgram({ userData })
  const chats = LENGTHS.map((length, index) => {
    const text = randomBytes(length / 2).toString('hex')
    return { name: `Chat ${index}`, messages: [createMessage('user', text)] }
  })
  await storeChats(program.page, chats)
  await program.page.getByTestId(TestId.sidebar.sessionItem).first().waitFor()
  await program.stop()
  return start(userData)
}

/** One to three files of the database are cut off, overwritten in places, emptied of sense or deleted. */
function damageFiles(userData: string): string {
  const folder = join(userData, DATABASE)
  const names = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  const all = names.filter(name => !/LOCK|LOG/.test(name) && statSync(join(folder, name)).isFile())
  // Most files hold one long chat each. Damage to the few others costs all chats.
  const files = randomInt(2) ? all : all.filter(name => !name.includes('.blob'))
  const damages: string[] = []
  for (let count = randomInt(1, 4); count > 0; count--) {
    const name = files.splice(randomInt(files.length), 1)[0]
    if (!name) break
    const file = join(folder, name)
    const { size } = statSync(file)
    const kind = ['cut', 'flipped', 'zeros', 'deleted'][randomInt(4)]
    if (kind === 'cut') truncateSync(file, randomInt(size + 1))
    else if (kind === 'deleted') rmSync(file)
    else {
      const bytes = readFileSync(file)
      const at = randomInt(size + 1)
      if (kind === 'zeros') bytes.fill(0, at, Math.min(at + 4096, size))
      else for (let byte = at; byte < Math.min(at + 20, size); byte++) bytes[byte] = randomInt(256)
      writeFileSync(file, bytes)
    }
    damages.push(`${basename(name)} ${kind}`)
  }
  return damages.join(', ')
}

async function start(userData: string): Promise<Run> {
  const port = await freePort()
  const program = launch({
    userData,
    args: [`--remote-debugging-port=${port}`],
    env: { PARLANE_QA: '1', PARLANE_QA_TASK_ID: 'test', PARLANE_QA_TASK_ROOT: join(userData, 'parlane-qa', 'test') },
  })
  await program.output(PAGE_READY)
  return { program, port }
}

/** What people have of their chats once the window has come to rest; it opens anew when the browser has lost them. */
async function look(run: Run): Promise<Outcome> {
  const windows = () => run.program.log().match(new RegExp(PAGE_READY, 'g'))?.length
  for (let tries = 0; tries < 30; tries++) {
    const before = windows()
    await setTimeout(1500)
    try {
      const outcome = await withPage(run, async page => {
        const isTold = DAMAGED.test(await page.locator('body').innerText())
        return { ...(await page.evaluate(readChats)), isTold }
      })
      if (windows() === before) return outcome
    } catch {
      // The window is just being opened anew.
    }
  }
  throw new Error(`The window does not come to rest:\n${run.program.log()}`)
}

const readAndWrite = (run: Run) =>
  withPage(run, async page => {
    await page.evaluate(readChats)
    await page.evaluate(writeChats)
  })

async function withPage<Found>({ port }: Run, use: (page: Page) => Promise<Found>): Promise<Found> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  try {
    const page = browser.contexts()[0]?.pages()[0]
    if (!page) throw new Error('There is no window')
    await page.evaluate('globalThis.__name ??= named => named') // the loader of these tests wraps functions in it
    return await use(page)
  } finally {
    await browser.close()
  }
}

/** Runs in the page. */
async function readChats() {
  const open = async (name: string) => {
    const all = await indexedDB.databases()
    if (!all.some(database => database.name === name)) throw new Error(`There is no ${name}`)
    return new Promise<IDBDatabase>((opened, fail) => {
      const opening = indexedDB.open(name)
      opening.onsuccess = () => opened(opening.result)
      opening.onerror = () => fail(opening.error)
    })
  }
  const ask = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>((answered, fail) => {
      request.onsuccess = () => answered(request.result)
      request.onerror = () => fail(request.error)
    })
  const list = await open('parlane-session-meta')
  const records: { id: string }[] = await ask(list.transaction('records').objectStore('records').getAll())
  list.close()
  const chats = await open('parlanestore')
  let readable = 0
  for (const { id } of records) {
    const text = await ask(chats.transaction('values').objectStore('values').get(`session:${id}`)).catch(() => '')
    if (typeof text === 'string' && text.endsWith('}')) readable++
  }
  chats.close()
  return { listed: records.length, readable }
}

/** Runs in the page. */
async function writeChats() {
  const opening = indexedDB.open('parlanestore')
  await new Promise(done => (opening.onsuccess = done))
  const transaction = opening.result.transaction('values', 'readwrite', { durability: 'strict' })
  const store = transaction.objectStore('values')
  for (let index = 0; index < 132; index += 5) {
    const reading = store.get(`session:chat-${index}`)
    reading.onsuccess = () => store.put(reading.result, `session:chat-${index}`)
  }
  await new Promise(done => (transaction.oncomplete = transaction.onabort = done))
  opening.result.close()
}
