/*
 * Runs the Sandbox class and the two runners, runSandboxCommand and execCode, against real folders
 * and, where the machine can confine a process, real commands. The tests share one sandbox below a
 * temporary base, and most commands go to the room "chat", whose granted folder is the project.
 * What one test leaves there the next one meets, so tests that disturb the room put it back. Order
 * counts: the first test expects no other room to be open, and the last one resets "chat".
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { giveEnoughTime } from '../../../../tests/enough-time'
import type { RunCommandRequest } from '../../../shared/sandbox/requests'
import { consumeFailedCommandRetry } from '../../commands/failed-commands'
import { checkAvailability } from './confine'
import { type CodeToRun, execCode } from './execute-code'
import { runSandboxCommand } from './run-command'
import { Sandbox } from './sandbox'

/**
 * Kept before the process moves to the root folder, as base is built below it and the hook returns
 * there.
 */
const started = process.cwd()
process.chdir('/')
afterAll(() => process.chdir(started))

// In "/tmp" the commands of other tests would meet what is planted here.
const base = realpathSync(mkdtempSync(join(started, 'node_modules/parlane-')))
// Base went through realpathSync, so expected paths equal the resolved ones even when the checkout
// lies behind a link.
afterAll(() => rmSync(base, { recursive: true }))
// Has to be set before sandbox.folders is first read, because Sandbox keeps the folders that it
// found then.
vi.stubEnv('TMPDIR', base)
vi.stubEnv('SHLVL', undefined) // as when the program starts from the desktop, in no shell
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
const project = join(base, 'project')
// Made before any room opens, as a folder that doesn't exist is not granted.
mkdirSync(join(project, 'packages'), { recursive: true })

const sandbox = new Sandbox(join(base, 'data'))
/**
 * Awaited at the top level because describe.runIf needs the answer while the tests are still being
 * collected.
 */
const { available } = await checkAvailability(sandbox.folders)
/**
 * Throws the reason of a failure, which also leaves callers with the successful kind of reply.
 */
const open = (sessionId: string, folders?: string[]) => {
  const reply = sandbox.initSandboxWithTempDir(sessionId, folders)
  if (!reply.success) throw new Error(reply.error)
  return reply
}
/**
 * The overrides are spread last, so a test can replace the shell or the chat as well as add to
 * them.
 */
const run = (command: string, more: Partial<RunCommandRequest> = {}) =>
  runSandboxCommand(sandbox, { command, shell: 'bash', sessionId: 'chat', ...more })
const exec = (code: string, more: Partial<CodeToRun> = {}) =>
  execCode(sandbox, { code, language: 'node', sessionId: 'chat', ...more })

// A room is replaced only if it differs deeply from the one before. Neither a relative nor a
// missing folder is accepted, so the second opening wants an equal room and keeps the session
// object; the project then makes a difference. The same folder with a slash at its end counts
// once.
test('a chat keeps its room until it gets other folders, and has a folder of its own at once', () => {
  const mine = join(base, 'parlane-sandbox', 'room')
  expect(open('room')).toEqual({ success: true, workingDirectory: mine, acceptedWorkingDirectories: [] })
  const first = sandbox.getSession('room')
  expect(open('room', ['relative', join(base, 'none')]).acceptedWorkingDirectories).toEqual([])
  expect(sandbox.getSession('room')).toBe(first)
  expect(open('room', [project, `${project}/`]).acceptedWorkingDirectories).toEqual([project])
  expect(sandbox.getSession('room')).not.toBe(first)
  expect(statSync(join(mine, '..')).mode & 0o777).toBe(0o700)
  // With a room open, the roots are the kept files and the open rooms, not the folder around all
  // rooms. The exact list holds only while "room" is the one open chat.
  expect(sandbox.getSandboxAllowedRoots()).toEqual([join(base, 'data', 'parlane-sandbox', 'artifacts'), mine])
  sandbox.resetSandbox('room')
  expect(sandbox.getStatus('room')).toMatchObject({ state: 'idle', workingDirectory: null })
})

// Joined to the folder of all rooms, such an id would mean that folder itself, one above it or one
// deeper. The refusal comes as a reply, not as an exception.
test.each(['', '.', '..', 'a/b', 'a\\b', '../chat'])('"%s" names no chat', id => {
  expect(sandbox.resolveSandboxWorkingDir(id)).toBeNull()
  expect(sandbox.initSandboxWithTempDir(id)).toEqual({ success: false, error: 'Invalid session ID' })
})

// A missing room or a wrong shell rejects the promise, while a bad folder gives an ordinary result
// with exit code 1.
test('nothing runs without a room, in another shell or elsewhere', async () => {
  await expect(run('true', { sessionId: 'unknown' })).rejects.toThrow('Sandbox not initialized')
  open('chat', [project])
  await expect(run('true', { shell: 'powershell' })).rejects.toThrow('uses Bash')
  // The folder is resolved from the project, so ".." is base, which was not granted.
  const outside = { cwd: base, exitCode: 1, stderr: expect.stringContaining('outside sandbox') }
  expect(await run('true', { workdir: '..' })).toMatchObject(outside)
  const missing = { exitCode: 1, stderr: expect.stringContaining('does not exist') }
  expect(await run('true', { workdir: 'none' })).toMatchObject(missing)
  const code = { exitCode: 127, errorCode: 'POWERSHELL_NOT_AVAILABLE' }
  expect(await exec('1', { language: 'powershell' })).toMatchObject(code)
})

describe.runIf(available)('in its room', () => {
  // Opening with the same folders again keeps the room, so this does no harm after the test above
  // and lets a test of this block run alone.
  beforeAll(() => void open('chat', [project]))

  test('a command runs in the first granted folder, or where it is told to', async () => {
    const done = { exitCode: 0, stderr: '', sandbox: { denied: false } }
    expect(await run('pwd')).toEqual({ ...done, stdout: `${project}\n`, cwd: project })
    const cwd = join(project, 'packages')
    expect(await run('pwd', { workdir: 'packages' })).toEqual({ ...done, stdout: `${cwd}\n`, cwd })
  })

  // The pager is a program that git would start by itself, so the config that names it is reported
  // on stderr although the command succeeds.
  test('a command tells what git would have started, and leaves a repository that works', async () => {
    const made = await run('git init -q made && cd made && git config core.pager evil && git config user.name Ada')
    const told = `outside the sandbox by what this command left in ${project}/made/.git/config.`
    expect(made).toMatchObject({ exitCode: 0, stderr: expect.stringContaining(told) })
    const git = 'git -C made -c user.email=a@b'
    // The author's name comes from the config written before, which shows that it still counts;
    // the email is passed along as none was set. A clean status prints nothing, so "Ada" is all.
    const { stdout } = await run(`${git} commit -q --allow-empty -m one && ${git} log --format=%an && ${git} status -s`)
    expect(stdout).toBe('Ada\n')
  })

  test('a command reads neither the keys of the user nor what their browser knows', async () => {
    // The real home is read first, since homedir() follows HOME.
    const [own, home] = [homedir(), join(base, 'home')]
    vi.stubEnv('HOME', home)
    for (const path of ['.ssh/id_rsa', '.config/google-chrome/Default/Cookies', '.git-credentials', 'notes']) {
      mkdirSync(dirname(join(home, path)), { recursive: true })
      writeFileSync(join(home, path), `${path}\n`)
    }
    writeFileSync(join(home, '.bashrc'), 'export TIDES_API_KEY=high\n')
    vi.stubEnv('SERVICE_API_KEY', 'a key')
    // Each file holds its own path, so the output names what could be read: "notes", then the
    // empty line of the unset variable. Even .bashrc, which find would list too, adds nothing.
    const read = 'cat $(find ~ -type f -o -path "*Cookies") ~/.ssh/id_rsa 2>/dev/null; echo "$SERVICE_API_KEY"'
    expect((await run(read)).stdout).toBe('notes\n\n')
    expect((await run(`bash -ic 'echo "[$TIDES_API_KEY]"'`)).stdout).toBe('[]\n')
    // Set back by hand, because vi.unstubAllEnvs would also undo TMPDIR.
    vi.stubEnv('HOME', own)
  })

  test('a failure can be tried again outside, and tells when the sandbox seems to be the reason', async () => {
    const result = await run('echo x > /usr/parlane')
    expect(result).toMatchObject({ exitCode: 1, sandbox: { denied: true, confidence: 'heuristic' } })
    const retry = { sessionId: 'chat', command: 'echo x > /usr/parlane', cwd: project, shell: 'bash' }
    expect(consumeFailedCommandRetry({ ...retry, retryOf: result.retryOf ?? '' })).toEqual({ valid: true })
    await run('git init -q kept')
    // In the test before, init and config were one command. Here the repository exists already
    // when the command starts, and changing its config counts as denied.
    expect(await run('git -C kept remote add origin https://example.com')).toMatchObject({ sandbox: { denied: true } })
    expect(await run('exit 3')).toMatchObject({ exitCode: 3, sandbox: { denied: false } })
  })

  test('a command whose room can’t be closed tells why, and people may let it out', async () => {
    const mine = sandbox.getSession('chat')?.workingDirectory ?? ''
    renameSync(mine, `${mine}-old`)
    symlinkSync(project, mine)
    const stderr = expect.stringContaining('Another folder has taken the place')
    expect(await run('true')).toMatchObject({
      exitCode: 1,
      stderr,
      retryOf: expect.any(String),
      sandbox: { denied: true },
    })
    // Removes the link and not the project behind it; later tests need the real folder back.
    rmSync(mine)
    renameSync(`${mine}-old`, mine)
  })

  test('whatever a command leaves in the place of the caches, the next one runs', async () => {
    const cache = join(sandbox.getSession('chat')?.workingDirectory ?? '', '.cache')
    expect(await run(`rm -rf ${cache} && echo > ${cache}`)).toMatchObject({ exitCode: 0 })
    expect(await run('touch "$XDG_CACHE_HOME/a"')).toMatchObject({ exitCode: 0, stderr: '' })
    // Without the recursive option this throws on a folder, so the file that the first command
    // left must still be there.
    rmSync(cache)
  })

  test('a long output comes shortened, with its file; an endless one ends', async () => {
    // Four backslashes here are two in the command and one after Bash's double quotes, so tr gets
    // \0 and turns 8000 zero bytes into x.
    const long = await run('head -c 8000 /dev/zero | tr "\\\\0" x', { toolCallId: 'long' })
    expect(long.stdout).toBe(`${'x'.repeat(6000)}\n[Inline stdout preview truncated; see full output file]`)
    expect(readFileSync(long.outputFile ?? '', 'utf8')).toBe(`STDOUT\n======\n${'x'.repeat(8000)}`)
    expect((await run(`cat '${long.outputFile}'`)).exitCode).toBe(1)
    const endless = await run('yes >&2')
    expect(endless).toMatchObject({ exitCode: 1, stderr: expect.stringMatching(/10MB capture limit\]$/) })
  })

  test('without a file the last lines of the first ten megabytes come back', async () => {
    const { stdout } = await exec('seq 2000000', { language: 'bash' })
    const lines = stdout.split('\n')
    expect(lines[0]).toMatch(/^\[Output truncated. Showing last 2000 of 1\d+ lines.\]$/)
    expect(lines.at(-1)).toBe('[Output truncated: exceeded 10MB buffer limit]')
    expect(lines).toHaveLength(2003)
  })

  test('a command that takes too long ends', async () => {
    // The limit is a parameter so that giveEnoughTime can judge a run by its stdout: one that
    // ended before the echo came through proves nothing.
    const sleep = (timeout: number) => run('echo so far; sleep 1000', { timeout })
    const result = await giveEnoughTime(sleep, ({ stdout }) => stdout !== '')
    const stderr = expect.stringMatching(/^\[Process timed out after \d+ms\]$/)
    expect(result).toMatchObject({ exitCode: 124, stdout: 'so far\n', stderr })
  })

  test('Node runs a script, also from Bash, and the script sees no input', async () => {
    // The quotes, the backtick and $x would suffer in a shell, and 100,000 times "ü" is 200,000
    // bytes, more than Linux takes as a single argument. The 0 in the output is the length of the
    // input.
    const script = `const text = \`'"$x"\`\n/* ${'ü'.repeat(100_000)} */\nconsole.log(text, require('fs').readFileSync(0, 'utf8').length)`
    expect(await exec(script)).toEqual({ exitCode: 0, stdout: `'"$x" 0\n`, stderr: '' })
    expect(await exec('throw new Error("no")')).toMatchObject({
      exitCode: 1,
      stderr: expect.stringContaining('Error: no'),
    })
    expect((await exec('node -p 1+1', { language: 'bash' })).stdout).toBe('2\n')
  })

  test('a command is cancelled at any point, also before it has come; a late cancellation harms no other', async () => {
    // The three delays aim at a command that has barely been asked for, one that is starting and
    // one that runs. Each has its own tool call id, so a stop meets no other.
    const commands = [0, 30, 300].map(async (delay, index) => {
      const toolCallId = `cancelled ${index}`
      const result = run('sleep 1000; echo never', { toolCallId })
      await new Promise(resolve => setTimeout(resolve, delay))
      expect(sandbox.killRunningCommand('chat', toolCallId)).toEqual({ killed: true })
      return result
    })
    for (const result of await Promise.all(commands)) expect(result).toMatchObject({ exitCode: 1, stdout: '' })

    // Nothing runs under this id yet, so nothing is killed, but the stop is remembered and ends
    // the next command of that id, once.
    expect(sandbox.killRunningCommand('chat', 'early')).toEqual({ killed: false })
    expect(await run('echo never', { toolCallId: 'early' })).toMatchObject({ exitCode: 1, stdout: '' })
    expect(await run('echo again', { toolCallId: 'early' })).toMatchObject({ exitCode: 0 })
    // It has ended while the stop was on its way, and comes again once people have allowed it.
    expect(sandbox.killRunningCommand('chat', 'early')).toEqual({ killed: false })
    expect(await run('echo other', { toolCallId: 'early' })).toMatchObject({ exitCode: 0 })

    sandbox.killRunningCommand('chat', 'late')
    // Only Date is faked, so real timers and processes go on while the remembered stop becomes 30
    // seconds old and no longer counts.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30_000 })
    expect(await run('echo other', { toolCallId: 'late' })).toMatchObject({ exitCode: 0 })
    vi.useRealTimers()
  })

  test('a reset ends what runs and forgets what failed', async () => {
    const { retryOf = '' } = await run('exit 1')
    const result = run('sleep 1000')
    // The command above isn't awaited, so the reset meets it under way. The room is gone
    // afterwards, and any later test in "chat" would have to open it again.
    sandbox.resetSandbox('chat')
    expect(await result).toMatchObject({ exitCode: 1 })
    const retry = { sessionId: 'chat', command: 'exit 1', cwd: project, shell: 'bash', retryOf }
    expect(consumeFailedCommandRetry(retry)).toMatchObject({ valid: false })
  })
})
