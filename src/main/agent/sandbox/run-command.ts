// The shell commands of a model: each runs where its chat may write, and its failure can be tried again outside.
import { statSync } from 'node:fs'
import { resolve } from 'node:path'
import type { RunCommandRequest, RunCommandResult } from '../../../shared/sandbox/requests'
import { recordFailedSandboxCommand } from '../../commands/failed-commands'
import { createCommandOutputCapturePath } from '../../commands/output/capture'
import { RoomNotReadyError } from './confine'
import { runCode } from './execute-code'
import type { Sandbox } from './sandbox'
import { normalizeWindowsShellPath } from './write-grants'
import { validateSessionWritePath } from './write-paths'

/** "Busy" is what git says of the settings of a repository, which no command may change. */
const SANDBOX_DENIAL =
  /operation not permitted|permission denied|read-only file system|device or resource busy|\b(EACCES|EPERM|EROFS|EBUSY)\b/i

/**
 * Picks the folder, runs the command there and sorts the outcome. Wrong requests throw; a bad
 * folder, a room that isn't ready and a failing command are answered with an exit code and
 * `stderr`.
 */
export async function runSandboxCommand(sandbox: Sandbox, request: RunCommandRequest): Promise<RunCommandResult> {
  const { command, shell, workdir = '.', timeout, toolCallId, sessionId } = request
  const session = sandbox.requireSession(sessionId)
  if (!sessionId) throw new Error('Session ID is required for run_command')
  if (process.platform === 'win32') {
    throw new Error('Windows has no confined command runner; use the host approval path')
  }
  if (shell !== 'bash') throw new Error('Sandboxed run_command uses Bash on macOS and Linux')

  return session.run(toolCallId, async signal => {
    // With a chosen folder, `.` means the first of these and not the chat's own working folder,
    // where the file tools start.
    const base = session.room.userWriteGrants[0]?.root ?? session.workingDirectory
    const cwd = resolve(base, normalizeWindowsShellPath(workdir))
    const allowed = await validateSessionWritePath(session.room, cwd)
    // A folder that is missing gives undefined here instead of throwing. These answers carry no
    // `retryOf`, as no command has run that could be tried again.
    if (!allowed.valid || !statSync(cwd, { throwIfNoEntry: false })?.isDirectory()) {
      const stderr = allowed.valid
        ? 'Working directory does not exist or is not an authorized directory'
        : allowed.error
      return { stdout: '', stderr, exitCode: 1, cwd }
    }

    const outputFilePath = createCommandOutputCapturePath(sandbox.folders.captures, toolCallId)
    const code = { code: command, language: 'bash', timeout, cwd, sessionId, toolCallId, outputFilePath } as const
    let isRefused = false
    // Only a room that couldn't be made ready becomes a result, and it counts as a refusal
    // whatever its message says. Other errors go on to the caller.
    const result = await runCode(session, code, signal).catch((error: unknown) => {
      if (!(error instanceof RoomNotReadyError)) throw error
      isRefused = true
      return { stdout: '', stderr: error.message, exitCode: 1 }
    })
    // With exit code 0 nothing is searched for: a command may print "permission denied" for one
    // file and still succeed.
    if (result.exitCode === 0) return { ...result, cwd, sandbox: { denied: false } }
    const failed = { sessionId, toolCallId, command, cwd, canonicalCwd: allowed.canonicalTarget, shell }
    // A guess from the text: a file whose own mode forbids reading gives the same words as the
    // sandbox does. Hence `heuristic` in the answer.
    const denied = isRefused || SANDBOX_DENIAL.test(result.stderr)
    return {
      ...result,
      cwd,
      retryOf: recordFailedSandboxCommand(failed),
      sandbox: denied ? { denied, confidence: 'heuristic' } : { denied },
    }
  })
}
