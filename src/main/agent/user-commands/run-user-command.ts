// Runs commands on the user's own machine, outside of any sandbox. The page has asked for it before, or a fixed rule has
// allowed it, which is looked at again here.
import { statSync } from 'node:fs'
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { UNASKED_ENVIRONMENT } from '../../../shared/commands/unasked-run'
import type { UserExecRequest, UserExecResult } from '../../../shared/commands/user-exec'
import { consumeFailedCommandRetry } from '../../commands/failed-commands'
import { getLoginShellPath } from '../../commands/interpreters/login-path'
import { buildPowerShellStdinScript, buildSandboxStdinScript, shellQuote } from '../../commands/interpreters/scripts'
import { windowsShells } from '../../commands/interpreters/windows-shells'
import {
  COMMAND_OUTPUT_CAPTURE_FAILED_MESSAGE,
  COMMAND_PRINTED_TOO_MUCH_MESSAGE,
  createCommandOutputCapture,
  createCommandOutputCapturePath,
  getCommandOutputCaptureRoot,
  INLINE_STREAM_PREVIEW_BYTES,
} from '../../commands/output/capture'
import {
  buildOperationFinishLog,
  buildOperationStartLog,
  createOperationId,
  stripCodesignNoise,
} from '../../commands/output/operation-log'
import { type ProgramResult, runProgram } from '../../commands/run-program'
import { withoutCredentials } from '../../commands/without-credentials'
import { getLogger } from '../../logging/logger'
import { readsSecrets } from './reads-secrets'
import { mayRunUnasked } from './unasked-run'

const DEFAULT_TIMEOUT_MS = 120_000
const log = getLogger('skills:user-exec')

/** Where a command runs that names this folder. */
export function resolveUserExecCwd({ cwd, baseCwd }: Pick<UserExecRequest, 'cwd' | 'baseCwd'>): string {
  return resolve(baseCwd?.trim() || homedir(), cwd?.trim() || '.')
}

/** Never rejects: whatever happens is told to the model. */
export async function executeUserExecCommand(
  request: UserExecRequest,
  userData: string,
  signal: AbortSignal,
): Promise<UserExecResult> {
  let cwd: string | undefined
  try {
    if (!request.command) throw new Error('Command is required')
    cwd = resolveUserExecCwd(request)
    if (!statSync(cwd, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`There is no folder ${cwd}`)
    const isUnasked = request.approvalSource === 'whitelist'
    if (await needsUser(request, cwd, userData))
      return { ...fail('This command needs the approval of the user.'), cwd, needsApproval: true }
    checkRetry(request, cwd)
    const environment = isUnasked ? { ...withoutCredentials(process.env), ...UNASKED_ENVIRONMENT } : process.env
    return { ...(await run(request, cwd, userData, signal, environment)), cwd }
  } catch (error) {
    log.error('skills:user-exec failed', error)
    return { ...fail(error instanceof Error ? error.message : 'Unknown error'), ...(cwd && { cwd }) }
  }
}

/** What a fixed rule or a model has allowed is looked at again, with what lies in its folder. */
async function needsUser({ command, approvalSource, sessionId }: UserExecRequest, folder: string, userData: string) {
  if (approvalSource === 'whitelist') return !(await mayRunUnasked(command, folder, { userData, sessionId }))
  if (approvalSource !== 'ai') return false
  return readsSecrets({ commands: [command], areOfAnyProgram: true, folder, userData, sessionId })
}

const fail = (stderr: string) => ({ success: false, stdout: '', stderr, exitCode: null })

/** A command that failed in the sandbox may run outside once. */
function checkRetry({ retryOf, sessionId, shell, command }: UserExecRequest, cwd: string): void {
  if (!retryOf) return
  if (!sessionId || !shell) throw new Error('Escalated command retries require sessionId and shell')
  const checked = consumeFailedCommandRetry({ sessionId, retryOf, command, cwd, shell })
  if (!checked.valid) throw new Error(checked.error)
}

async function run(
  request: UserExecRequest,
  cwd: string,
  userData: string,
  signal: AbortSignal,
  environment: NodeJS.ProcessEnv,
): Promise<UserExecResult> {
  const { command, sessionId, toolCallId, approvalSource, injectBundledNode } = request
  const timeout = request.timeout || DEFAULT_TIMEOUT_MS
  const operationId = createOperationId()
  const start = {
    operationId,
    kind: 'user_exec',
    sessionId,
    toolCallId,
    cwd,
    timeoutMs: timeout,
    code: command,
  } as const
  log.info(buildOperationStartLog({ ...start, approvalSource: approvalSource ?? 'unknown' }))
  const started = performance.now()

  const path = await getLoginShellPath()
  const interpreter = await getInterpreter(request, path)
  const capture = createCommandOutputCapture(
    createCommandOutputCapturePath(getCommandOutputCaptureRoot(userData), toolCallId),
  )
  const running = runProgram({
    ...interpreter,
    folder: cwd,
    environment: { ...environment, ...(path && { PATH: path }) },
    timeout,
    signal,
    keep: INLINE_STREAM_PREVIEW_BYTES,
    capture,
  })
  const finished = () => capture.finish()
  const outputFile = await running.then(finished, finished)
  const program = await running

  const told = describe(program, timeout)
  const stderr = injectBundledNode ? stripCodesignNoise(told.stderr) : told.stderr
  const result: UserExecResult = {
    ...told,
    stderr: capture.isFailed ? joinLines(stderr, COMMAND_OUTPUT_CAPTURE_FAILED_MESSAGE) : stderr,
    ...(outputFile && { outputFile }),
  }
  const finish = {
    operationId,
    durationMs: Math.round(performance.now() - started),
    timedOut: program.ended === 'timed out',
    stdoutBytes: program.stdout.bytes,
    stderrBytes: program.stderr.bytes,
  }
  log[result.success ? 'info' : 'warn'](buildOperationFinishLog({ ...result, ...finish }))
  return result
}

function describe({ ended, exitCode, ...output }: ProgramResult, timeout: number): UserExecResult {
  const [stdout, stderr] = [output.stdout.beginning.toString(), output.stderr.beginning.toString()]
  switch (ended) {
    case 'cancelled':
      return { success: false, stdout, stderr, exitCode: 130, cancelled: true }
    case 'printed too much':
      return { success: false, stdout, stderr: joinLines(stderr, COMMAND_PRINTED_TOO_MUCH_MESSAGE), exitCode: 1 }
    case 'timed out':
      return { success: false, stdout, stderr: stderr || `Command timed out (${timeout / 1000}s)`, exitCode: null }
    case 'by itself':
      return { success: exitCode === 0, stdout, stderr, exitCode }
  }
}

const joinLines = (...lines: string[]) => lines.filter(Boolean).join('\n')

async function getInterpreter({ command, injectBundledNode, approvalSource }: UserExecRequest, path?: string) {
  const node = injectBundledNode ? process.execPath : undefined
  if (process.platform !== 'win32') {
    const script = node ? buildSandboxStdinScript(command, 'bash', { node }) : command
    // The files of a login shell would set anew what `UNASKED_ENVIRONMENT` closes.
    if (approvalSource === 'whitelist') return { command: ['bash', '-c', script] }
    // Those of some systems begin the path anew, and people add to it where only their own terminals look.
    return { command: ['bash', '-lc', path ? `export PATH=${shellQuote(path)}:"$PATH"\n${script}` : script] }
  }
  const shell = await windowsShells.resolveWindowsPowerShell()
  if (!shell) throw new Error('PowerShell is not available on this Windows host.')
  return { command: [shell.cmd, ...shell.args], input: buildPowerShellStdinScript(command, node) }
}
