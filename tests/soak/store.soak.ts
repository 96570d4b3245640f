// Kills the process that writes settings and blobs at random moments. After each kill every confirmed write must be
// there, whole, and no secret in clear text.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { isDeepStrictEqual } from 'node:util'
import { SecretBox } from '../../src/main/store/secret-box'
import { Store } from '../../src/main/store/store'
import { BLOB_KEYS, blobText, isRemoval, SECRET, settingsOf, soakKey } from './store-writes'

/** The last version of a value that was confirmed, and those that were begun since. */
interface Versions {
  confirmed: number | null
  begun: number[]
}

export default async function soak(rounds: number): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const written = new Map<string, Versions>()
  let confirmed = 0
  let next = 1
  for (let round = 1; round <= rounds; round++) {
    const lines = await writeAndKill(folder, next)
    for (const { event, version, key } of lines) {
      const versions = written.get(key) ?? { confirmed: null, begun: [] }
      next = Math.max(next, version + 1)
      if (event === 'begins') versions.begun.push(version)
      else {
        versions.begun = versions.begun.filter(number => number > version)
        versions.confirmed = version
        confirmed++
      }
      written.set(key, versions)
    }
    try {
      await check(folder, written)
    } catch (error) {
      throw new Error(`After kill ${round}, in ${folder}: ${error instanceof Error ? error.message : error}`)
    }
  }
  if (confirmed < rounds) throw new Error(`Only ${confirmed} writes were confirmed in ${rounds} rounds`)
  console.log(`${confirmed} confirmed writes survived ${rounds} kills`)
  rmSync(folder, { recursive: true })
}

/** Lets the writer run for up to a quarter of a second after its first word. */
async function writeAndKill(folder: string, next: number) {
  const writer = new URL('store-writer.ts', import.meta.url).pathname
  const child = spawn(process.execPath, ['--import', 'tsx', writer, folder, String(next)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const lines: { event: string; version: number; key: string }[] = []
  createInterface(child.stdout).on('line', line => {
    const [, event = '', version, key = ''] = /^(begins|confirmed) (\d+) (.*)$/.exec(line) ?? []
    if (!event) return
    if (!lines.length) setTimeout(() => child.kill('SIGKILL'), Math.random() * 250)
    lines.push({ event, version: Number(version), key })
  })
  const [, signal] = await once(child, 'close')
  if (signal !== 'SIGKILL') throw new Error('The writer ended by itself')
  return lines
}

async function check(folder: string, written: ReadonlyMap<string, Versions>): Promise<void> {
  const clear = readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isFile() && readFileSync(join(folder, entry.name), 'utf8').includes('in-clear'))
    .map(entry => entry.name)
  if (clear.length) throw new Error(`A secret stands in clear text in ${clear}`)

  const store = new Store(folder, new SecretBox([soakKey]))
  const expected = (key: string, value: unknown, contentOf: (version: number) => unknown) => {
    const { confirmed, begun } = written.get(key) ?? { confirmed: null, begun: [] }
    const allowed = [confirmed, ...begun].map(version => (version === null ? null : contentOf(version)))
    if (allowed.some(one => isDeepStrictEqual(one, value))) return
    throw new Error(`${key} holds ${JSON.stringify(value)?.slice(0, 80)}, not version ${[confirmed, ...begun]}`)
  }
  expected('settings', store.get('settings') ?? null, settingsOf)
  expected(SECRET, store.get(SECRET) ?? null, version => version)
  for (const key of BLOB_KEYS) {
    expected(key, await store.blobs.getStoreBlob(key), version => (isRemoval(version) ? null : blobText(version)))
  }
  const unknown = (await store.blobs.listStoreBlobKeys()).filter(key => !BLOB_KEYS.includes(key))
  if (unknown.length) throw new Error(`There are unknown blobs: ${unknown}`)
}
