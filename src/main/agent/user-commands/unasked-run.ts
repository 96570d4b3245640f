// A command that only reads runs without a question. Whether it does is not in its text alone: settings that lie in its
// folder may start programs, and a model may have written them in its sandbox.
import { existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { splitReadingLine } from '../../../shared/commands/command-approval'
import { tokenizeShellWords } from '../../../shared/commands/shell-words'
import { filesThatDecide, repositoryStartsPrograms, UNASKED_ENVIRONMENT } from '../../../shared/commands/unasked-run'
import { getLoginShellPath } from '../../commands/interpreters/login-path'
import { runProgram } from '../../commands/run-program'
import { isRoomChanging } from '../sandbox/confine'
import { type ReadingRun, readsSecrets } from './reads-secrets'

const LONGEST_ANSWER = 1024 * 1024

export async function mayRunUnasked(
  command: string,
  folder: string,
  chat: Pick<ReadingRun, 'userData' | 'sessionId'>,
): Promise<boolean> {
  const commands = splitReadingLine(command, process.platform === 'win32' ? 'powershell' : 'bash')
  if (!commands || usesChangingPlace(commands, folder)) return false
  const folders = withParents(folder)
  if (filesThatDecide(commands).some(name => folders.some(parent => existsSync(join(parent, name))))) return false
  const programs = [...new Set(commands.map(text => text.split(' ')[0] ?? ''))]
  if (!(await Promise.all(programs.map(isOfSystem))).every(Boolean)) return false
  if (await readsSecrets({ commands, folder, ...chat })) return false
  if (commands.some(text => text.startsWith('git ')) && !(await isHarmlessRepository(folder))) return false
  return !usesChangingPlace(commands, folder) // one may have begun meanwhile
}

/** A command in its room can put other settings, or a link to a key, where these were looked at. */
function usesChangingPlace(commands: readonly string[], folder: string): boolean {
  const words = commands.flatMap(text => tokenizeShellWords(text) ?? []).flatMap(word => word.split('='))
  const places = words.map(word => resolve(folder, word.replace(/^(~|\$HOME|\$\{HOME\})(?=\/|$)/, homedir())))
  return [folder, ...places].some(isRoomChanging)
}

/**
 * Version managers put small programs of their own into the home of the user, each with the name of a true one, which
 * start whatever a file of the folder names. On other systems all that people install belongs to them.
 */
async function isOfSystem(program: string): Promise<boolean> {
  if (process.platform !== 'linux') return true
  const path = (await getLoginShellPath()) ?? process.env.PATH ?? ''
  for (const place of path.split(':').filter(isAbsolute)) {
    const file = await stat(join(place, program)).catch(() => null) // there is none, or nobody may look
    if (file?.isFile()) return file.uid === 0
  }
  return true // a part of the shell
}

function withParents(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [folder] : [folder, ...withParents(parent)]
}

async function isHarmlessRepository(folder: string): Promise<boolean> {
  const listed = await askGit(folder, ['config', '--list', '--show-scope', '--name-only'])
  // Last come those of `UNASKED_ENVIRONMENT`. A busy computer may hand over less of what git has written.
  if (listed?.exitCode !== 0 || !/^command\t/m.test(listed.text)) return false
  // The names of those that the repository itself brings.
  const settings = listed.text.split('\n').flatMap(line => /^(?:local|worktree)\t(.*)$/.exec(line)?.[1] ?? [])
  if (repositoryStartsPrograms(settings)) return false
  // Where this file is missing git takes the stored one. Outside of a repository there is none, and git fails.
  const stored = await askGit(folder, ['cat-file', '--batch-check'], ':.gitmodules\nHEAD:.gitmodules\n')
  return stored !== null && (stored.exitCode !== 0 || /^(.* missing\n){2}$/.test(stored.text))
}

/** Null when the answer is not whole: a repository can hold settings without end. */
async function askGit(folder: string, args: readonly string[], input?: string) {
  const environment = { ...process.env, ...UNASKED_ENVIRONMENT }
  const command = ['git', ...args]
  const call = { command, folder, environment, input, timeout: 10_000, keep: LONGEST_ANSWER }
  const { ended, exitCode, stdout } = await runProgram(call)
  return ended === 'by itself' && stdout.bytes <= LONGEST_ANSWER ? { exitCode, text: `${stdout.beginning}` } : null
}
