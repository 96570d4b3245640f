// The key that encrypts secrets lives in the system's key store, else in a file that only its owner can read.
import { randomBytes } from 'node:crypto'
import { readdir, readFile, rename } from 'node:fs/promises'
import { join } from 'node:path'
import { getLogger } from '../logging/logger'
import { FileWriter } from './file-writer'
import { keyId } from './secret-box'

const KEY_LENGTH = 32
/** A locked key store asks for its password meanwhile. */
const KEY_STORE_TIME_LIMIT = 20_000

const KEY_FILE = 'secret.key'
const DAMAGED_PREFIX = 'secret-damaged-'

const log = getLogger('secret-key')

/** The damaged key file that this start has put aside: a sound one in its place counts at the next start. */
export let damagedKeyFile: string | null = null

/** The keys of this folder's secrets: the first one encrypts, the others only open what they once encrypted. */
export async function loadSecretKeys(folder: string, useKeyStore: boolean): Promise<Uint8Array[]> {
  const [stored, filed, mended] = await Promise.all([
    useKeyStore ? keyFromStore() : null,
    keyFromFile(folder),
    mendedKeys(folder),
  ])
  const keys = [stored, filed].filter(key => key !== null)
  if (!keys.length) keys.push(await createKeyFile(folder))
  return [...keys, ...mended]
}

async function keyFromStore(): Promise<Uint8Array | null> {
  try {
    const { AsyncEntry } = await import('@napi-rs/keyring')
    // Any other Linux store forgets everything when the machine restarts.
    const entry = new AsyncEntry('Parlane', 'settings', { linux: { store: 'secret-service' } })
    const password = await withinLimit(entry.getPassword())
    if (password) {
      const known = decodeKey(password)
      if (!known) throw new Error('the one that it has is damaged')
      return known
    }
    const created = randomBytes(KEY_LENGTH)
    await withinLimit(entry.setPassword(created.toString('base64')))
    // Another copy may have been first.
    return decodeKey(await withinLimit(entry.getPassword()))
  } catch (error) {
    log.info(`no key from the system's key store: ${error instanceof Error ? error.message : error}`)
    return null
  }
}

async function keyFromFile(folder: string): Promise<Uint8Array | null> {
  damagedKeyFile = null
  const file = join(folder, KEY_FILE)
  let text: string
  try {
    text = await readFile(file, 'utf8')
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return null
    throw error // a new key would hide every secret
  }
  const key = decodeKeyFile(text)
  if (key) return key
  const aside = join(folder, `${DAMAGED_PREFIX}${new Date().toISOString().replaceAll(':', '_')}.key`)
  await rename(file, aside)
  damagedKeyFile = aside
  log.error('The key of the stored secrets is damaged. A sound one counts at the next start, in the place of', aside)
  return null
}

/** The keys of files that were damaged once and are sound again. */
async function mendedKeys(folder: string): Promise<Uint8Array[]> {
  const names = await readdir(folder).catch(() => []) // a fresh installation has no folder yet
  const aside = names.filter(name => name.startsWith(DAMAGED_PREFIX))
  const texts = await Promise.all(aside.map(name => readFile(join(folder, name), 'utf8').catch(() => null))) // still bad
  return texts.map(decodeKeyFile).filter(key => key !== null)
}

async function createKeyFile(folder: string): Promise<Uint8Array> {
  const key = randomBytes(KEY_LENGTH)
  await new FileWriter().write(join(folder, KEY_FILE), () => `${key.toString('base64')} ${keyId(key)}`)
  return key
}

/** Beside the key stands its id, which tells whether the key is still the same. Earlier versions wrote none. */
function decodeKeyFile(text: string | null): Uint8Array | null {
  const [encoded = '', id] = text?.split(' ') ?? []
  const key = decodeKey(encoded)
  return key && (id === undefined || id.trim() === keyId(key)) ? key : null
}

function decodeKey(text: string | null): Uint8Array | null {
  const key = Buffer.from(text ?? '', 'base64')
  return key.length === KEY_LENGTH ? key : null
}

async function withinLimit<T>(work: Promise<T>): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('it did not answer in time')), KEY_STORE_TIME_LIMIT)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}
