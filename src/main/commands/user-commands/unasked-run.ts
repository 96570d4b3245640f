// A command that only reads runs without a question. Whether it does is not in its text alone: settings that lie in its
// folder may start programs, and a model may have written them in its sandbox.
import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { isCommandAutoApprovable } from '../../../shared/commands/command-approval'
import { splitCompoundCommand } from '../../../shared/commands/shell-words'
import { filesThatDecide, repositoryStartsPrograms, UNASKED_ENVIRONMENT } from '../../../shared/commands/unasked-run'

export async function mayRunUnasked(command: string, folder: string): Promise<boolean> {
  if (!isCommandAutoApprovable(command, process.platform === 'win32' ? 'powershell' : 'bash')) return false
  const folders = withParents(folder)
  if (filesThatDecide(command).some(name => folders.some(parent => existsSync(join(parent, name))))) return false
  const usesGit = splitCompoundCommand(command).some(segment => segment.startsWith('git '))
  return !usesGit || !repositoryStartsPrograms(await listRepositorySettings(folder))
}

function withParents(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [folder] : [folder, ...withParents(parent)]
}

/** The names of those that the repository itself brings. */
async function listRepositorySettings(cwd: string): Promise<string[]> {
  const args = ['config', '--list', '--show-scope', '--name-only']
  const env = { ...process.env, ...UNASKED_ENVIRONMENT }
  const { stdout } = await promisify(execFile)('git', args, { cwd, env }).catch(() => ({ stdout: '' }))
  return stdout.split('\n').flatMap(line => /^(?:local|worktree)\t(.*)$/.exec(line)?.[1] ?? [])
}
