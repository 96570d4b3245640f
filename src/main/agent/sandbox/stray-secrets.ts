// Keys that people keep among their own files: databases of passwords, wallets, and profiles of browsers that were put
// there. They are known by their content, as their folders may have any name.
import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { lookAgain } from './look-again'

/** A folder that holds one of them is a profile of a browser, or of a program that is built like one. */
const MARKS_OF_PROFILES = ['Local State', 'Cookies', 'cookies.sqlite', 'logins.json', 'key4.db']
const KEY_FILES = /\.(kdbx?|p12|pfx|ppk|keystore|jks)$|^(wallet\.dat|id_(rsa|dsa|ecdsa|ed25519)(_sk)?)$/i

/** Levels below the home folder, the upper ones first: a look must not hold up the first command. */
const DEEPEST = 3
const MOST_FOLDERS = 1000
const LOOK_AGAIN_MS = 30_000

/** Below the home folder. */
export const findStraySecrets = lookAgain(walk, LOOK_AGAIN_MS)

async function walk(home: string): Promise<string[]> {
  const found: string[] = []
  let folders = [home]
  let seen = 0
  for (let level = 0; level < DEEPEST && folders.length; level++) {
    const lists = await Promise.all(folders.slice(0, MOST_FOLDERS - seen).map(listVisible))
    seen += lists.length
    folders = []
    for (const [folder, entries] of lists) {
      if (folder !== home && entries.some(isMark)) found.push(folder)
      else
        for (const entry of entries) {
          if (entry.isDirectory()) folders.push(join(folder, entry.name))
          else if (KEY_FILES.test(entry.name)) found.push(join(folder, entry.name))
        }
    }
  }
  return found
}

const isMark = (entry: Dirent) => entry.isFile() && MARKS_OF_PROFILES.includes(entry.name)

/** One that can't be read is closed to commands, too. */
async function listVisible(folder: string): Promise<readonly [string, Dirent[]]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  return [folder, entries.filter(({ name }) => !name.startsWith('.') && name !== 'node_modules')]
}
