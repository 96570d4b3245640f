// Runs a piece of code in a chat's room and puts what came of it into words for the model.
import { existsSync, mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { getErrorMessage } from '../../../shared/errors/error-status'
import { type ExecCodeRequest, type ExecCodeResult, SANDBOX_EXEC_ERROR_CODES } from '../../../shared/sandbox/requests'
import { getLoginShellPath } from '../../commands/interpreters/login-path'
import { buildSandboxStdinScript, shellQuote } from '../../commands/interpreters/scripts'
import { windowsShells } from '../../commands/interpreters/windows-shells'
import {
  COMMAND_OUTPUT_CAPTURE_FAILED_MESSAGE,
  COMMAND_PRINTED_TOO_MUCH_MESSAGE,
  createCommandOutputCapture,
  INLINE_STREAM_PREVIEW_BYTES,
} from '../../commands/output/capture'
import {
  buildOperationFinishLog,
  buildOperationStartLog,
  createOperationId,
  type OperationFinish,
  stripCodesignNoise,
} from '../../commands/output/operation-log'
import { tailTruncate } from '../../commands/output/truncate'
import { runProgram } from '../../commands/run-program'
import { withoutCredentials } from '../../commands/without-credentials'
import { getLogger } from '../../logging/logger'
import { getGitSettings } from './repositories/git-settings'
import type { Sandbox } from './sandbox'
import type { SandboxSession } from './sandbox-session'

const DEFAULT_TIMEOUT_MS = 30_000
/**
 * How much of each stream is kept when no output file takes the whole. With a file the far shorter
 * preview limit of the capture holds instead.
 */
const MOST_INLINE = 10 * 1024 * 1024
const log = getLogger('sandbox')

export interface CodeToRun extends ExecCodeRequest {
  /** The room's own folder, when not given. */
  cwd?: string
  /** Takes the whole output, of which only the beginning comes back. */
  outputFilePath?: string
}

/**
 * Work that belongs to one tool call goes through here: the session hands out the signal under
 * that call's id, and runCode passes it down to the program.
 */
export async function execCode(sandbox: Sandbox, code: CodeToRun): Promise<ExecCodeResult> {
  const session = sandbox.requireSession(code.sessionId)
  return session.run(code.toolCallId, signal => runCode(session, code, signal))
}

/** For work that is cancelled as a whole: see `SandboxSession.run`. */
export async function runCode(
  session: SandboxSession,
  request: CodeToRun,
  signal: AbortSignal,
): Promise<ExecCodeResult> {
  const {
    sessionId,
    toolCallId,
    language,
    code,
    cwd = session.workingDirectory,
    timeout = DEFAULT_TIMEOUT_MS,
  } = request
  const operationId = createOperationId()
  const start = { operationId, kind: 'sandbox_exec_code', sessionId, toolCallId, cwd, timeoutMs: timeout } as const
  log.info(buildOperationStartLog({ ...start, language, code }))
  const started = performance.now()
  // Called once the outcome is known, on either path below. An exit code of null, as after a
  // thrown error, is no success and is logged as a warning.
  const finish = (outcome: Outcome) => {
    const success = outcome.exitCode === 0
    const durationMs = Math.round(performance.now() - started)
    log[success ? 'info' : 'warn'](buildOperationFinishLog({ operationId, success, durationMs, ...outcome }))
  }
  try {
    // A program that fails is still a result, and only what throws reaches the catch. The folder
    // and time limit are put in again because the request may lack them. What stands beside the
    // result, such as byte counts, goes to the log and not to the caller.
    const { result, ...printed } = await runInterpreter(session, { ...request, cwd, timeout }, signal)
    finish({ ...result, ...printed })
    return result
  } catch (error) {
    finish({ stdout: '', stderr: getErrorMessage(error), exitCode: null })
    throw error
  }
}

type Outcome = Omit<OperationFinish, 'operationId' | 'success' | 'durationMs'>

async function runInterpreter(
  session: SandboxSession,
  request: CodeToRun & { cwd: string; timeout: number },
  signal: AbortSignal,
): Promise<{ result: ExecCodeResult } & Partial<Outcome>> {
  const { cwd, timeout, outputFilePath } = request
  const environment = await getEnvironment(session, cwd) // first, as the room is open for what it names
  const interpreter = process.platform === 'win32' ? await getWindowsInterpreter(request) : getConfined(request)
  // No interpreter means nothing was started, so there are no byte counts to log. 127 is also what
  // a shell reports for a command it can't find. The error code and its text come from the
  // interpreter's answer.
  if ('errorCode' in interpreter) return { result: { stdout: '', exitCode: 127, ...interpreter } }

  const capture = outputFilePath ? createCommandOutputCapture(outputFilePath) : undefined
  // With a capture the file takes the whole output, so a short beginning is enough for the reply.
  const keep = capture ? INLINE_STREAM_PREVIEW_BYTES : MOST_INLINE
  let outputFile: string | undefined
  const { command, input } = interpreter
  const program = { input, folder: cwd, environment, timeout, signal, keep, capture }
  // A command of its own is started directly and has nothing to mend, hence the empty list.
  // Without one the session's shell runs the input and reports what it mended.
  const run = async () =>
    command ? { mended: [], ...(await runProgram({ ...program, command })) } : session.shell.run(program)
  // The capture is finished even when the run throws, and before anything below asks whether it
  // failed or puts the file's path into the result.
  const { ended, exitCode, stdout, stderr, mended } = await run().finally(async () => {
    outputFile = await capture?.finish()
  })

  // Without a capture, 10 * 1024 * 1024 divided by 2 ** 20 gives "10MB".
  const limit = `exceeded ${keep / 2 ** 20}MB buffer limit`
  // Only a capture that worked may be named as the place of the full output. After a failed one
  // the plain text about the limit is used, and a note below tells of the failure.
  const isSaved = capture && !capture.isFailed
  const shortened = isSaved
    ? {
        stdout: '[Inline stdout preview truncated; see full output file]',
        stderr: '[Inline stderr preview truncated; see full output file]',
      }
    : { stdout: `[Output truncated: ${limit}]`, stderr: `[Stderr truncated: ${limit}]` }
  // Conditions that don't hold leave false or undefined here, which joinLines drops. All these
  // notes end up in stderr; stdout gets only the one about its own length.
  const notes = [
    stderr.bytes > keep && shortened.stderr,
    capture?.isFailed && COMMAND_OUTPUT_CAPTURE_FAILED_MESSAGE,
    ended === 'timed out' && `[Process timed out after ${timeout}ms]`,
    ended === 'printed too much' && COMMAND_PRINTED_TOO_MUCH_MESSAGE,
    mended.length > 0 && describeMended(mended),
  ]
  // A timeout gives 124 and too much output gives 1, whatever the program itself returned. A
  // program that ended without an exit code counts as 1 too, so a zero comes only from the
  // program.
  return {
    result: {
      stdout: joinLines(tailTruncate(stdout.beginning), stdout.bytes > keep && shortened.stdout),
      stderr: joinLines(stripCodesignNoise(tailTruncate(stderr.beginning)), ...notes),
      exitCode: ended === 'timed out' ? 124 : ended === 'printed too much' ? 1 : (exitCode ?? 1),
      ...(outputFile && { outputFile }),
    },
    timedOut: ended === 'timed out',
    stdoutBytes: stdout.bytes,
    stderrBytes: stderr.bytes,
  }
}

/**
 * Empty strings fall out as well, so a silent program gives an empty text and a lone note has no
 * blank line before it.
 */
const joinLines = (...lines: (string | false | undefined)[]) => lines.filter(Boolean).join('\n')

/** For the model, and for people who look at the step. */
function describeMended(paths: readonly string[]): string {
  // Of seven paths the first five are named, followed by "and 2 more".
  const more = paths.length > MOST_NAMED ? ` and ${paths.length - MOST_NAMED} more` : ''
  const named = paths.slice(0, MOST_NAMED).join(', ')
  return `[Git might start programs outside the sandbox by what this command left in ${named}${more}. It was put back or set aside as "*.disabled".]`
}

const MOST_NAMED = 5

/**
 * Either something to run or the reason why nothing can. Callers tell them apart by whether
 * errorCode is there, so a runnable one must not have that key.
 */
type Interpreter =
  /** Without a command of its own it runs in the room. */
  { command?: readonly string[]; input: string } | Pick<Required<ExecCodeResult>, 'errorCode' | 'stderr'>

/**
 * For Linux and Mac. No command is returned, so the input goes to the session's shell. For Node,
 * exec puts it in Bash's stead on the same input, and the dash makes it read the rest as its
 * program.
 */
function getConfined({ language, code }: CodeToRun): Interpreter {
  if (language === 'powershell') {
    const stderr = 'PowerShell code execution is only available on Windows. Use Node.js or Bash on this platform.'
    return { stderr, errorCode: SANDBOX_EXEC_ERROR_CODES.POWERSHELL_NOT_AVAILABLE }
  }
  const script = buildSandboxStdinScript(code, language, { node: process.execPath })
  // Bash reads its input by lines, so what follows the first one is there for Node.
  const input = language === 'node' ? `exec ${shellQuote(process.execPath)} -\n${script}` : script
  return { input }
}

/** Nothing confines programs on Windows. */
async function getWindowsInterpreter({ language, code }: CodeToRun): Promise<Interpreter> {
  const input = buildSandboxStdinScript(code, language, { windowsCd: true })
  // Node needs no search, as the running executable serves for it.
  if (language === 'node') return { command: [process.execPath], input }
  if (language === 'powershell') {
    const shell = await windowsShells.resolveWindowsPowerShell()
    if (shell) return { command: [shell.cmd, ...shell.args], input }
    const stderr =
      'PowerShell is not available on this Windows host. Install PowerShell 7 or enable Windows PowerShell, or use Node.js.'
    return { stderr, errorCode: SANDBOX_EXEC_ERROR_CODES.POWERSHELL_NOT_AVAILABLE }
  }
  // Whatever is neither Node nor PowerShell ends up here and is run by Bash.
  const shell = await windowsShells.resolveWindowsBash()
  if (shell) return { command: [shell.cmd, ...shell.args], input }
  const stderr = 'bash is not available on this Windows host. Install Git Bash or enable WSL, or use node.'
  return { stderr, errorCode: SANDBOX_EXEC_ERROR_CODES.BASH_NOT_AVAILABLE }
}

/** Tools keep their caches in the room, as they may not write in the home folder. */
async function getEnvironment({ workingDirectory, room }: SandboxSession, folder: string): Promise<NodeJS.ProcessEnv> {
  // Without a usable cache folder the two cache variables are not set here.
  const cache = makeCache(workingDirectory)
  const path = await getLoginShellPath()
  // Git settings that can't be made don't stop the command; it then runs without this override.
  const gitSettings =
    process.platform === 'win32'
      ? undefined
      : await getGitSettings(folder, room.folders.userData).catch(() => undefined)
  // Later entries win, so the order matters: the user's variables without credentials come first,
  // then language, cache, PATH and Git settings. On Windows the room's folders come last and also
  // bring the Git settings that were skipped above.
  return {
    ...withoutCredentials(process.env),
    ...reportInEnglish(process.env),
    ...(cache && { XDG_CACHE_HOME: cache, npm_config_cache: join(cache, 'npm') }),
    ...(path && { PATH: path }),
    ...(gitSettings && { GIT_CONFIG_GLOBAL: gitSettings }),
    ...(process.platform === 'win32' && getWindowsFolders(workingDirectory)),
  }
}

/**
 * Whether the room was the reason for a failure shows only in English words, which models know best, too. Dates, numbers and
 * the order of names stay as people have them. LC_ALL would stand above all that.
 */
const reportInEnglish = ({ LC_ALL, LANG }: NodeJS.ProcessEnv): NodeJS.ProcessEnv => ({
  LC_ALL: undefined,
  LANG: LC_ALL || LANG,
  LC_MESSAGES: 'C',
})

/** A command may have put a file there, and the next ones still run. */
function makeCache(workingDirectory: string): string | undefined {
  // The search stops at the first folder that can be made or is already there. If ".cache" is a
  // plain file, mkdirSync throws and ".program-cache" is tried; if both fail, the answer is
  // undefined.
  return ['.cache', '.program-cache']
    .map(name => join(workingDirectory, name))
    .find(folder => {
      try {
        mkdirSync(folder, { recursive: true })
        return true
      } catch {
        return false
      }
    })
}

function getWindowsFolders(workingDirectory: string): NodeJS.ProcessEnv {
  const home = process.env.USERPROFILE ?? homedir()
  // HOME points to the room below, where Git would not find the user's settings. So their file is
  // named outright, and of the two usual places the first that exists counts.
  const gitConfig = [join(home, '.gitconfig'), join(home, '.config', 'git', 'config')].find(path => existsSync(path))
  const own = { HOME: workingDirectory, TMPDIR: workingDirectory, TMP: workingDirectory, TEMP: workingDirectory }
  return { ...own, ...(gitConfig && { GIT_CONFIG_GLOBAL: gitConfig }) }
}
