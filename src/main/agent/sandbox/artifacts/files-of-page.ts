// A page that is handed over takes along the files that it, its scripts and its styles name: nobody hands them over.
import { mkdirSync } from 'node:fs'
import { readFile, stat } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { copyFromRoom } from '../read-from-room'

export const isPage = (path: string) => /\.html?$/i.test(path)

/** Larger ones are shown as they are. */
export const LARGEST_PAGE = 16 * 1024 * 1024

/** A script may hold any number of texts that only look like names. */
const MOST_NAMES = 5000
const TELLS_NAMES = /\.(?:html?|css|m?js|json|svg)$/i
/** Whatever begins after a quote, a bracket or the sign of an attribute, and ends like the name of a file. */
const NAME = /["'(=]\s{0,9}([^"'()<>=\s]{1,300}\.\w{1,5})(?=[?#"')>\s])/g

/** Only what lies in the folder of the page or below it has a place beside the copy. */
export async function keepFilesOfPage(page: string, copy: string, mayKeep: (place: string) => boolean): Promise<void> {
  const names = new Set([basename(page)])
  for (const name of names) {
    if (name !== basename(page) && !(await keep(join(dirname(page), name), join(dirname(copy), name), mayKeep)))
      continue
    for (const [, written = ''] of (await readText(join(dirname(copy), name))).matchAll(NAME)) {
      if (names.size >= MOST_NAMES) break
      const named = decode(written).replaceAll('/', sep)
      // A style sheet names files as seen from its own folder, a script also as its page would.
      for (const path of [join(dirname(name), named), join(named)])
        if (!path.startsWith('..')) names.add(path.replace(/^[/\\]+/, ''))
    }
  }
}

async function keep(path: string, target: string, mayKeep: (place: string) => boolean): Promise<boolean> {
  const found = await stat(path).catch(() => undefined)
  if (!found?.isFile()) return false
  mkdirSync(dirname(target), { recursive: true })
  return copyFromRoom(path, mayKeep, target).then(
    () => true,
    () => false, // A link to somewhere else: the page can do without it.
  )
}

async function readText(path: string): Promise<string> {
  return TELLS_NAMES.test(path) && (await stat(path)).size <= LARGEST_PAGE ? readFile(path, 'utf8') : ''
}

function decode(name: string): string {
  try {
    return decodeURIComponent(name)
  } catch {
    return name // a sign of percent that is meant as such
  }
}
