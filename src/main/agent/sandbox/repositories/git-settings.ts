// Git in a chat's room knows who the user is and how they like their files, but not the rest of their settings: keys stand
// in the addresses, headers and commands there.
import { createHash } from 'node:crypto'
import { mkdir, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { runProgram } from '../../../commands/run-program'
import { lookAgain } from '../look-again'

/** In small letters. Their values are names, numbers and paths, and start no program. */
export const PLAIN_SETTINGS: ReadonlySet<string> = new Set([
  ...['user.name', 'user.email', 'user.useconfigonly', 'init.defaultbranch', 'safe.directory'],
  ...['author.name', 'author.email', 'committer.name', 'committer.email'],
  ...['core.autocrlf', 'core.eol', 'core.safecrlf', 'core.quotepath', 'core.excludesfile', 'core.attributesfile'],
  ...['pull.rebase', 'pull.ff', 'push.default', 'push.autosetupremote', 'fetch.prune', 'merge.ff'],
  ...['merge.conflictstyle', 'diff.algorithm', 'diff.renames', 'rebase.autostash', 'rebase.autosquash'],
])

const LONGEST_LIST = 2 ** 22
/** Stands last in the list: a busy computer may hand over less of what git has written. */
const END = 'parlane.end=1'
const ASK_AGAIN_MS = 10_000

/** Holds the files below, which every room may read. */
export const getGitSettingsFolder = (userData: string) => join(userData, 'git-settings')

/** For "GIT_CONFIG_GLOBAL". People may be somebody else in each folder. Undefined where there is no git. */
export const getGitSettings = lookAgain(writeSettings, ASK_AGAIN_MS)

async function writeSettings(folder: string, userData: string): Promise<string | undefined> {
  const command = ['git', '-c', END, 'config', '--list', '--show-scope', '-z']
  const listed = await runProgram({ command, folder, timeout: 5000, keep: LONGEST_LIST }).catch(() => undefined)
  const settings = listed?.stdout.beginning.toString() ?? ''
  if (listed?.exitCode !== 0 || !settings.includes(END.replace('=', '\n'))) return undefined
  const text = cleanSettings(settings)
  const place = getGitSettingsFolder(userData)
  const file = join(place, createHash('sha256').update(text).digest('hex').slice(0, 16))
  await mkdir(place, { recursive: true })
  const unfinished = `${file}.${process.hrtime.bigint()}`
  await writeFile(unfinished, text)
  await rename(unfinished, file) // another command may be reading it
  return file
}

/** Takes each scope, name and value as git lists them. */
function cleanSettings(listed: string): string {
  const words = listed.split('\0')
  let text = ''
  for (let index = 0; index + 1 < words.length; index += 2) {
    const [name = '', ...lines] = words[index + 1]?.split('\n') ?? []
    if (words[index] !== 'global' || !PLAIN_SETTINGS.has(name)) continue
    const [section, key] = name.split('.')
    const value = lines.join('\n').replace(/["\\]/g, String.raw`\$&`).replaceAll('\n', String.raw`\n`)
    text += `[${section}] ${key}${lines.length ? ` = "${value}"` : ''}\n`
  }
  return text
}
