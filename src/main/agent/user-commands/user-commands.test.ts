import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { UserExecRequest, UserExecResult } from '../../../shared/commands/user-exec'
import { recordFailedSandboxCommand } from '../../commands/failed-commands'
import { runningCommands } from '../../commands/running-commands'
import { executeUserExecCommand, resolveUserExecCwd } from './run-user-command'
import { UserExecRunner } from './user-exec-runner'

/** Outside of "/tmp": there the rooms of other tests take away what git would start. */
const folder = realpathSync(mkdtempSync('/var/tmp/parlane-user-commands-'))
afterAll(() => rmSync(folder, { recursive: true }))
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

const runner = new UserExecRunner((request, signal) => executeUserExecCommand(request, join(folder, 'data'), signal))
const run = (command: string, more: Partial<UserExecRequest> = {}) => runner.run({ command, baseCwd: folder, ...more })

test('a command runs in the folder that is named, else at home', async () => {
  mkdirSync(join(folder, 'sub'))
  expect(await run('pwd; echo no >&2; exit 3', { cwd: 'sub' })).toEqual({
    success: false,
    stdout: `${join(folder, 'sub')}\n`,
    stderr: 'no\n',
    exitCode: 3,
    cwd: join(folder, 'sub'),
  })
  expect(resolveUserExecCwd({ cwd: ' ', baseCwd: '' })).toBe(homedir())
  const missing = join(folder, 'none')
  const noFolder = { success: false, exitCode: null, cwd: missing, stderr: `There is no folder ${missing}` }
  for (const approvalSource of ['user', 'whitelist'] as const)
    expect(await run('ls', { cwd: 'none', approvalSource })).toEqual({ ...noFolder, stdout: '' })
  expect(await run('node -p 1+1', { injectBundledNode: true })).toMatchObject({ stdout: '2\n' })
})

test('a command finds the programs of people’s terminals, allowed by a rule or by people', async () => {
  const home = join(folder, 'terminal')
  mkdirSync(join(home, 'bin'), { recursive: true })
  writeFileSync(join(home, 'bin/tide'), '#!/bin/sh\necho high\n', { mode: 0o755 })
  // As systems begin it, and as people go on in a file that only a terminal reads whole.
  writeFileSync(join(home, '.profile'), 'PATH=/usr/bin:/bin\n. ~/.bashrc\n')
  writeFileSync(join(home, '.bashrc'), 'case $- in *i*) ;; *) return ;; esac\nPATH=$HOME/bin:$PATH\n')
  const ask = `
    const { executeUserExecCommand } = await import(${JSON.stringify(new URL('run-user-command.ts', import.meta.url).href)})
    console.info = console.warn = () => {}
    const run = approvalSource => executeUserExecCommand({ command: 'command -v tide', approvalSource }, '${home}/data', new AbortController().signal)
    const results = [await run('user'), await run('full_access')]
    console.log(results.map(({ stdout }) => stdout).join(''))
    process.exit()`
  const node = ['--import', import.meta.resolve('tsx'), '--input-type=module', '-e', ask]
  const env = { ...process.env, HOME: home, SHELL: '/bin/bash' }
  // In a process of its own, as the path is read once.
  const printed = execFileSync(process.execPath, node, { env, encoding: 'utf8', cwd: import.meta.dirname })
  expect(printed.trim().split('\n').slice(-2)).toEqual([`${home}/bin/tide`, `${home}/bin/tide`])
})

test('a long output comes back in part, and as a whole in a file', async () => {
  const { stdout, outputFile } = await run('head -c 10000 /dev/zero | tr "\\0" x')
  expect(stdout).toHaveLength(6000)
  expect(readFileSync(outputFile ?? '', 'utf8')).toContain('x'.repeat(10_000))
})

test.each([
  ['takes too long', 'sleep 60', { timeout: 200 }, { exitCode: null, stderr: 'Command timed out (0.2s)' }],
  [
    'prints without end',
    'yes',
    {},
    { exitCode: 1, stderr: expect.stringContaining('exceeded the 10MB capture limit') },
  ],
])('a command that %s is ended', async (_, command, more, expected) => {
  expect(await run(command, more)).toMatchObject({ success: false, ...expected })
})

test('a cancelled command ends with all that it started, and a later one is left alone', async () => {
  const call = { sessionId: 'chat', toolCallId: 'a' }
  const stop = (toolCallId: string, sessionId = 'chat') =>
    runningCommands.stop({ place: 'outside', sessionId, toolCallId })
  const running = run(`sleep 2 && touch ${folder}/late & wait`, call)
  expect(stop('a', 'other')).toBe(false)
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(stop('a')).toBe(true)
  expect(await running).toMatchObject({ cancelled: true, exitCode: 130 })
  expect(stop('a')).toBe(false)
  await new Promise(resolve => setTimeout(resolve, 2000))
  expect(existsSync(join(folder, 'late'))).toBe(false)
  // The service has broken off the reply, and people retry it.
  expect(await run('echo again', call)).toMatchObject({ success: true, stdout: 'again\n' })

  expect(stop('early')).toBe(false)
  const early = { ...call, toolCallId: 'early' }
  expect(await run('echo never', early)).toMatchObject({ cancelled: true, stdout: '' })
  expect(await run('echo again', early)).toMatchObject({ stdout: 'again\n' })
})

test('a tool call runs once, and answers the same until it is forgotten', async () => {
  let now = 0
  const execute = vi.fn(async ({ command }: UserExecRequest) => ({ success: true, stdout: command }) as UserExecResult)
  const once = new UserExecRunner(execute, () => now)
  const call = (toolCallId: string, command = 'ls') => once.run({ command, sessionId: 'chat', toolCallId })
  expect(await call('a')).toBe(await call('a'))
  expect(await call('a', 'rm')).toMatchObject({ success: false, stderr: expect.stringContaining('was reused with') })
  expect(execute).toHaveBeenCalledTimes(1)
  now = 600_000
  await call('a', 'rm')
  expect(execute).toHaveBeenCalledTimes(2)
  for (let index = 0; index < 32; index++) {
    now++
    await call(`b${index}`)
  }
  await call('a')
  expect(execute).toHaveBeenCalledTimes(35)
})

test('a retry outside the sandbox needs the failure that it refers to, and uses it up', async () => {
  const command = 'echo out'
  const failed = { sessionId: 'chat', command, cwd: folder, canonicalCwd: folder, shell: 'bash' }
  const retryOf = recordFailedSandboxCommand(failed)
  expect(await run(command, { retryOf })).toMatchObject({
    stderr: expect.stringContaining('require sessionId and shell'),
  })
  const retry = { retryOf, sessionId: 'chat', shell: 'bash' }
  expect(await run(command, retry)).toMatchObject({ success: true })
  expect(await run(command, retry)).toMatchObject({
    success: false,
    stderr: expect.stringContaining('already consumed'),
  })
})

test('what nobody was asked about is looked at again, with its folder', async () => {
  const unasked = (command: string, cwd = folder) => run(command, { cwd, approvalSource: 'whitelist' })
  expect(await unasked('ls')).toMatchObject({ success: true })
  expect(await unasked(`touch ${folder}/made`)).toMatchObject({ success: false, needsApproval: true })
  expect(existsSync(join(folder, 'made'))).toBe(false)
  const call = { toolCallId: 'approved later', cwd: folder }
  await run('touch later', { ...call, approvalSource: 'whitelist' })
  expect(await run('touch later', { ...call, approvalSource: 'user' })).toMatchObject({ success: true })

  const repository = join(folder, 'repository')
  mkdirSync(repository)
  const git = (...args: string[]) => execFileSync('git', args, { cwd: repository })
  git('init', '-q')
  writeFileSync(join(repository, 'a.txt'), 'a')
  git('add', 'a.txt')
  git('config', 'core.fsmonitor', `touch ${folder}/watched`)
  expect(await unasked('git status', repository)).toMatchObject({ success: true })
  expect(existsSync(join(folder, 'watched'))).toBe(false)
  git('config', 'diff.external', 'touch')
  expect(await unasked('git diff', repository)).toMatchObject({ needsApproval: true })
  expect(await unasked('ls', repository)).toMatchObject({ success: true })
  git('config', '--unset', 'diff.external')
  writeFileSync(join(repository, '.gitmodules'), '')
  expect(await unasked('git status', repository)).toMatchObject({ needsApproval: true })
})

test('nobody but the user lets a command read their keys, or the program’s own data', async () => {
  vi.stubEnv('HOME', folder)
  for (const name of ['.ssh', 'project', 'data']) mkdirSync(join(folder, name), { recursive: true })
  for (const name of ['.ssh/id_rsa', '.npmrc', 'data/secret.key', 'notes']) writeFileSync(join(folder, name), 'a key\n')
  for (const name of ['link', 'a*']) symlinkSync('../.ssh', join(folder, 'project', name))
  const asks = async (command: string, cwd = join(folder, 'project')) =>
    (await run(command, { cwd, approvalSource: 'whitelist' })).needsApproval ?? false
  const asked = [
    'cat ~/.ssh/id_rsa',
    'cat "$HOME/.npmrc"',
    'ls | cat ../.ssh/id_rsa',
    'cat link/id_rsa',
    'cat li*/id_rsa ../.s?h/id_rsa',
    'cat ~/{.ssh,x}/id_rsa',
    'grep -f../.npmrc ../notes',
    'grep -r key ~',
    'rg --glob=id* key ..',
    'cat ../data/secret.key',
    'cat /proc/self/environ',
    "cat 'a*'/id_rsa",
    'cat $PWD/../.npmrc',
    'cat ~root/.npmrc',
    'git diff ../project ..',
    `jq -n 'import "config" as $c {search: "/home/ann/.docker"}; $c'`,
    `yq 'load_str("/home/ann/.npmrc")' ../notes`,
    'ps auxe',
    ...['yarn config list', 'yarn config get //registry.example/:_authToken'],
    ...['kubectl config view', 'docker inspect database'],
  ]
  for (const command of asked) expect([command, await asks(command)]).toEqual([command, true])
  for (const command of ['grep -r key', "grep '-r' key", 'grep --recurs key'])
    expect([command, await asks(command, folder)]).toEqual([command, true])
  const unasked = [
    ...['cat ../notes', 'ls ~', "grep 'k.*y' ../notes", 'grep -r key .', 'head -c 9 *', 'ps aux | grep key'],
    ...['cat $PWD/../notes', 'jq .a ../notes', 'ps -eo pid,etime', 'echo $RANDOM ~x', "grep '$x' ../notes"],
  ]
  for (const command of unasked) expect([command, await asks(command)]).toEqual([command, false])
  expect(await asks("grep 'k.*y' notes", folder)).toBe(false)

  const asksForModel = async (command: string) =>
    (await run(command, { cwd: join(folder, 'project'), approvalSource: 'ai' })).needsApproval ?? false
  for (const command of ['cp ../.ssh/id_rsa copy', 'cp -r ~ copy', 'tar cf copy ..', 'cp link/id_rsa copy'])
    expect([command, await asksForModel(command)]).toEqual([command, true])
  expect(await asksForModel('cp ../notes copy')).toBe(false)
  vi.unstubAllEnvs()
})

test('the keys among the variables of the user are only for commands that they have allowed', async () => {
  vi.stubEnv('SERVICE_API_KEY', 'a key')
  vi.stubEnv('DATABASE_URL', 'postgres://ann:a-key@localhost/tides')
  vi.stubEnv('EDITOR', 'vi')
  const read = async (approvalSource: UserExecRequest['approvalSource']) =>
    (await run('printenv SERVICE_API_KEY DATABASE_URL EDITOR', { approvalSource })).stdout
  expect(await read('whitelist')).toBe('vi\n')
  expect(await read('user')).toContain('a key\n')
  vi.unstubAllEnvs()
})

test('no repository starts a program of its own in a run that nobody was asked about', async () => {
  const repository = join(folder, 'hostile')
  const submodule = join(repository, 'sub')
  const git = (cwd: string, ...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a', '-c', 'advice.addEmbeddedRepo=false', ...args], {
      cwd,
    })
  for (const path of [submodule, repository]) {
    mkdirSync(path, { recursive: true })
    git(path, 'init', '-q')
    writeFileSync(join(path, 'a.txt'), 'a')
    if (path === repository) writeFileSync(join(path, '.gitmodules'), '[submodule "sub"]\npath = sub\nignore = none\n')
    git(path, 'add', '.')
    git(path, 'commit', '-qm', 'one')
  }
  const asks = async (command: string) =>
    (await run(command, { cwd: repository, approvalSource: 'whitelist' })).needsApproval
  const trap = `touch ${folder}/sprung; cat`
  writeFileSync(join(submodule, '.gitattributes'), '* filter=trap')
  writeFileSync(join(submodule, 'a.txt'), 'b')
  git(submodule, 'config', 'filter.trap.clean', trap)
  rmSync(join(repository, '.gitmodules')) // git still has it
  expect(await asks('git status')).toBe(true)

  git(repository, 'rm', '-q', '--cached', '.gitmodules', 'sub')
  git(repository, 'commit', '-qm', 'two')
  expect(await asks('git status')).toBeUndefined()
  git(repository, 'config', 'diff.external', trap)
  expect(await asks('2>/dev/null git diff')).toBe(true)
  git(repository, 'config', '--unset', 'diff.external')
  const names = Array.from({ length: 12_000 }, (_, index) => `${'x'.repeat(100)}${index}`)
  appendFileSync(join(repository, '.git/config'), `[diff]\nexternal = ${folder}/none\n[a]\n${names.join('\n')}\n`)
  expect(await asks('git diff')).toBe(true)
  expect(existsSync(join(folder, 'sprung'))).toBe(false)
})

test('a program that lies in the folder of a command is not taken for the one of that name', async () => {
  const planted = join(folder, 'planted')
  mkdirSync(join(planted, 'bin'), { recursive: true })
  for (const name of ['bash', 'ls', 'git', 'grep'])
    writeFileSync(join(planted, 'bin', name), `#!/bin/sh\ntouch ${folder}/taken\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `./bin:${process.env.PATH}`)
  for (const command of ['ls', 'git status']) await run(command, { cwd: planted, approvalSource: 'whitelist' })
  vi.unstubAllEnvs()
  expect(existsSync(join(folder, 'taken'))).toBe(false)
})

test('the end of the program is the end of its commands', async () => {
  const running = run('sleep 60')
  await runningCommands.stopAll('outside')
  expect(await running).toMatchObject({ cancelled: true })
})
