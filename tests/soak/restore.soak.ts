// Ends restores at any moment: people stop them, and the program, its browser or its page dies. Whatever it is, the next
// start must show everything as it was before, or all of the backup.
import { randomBytes, randomInt } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { isEqual } from 'es-toolkit'
import type { Session } from '../../src/shared/session/session'
import { chooseFiles } from '../app/attach-files'
import { type Program, startProgram } from '../app/program'
import { endRestarted } from '../app/restarted-program'
import { readEverything } from '../app/stored-chats'
import { type BackupContent, makeBackup } from '../services/make-backups'
import { killBrowser } from './kill-browser'

type Everything = Awaited<ReturnType<typeof readEverything>>

/** Short chats and long ones, which the browser keeps in different ways. */
const LENGTHS = [...Array(20).fill(2000), ...Array(6).fill(200_000)]
const DISTURBANCES = ['cancel', 'kill the program', 'kill its browser', 'kill both', 'crash the page'] as const

export default async function soak(rounds: number): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const found = new Map<string, number>()
  let program = await start(userData)
  const longest = await measureRestore(program)
  await endRestarted(userData)
  program = await start(userData)
  for (let round = 1; round <= rounds; round++) {
    const disturbance = DISTURBANCES[randomInt(DISTURBANCES.length)] ?? 'cancel'
    const delay = randomInt(longest)
    const before = await readEverything(program.page)
    const content = createContent(round)
    await beginRestore(program, content)
    await setTimeout(delay)
    await disturb(program, disturbance)
    await program.stop()
    await endRestarted(userData)

    program = await start(userData)
    const after = await readEverything(program.page)
    const outcome = isEqual(after, before)
      ? 'as before'
      : isRestored(after, before, content)
        ? 'restored'
        : 'in between'
    const what = `round ${round}, ${disturbance} after ${delay} ms: ${outcome}`
    if (process.env.VERBOSE) console.log(what)
    if (outcome === 'in between') {
      writeFileSync(join(userData, 'before.json'), JSON.stringify(before))
      writeFileSync(join(userData, 'after.json'), JSON.stringify(after))
      throw new Error(`${what}, see ${userData}`)
    }
    found.set(`${disturbance}, ${outcome}`, (found.get(`${disturbance}, ${outcome}`) ?? 0) + 1)
  }
  await program.stop()
  console.log(Object.fromEntries(found))
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
}

async function start(userData: string): Promise<Program> {
  const program = await startProgram({ userData })
  await program.page.getByTestId('message-input').waitFor()
  await program.page.evaluate('globalThis.__name ??= named => named') // the loader of these tests wraps functions in it
  return program
}

/** Each backup changes all that the one before has brought, and adds something. */
function createContent(round: number): BackupContent & { chats: Session[]; files: Record<string, { text: string }> } {
  const write = (length: number) => `Round ${round} ${randomBytes(length / 2).toString('hex')}`
  const chats = [...LENGTHS, 2000].map((length, index): Session => {
    const id = index === LENGTHS.length ? `added-${round}` : `chat-${index}`
    return {
      id,
      name: `Chat of round ${round}`,
      settings: {},
      messages: [{ id: 'm', role: 'user', contentParts: [{ type: 'text', text: write(length) }] }],
    }
  })
  const pictures = Array.from({ length: 30 }, (_, index) => {
    return [`picture:${round}:${index}`, { text: `data:image/png;base64,${randomBytes(150_000).toString('base64')}` }]
  })
  return {
    settings: { fontSize: 10 + (round % 10) },
    copilots: [{ id: 'cook', name: `Cook of round ${round}`, prompt: '' }],
    chats,
    files: Object.fromEntries(pictures),
  }
}

async function beginRestore({ page, userData }: Program, content: BackupContent): Promise<void> {
  const backup = join(userData, 'backup.zip')
  writeFileSync(backup, await makeBackup(content))
  await page.evaluate(() => location.assign('#/about?settings=general'))
  await page.getByRole('button', { name: 'Import and Restore' }).waitFor()
  await chooseFiles(page, 'input[accept*=zip]', [backup])
}

async function measureRestore(program: Program): Promise<number> {
  await beginRestore(program, createContent(0))
  const began = Date.now()
  await program.ended
  return Date.now() - began
}

async function disturb({ page, userData, kill }: Program, disturbance: (typeof DISTURBANCES)[number]): Promise<void> {
  if (disturbance === 'cancel') {
    const cancel = page.getByRole('dialog', { name: 'Restoring data' }).getByRole('button', { name: 'Cancel' })
    await cancel.click({ timeout: 2000 }).catch(() => {}) // it may be over
    await page
      .getByText('Import canceled')
      .waitFor({ timeout: 2000 })
      .catch(() => {})
  }
  if (disturbance === 'crash the page') {
    const devtools = await page
      .context()
      .newCDPSession(page)
      .catch(() => null)
    devtools?.send('Page.crash').catch(() => {}) // nobody is left to answer
    await setTimeout(1000)
  }
  if (disturbance === 'kill its browser' || disturbance === 'kill both') {
    try {
      killBrowser(userData)
    } catch {
      // It has ended by itself.
    }
  }
  if (disturbance === 'kill the program' || disturbance === 'kill both') await kill()
}

function isRestored(
  { values, list, blobs, settings }: Everything,
  before: Everything,
  content: ReturnType<typeof createContent>,
): boolean {
  const texts = Object.fromEntries(Object.entries(content.files).map(([key, { text }]) => [key, text]))
  const chats = Object.fromEntries(content.chats.map(chat => [`session:${chat.id}`, chat]))
  return (
    isEqual(blobs, { ...before.blobs, ...texts }) &&
    isEqual(values, { ...before.values, ...chats, myCopilots: content.copilots }) &&
    content.chats.every(({ id, name }) => list[id] && JSON.stringify(list[id]).includes(name)) &&
    settings.fontSize === (content.settings as { fontSize: number }).fontSize
  )
}
