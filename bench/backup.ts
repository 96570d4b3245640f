// What a backup of many pictures costs: against reading, decoding and hashing them alone, and for people who go on
// writing meanwhile.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { median } from 'es-toolkit'
import type { Locator, Page } from 'playwright'
import { blobFileName } from '../src/main/store/blob-names'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const PICTURES = 100
const PICTURE_BYTES = 5_000_000
const CHATS = 100
const ROUNDS = 5
const KEYS = 60

export default async function bench(): Promise<Ratio[]> {
  const home = mkdtempSync(join(tmpdir(), 'parlane-backup-'))
  const target = join(home, 'backup.zip')
  const userData = join(home, 'data')
  const keys = Array.from({ length: PICTURES }, (_, index) => `picture:${index}`)
  const files = writePictures(join(userData, 'parlane-blobs'), keys)
  // The system's dialog for saving a file. Whoever wants to write meanwhile has left the settings when it closes.
  writeFileSync(join(home, 'zenity'), `#!/bin/sh\nsleep $(cat ${home}/wait)\necho "${target}"\n`, { mode: 0o755 })
  const program = await startProgram({ userData, env: { PATH: `${home}:${process.env.PATH}` } })
  const { page } = program
  const openSettings = async (secondsForDialog: number) => {
    rmSync(target, { force: true })
    writeFileSync(join(home, 'wait'), String(secondsForDialog))
    await page.evaluate(() => location.assign('#/?settings=general'))
    await page.getByRole('button', { name: 'Export Selected Data' }).waitFor()
  }
  const startExport = () => page.getByRole('button', { name: 'Export Selected Data' }).click()
  try {
    const contentParts = keys.map(storageKey => ({ type: 'image' as const, storageKey }))
    await storeChats(page, [{ name: 'Pictures', messages: [{ id: 'm', role: 'user', contentParts }] }])
    const times: number[] = []
    for (let round = 0; round <= ROUNDS; round++) {
      const floor = await measure(() => readDecodeAndHash(files))
      await openSettings(0)
      const ours = await measure(async () => {
        await startExport()
        while (!existsSync(target)) await wait(5)
      })
      await page.getByText('Backup exported successfully').waitFor()
      if (round) times.push(ours / floor) // The first round also loads what is needed.
    }

    await storeLongChats(page)
    const input = page.getByTestId('message-input')
    await measureKeys(input)
    const idle = await measureKeys(input)
    await openSettings(1)
    await startExport()
    await page.keyboard.press('Escape')
    while (!existsSync(join(home, '.backup.zip.writing'))) await wait(5)
    const busy = await measureKeys(input)
    if (existsSync(target)) throw new Error('The backup was done before the last key')
    return [
      { name: 'an archive of pictures, to reading, decoding and hashing them', ratio: median(times), limit: 1.5 },
      {
        name: 'a key press while chats are exported, to one on an idle page',
        ratio: busy / idle,
        limit: 1.5,
        detail: `${busy.toFixed(1)} ms to ${idle.toFixed(1)} ms until it shows`,
      },
    ]
  } finally {
    await program.stop()
    rmSync(home, { recursive: true })
  }
}

/** From the press until the letter shows, in milliseconds. */
async function measureKeys(input: Locator): Promise<number> {
  await input.fill('A text that has begun')
  const times = await input.evaluateHandle(field => {
    const times: number[] = []
    field.addEventListener('keydown', ({ timeStamp }) => {
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)))
    })
    return times
  })
  for (let key = 0; key < KEYS; key++) {
    await input.press('a')
    await wait(10)
  }
  return median(await times.jsonValue())
}

async function measure(run: () => Promise<void>): Promise<number> {
  const begun = performance.now()
  await run()
  return performance.now() - begun
}

/** Each of 2 MB. All but the first are missing in the list, and belong into a backup all the same. */
async function storeLongChats(page: Page): Promise<void> {
  const text = 'And so on, and so on. '.repeat(100)
  const messages = Array.from({ length: 1000 }, (_, index) => {
    return { id: String(index), role: 'assistant' as const, contentParts: [{ type: 'text' as const, text }] }
  })
  await storeChats(page, [{ id: 'long', name: 'Long', messages }])
  await page.evaluate(async count => {
    const opening = indexedDB.open('parlanestore')
    await new Promise(opened => opening.addEventListener('success', opened))
    const transaction = opening.result.transaction('values', 'readwrite')
    const values = transaction.objectStore('values')
    const reading = values.get('session:long')
    reading.onsuccess = () => {
      for (let copy = 1; copy < count; copy++) values.put(reading.result, `session:long-${copy}`)
    }
    await new Promise(done => transaction.addEventListener('complete', done))
    opening.result.close()
  }, CHATS)
}

function writePictures(folder: string, keys: readonly string[]): string[] {
  mkdirSync(folder, { recursive: true })
  return keys.map((key, index) => {
    const path = join(folder, blobFileName(key))
    const bytes = Buffer.alloc(PICTURE_BYTES, createHash('sha512').update(String(index)).digest())
    writeFileSync(path, `data:image/png;base64,${bytes.toString('base64')}`)
    return path
  })
}

async function readDecodeAndHash(files: readonly string[]): Promise<void> {
  for (const path of files) {
    const text = await readFile(path, 'latin1')
    createHash('sha256')
      .update(Buffer.from(text.slice(text.indexOf(',') + 1), 'base64'))
      .digest()
  }
}
