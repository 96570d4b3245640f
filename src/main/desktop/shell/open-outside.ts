import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { HOST } from './page-server'

/**
 * Opens a web or mail address with the system's default program. Whatever else a page names stays closed, and so do
 * addresses of the page itself, such as relative links in a reply: nobody but our window is answered there.
 */
export async function openOutside(url: string): Promise<void> {
  const address = new URL(url)
  const { protocol, hostname } = address
  if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error(`Not a web or mail address: ${url}`)
  if (hostname === HOST) throw new Error(`An address of the program itself: ${url}`)
  if (protocol === 'mailto:') keepTexts(address)
  await open(address.href)
}

/** Some mail programs attach whatever file a link names, such as a key, to a letter that people then send. */
function keepTexts(letter: URL): void {
  const parts = letter.search.slice(1).split('&')
  letter.search = parts.filter(part => /^(to|cc|bcc|subject|body)=/i.test(part)).join('&')
}

/** How long a system takes to say that it has no program for a folder. */
const REFUSAL_MS = 1000

/** Shows a folder in the system's file manager. */
export async function openFolder(path: string): Promise<void> {
  const exitCode = await openAndWait(path)
  if (exitCode) throw new Error(`No program of this system opens folders (exit code ${exitCode})`)
}

/** Where no program shows such files, people get to its folder. */
export async function openFile(path: string): Promise<void> {
  if (await openAndWait(path)) await showInFolder(path)
}

/**
 * Shows where a file lies. On macOS and Windows only the file manager itself may be asked: to open a folder there can mean
 * to run it, as programs are folders too.
 */
export async function showInFolder(path: string): Promise<void> {
  if (process.platform === 'darwin') await promisify(execFile)('open', ['-R', path])
  else if (process.platform === 'win32') {
    // It ends with code 1 also when all is well.
    execFile('explorer.exe', [`/select,"${path}"`], { windowsVerbatimArguments: true }, () => {})
  } else await openFolder((await stat(path)).isDirectory() ? path : dirname(path))
}

/** Gives the exit code of an opener that refuses at once, else 0. */
async function openAndWait(path: string): Promise<number> {
  const opener = await open(path)
  if (!opener) return 0
  const [exitCode] =
    opener.exitCode === null ? await Promise.race([once(opener, 'exit'), wait(REFUSAL_MS, [0])]) : [opener.exitCode]
  return exitCode ?? 0
}

/** Gives the program that opens it, which tells later whether it could. Tests have one of their own. */
async function open(target: string) {
  if (process.env.PARLANE_OPENER) {
    await promisify(execFile)(process.env.PARLANE_OPENER, [target])
    return null
  }
  const { default: open } = await import('open')
  return open(target)
}
