/*
 * Checks both halves of running code through an interpreter: the script that goes to its standard
 * input, and the search for a shell on Windows. The Bash scripts run in a real `/bin/bash`, so
 * their exit codes and output are the shell's own. The Windows search runs on any system, because
 * its probe, environment and current folder are passed in and answered from plain tables.
 */
import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { mergePaths } from './login-path'
import { buildSandboxStdinScript, shellQuote } from './scripts'
import { type Probe, WindowsShells } from './windows-shells'

/**
 * The environment holds nothing but `PATH`, so a test decides by that alone which programs Bash
 * can find.
 */
const runBash = (code: string, helpers = {}, path = process.env.PATH) => {
  const input = buildSandboxStdinScript(code, 'bash', helpers)
  const { status, stdout } = spawnSync('/bin/bash', { input, encoding: 'utf8', env: { PATH: path } })
  return { status, stdout }
}

// Each row gives a title, the code, the exit code and the output. Rows with `head`, `grep -q` or
// `yes` run without `pipefail` and are judged at the end. In the row that prints 1 and then fails,
// the last pipeline leaves the codes 7 and 0: Bash itself reports 0, but the closing lines find
// the 7 and exit with it. A 141 there is passed over, as it only means that a reader had enough.
test.each([
  ['no code', '', 0, ''],
  ['code that reads its input', 'cat; echo end', 0, 'end\n'],
  ['a pipeline that begins with a failure', 'sh -c "exit 7" | cat', 7, ''],
  ['nothing that may only follow a success', 'sh -c "exit 7" | tail -n 1 && echo passed', 7, ''],
  ['what is left out when tests fail', 'if sh -c "exit 7" | cat; then echo passed; fi', 0, ''],
  ['a failure at the end, after a part of something', 'seq 99999 | head -n 1; sh -c "exit 7" | cat', 7, '1\n'],
  ['what follows a search that ends with its first match', 'seq 99999 | grep -q 7 && echo found', 0, 'found\n'],
  ['what follows a program that was told "yes"', 'yes | (read answer; echo $answer) && echo on', 0, 'y\non\n'],
  ['a pipeline that reads no more than it needs', 'seq 99999 | head -n 1 && echo on', 0, '1\non\n'],
  ['a condition that does not hold', 'if echo a | grep -q b; then echo yes; fi', 0, ''],
  ['an exit code', 'echo so far; exit 5; echo never', 5, 'so far\n'],
  ['code that ends with a comment', 'echo one # two', 0, 'one\n'],
])('bash runs %s', (_, code, status, stdout) => expect(runBash(code)).toEqual({ status, stdout }))

test('who has no Node gets ours, whatever its path and the arguments hold', () => {
  const code = `node -p 'process.argv[1]' "it's  <\\$5>"`
  expect(runBash(code, { node: process.execPath }, '/nowhere')).toEqual({ status: 0, stdout: "it's  <$5>\n" })
  expect(runBash(`printf %s ${shellQuote("it's `$x`\n")}`).stdout).toBe("it's `$x`\n")
})

// The folder is the whole path here, so `command -v node` finds this script and the function that
// would stand in for it is not defined.
test('people’s own Node stays theirs', () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-node-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'node'), '#!/bin/sh\necho theirs', { mode: 0o755 })
  expect(runBash('node --version', { node: process.execPath }, folder).stdout).toBe('theirs\n')
})

// `/usr/bin` keeps its first position when it comes again, and the empty entry after the last
// colon is dropped.
test('the folders of the login shell come after those that we were given', () =>
  expect(mergePaths('/usr/bin:/bin', '/opt/tools/bin:/usr/bin:')).toBe('/usr/bin:/bin:/opt/tools/bin'))

/** A Windows machine on which these programs work; `where` names what the system's search finds. */
function windows(programs: Record<string, string>, environment = {}, where: Record<string, string> = {}) {
  // Records the programs in the order of the probes, so that a test can tell a new search from a
  // remembered one.
  const asked: string[] = []
  const probe: Probe = async (program, [name = '']) => {
    asked.push(program)
    // A program listed with an empty text still works: it yields an empty buffer, whereas one that
    // isn't listed yields null.
    const answer = program.endsWith('where.exe') ? where[name] : programs[program]
    // Output of `wsl.exe` is encoded as UTF-16, so the detection of that encoding is tested too.
    return answer === undefined ? null : Buffer.from(answer, program.endsWith('wsl.exe') ? 'utf16le' : 'utf8')
  }
  return { asked, shells: new WindowsShells(probe, environment, () => 'C:\\work') }
}

const pwsh = 'C:\\Program Files\\PowerShell\\7\\pwsh.exe'
const old = 'C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe'
const git = 'D:\\Git'
const wsl = 'C:\\Windows\\System32\\wsl.exe'

// The columns are the programs that work, the environment, what `where.exe` answers and the
// expected kind and path. `E:\my.exe` comes out as `windows-powershell` because only the file name
// `pwsh.exe` makes the other kind.
test.each([
  [
    'what people chose',
    { 'E:\\my.exe': '', [pwsh]: '' },
    { PARLANE_POWERSHELL_PATH: 'E:\\my.exe' },
    {},
    'windows-powershell E:\\my.exe',
  ],
  [
    'the newest, when the chosen one does not work',
    { [pwsh]: '', [old]: '' },
    { PARLANE_POWERSHELL_PATH: 'E:\\my.exe' },
    {},
    `pwsh ${pwsh}`,
  ],
  [
    'what the system finds, but not in the current folder',
    { 'C:\\work\\pwsh.exe': '', 'D:\\pwsh.exe': '' },
    {},
    { 'pwsh.exe': 'C:\\work\\pwsh.exe\r\nD:\\pwsh.exe\r\n' },
    'pwsh D:\\pwsh.exe',
  ],
  ['the old one', { [old]: '' }, {}, {}, `windows-powershell ${old}`],
  ['none', {}, {}, {}, undefined],
])('PowerShell is %s', async (_, programs, environment, where, expected) => {
  const shell = await windows(
    programs as Record<string, string>,
    environment,
    where as Record<string, string>,
  ).shells.resolveWindowsPowerShell()
  expect(shell ? `${shell.kind} ${shell.cmd}` : undefined).toBe(expected)
})

// From `D:\Git\cmd\git.exe` the search tries `cmd\bash.exe` first, which doesn't work here, and
// then `bin\bash.exe`. In the last row the list of distributions holds only a byte order mark and
// white space, which counts as empty.
test.each([
  [
    'beside git',
    { [`${git}\\bin\\bash.exe`]: '' },
    { 'git.exe': `${git}\\cmd\\git.exe` },
    `git-bash ${git}\\bin\\bash.exe`,
  ],
  ['elsewhere', { 'D:\\bash.exe': '' }, { 'bash.exe': 'D:\\bash.exe' }, 'path-bash D:\\bash.exe'],
  [
    "the system's own",
    { 'C:\\Windows\\System32\\bash.exe': '' },
    { 'bash.exe': 'C:\\Windows\\System32\\bash.exe' },
    'wsl C:\\Windows\\System32\\bash.exe',
  ],
  ['that of an installed Linux', { [wsl]: '\uFEFFDebian\r\n' }, {}, `wsl ${wsl}`],
  ['none where Linux has no distribution', { [wsl]: '\uFEFF\r\n ' }, {}, undefined],
])('Bash is %s', async (_, programs, where, expected) => {
  const shell = await windows(
    programs as Record<string, string>,
    {},
    where as Record<string, string>,
  ).shells.resolveWindowsBash()
  expect(shell ? `${shell.kind} ${shell.cmd}` : undefined).toBe(expected)
})

test('shells are looked for once, and again when none was found or the surroundings change', async () => {
  const programs: Record<string, string> = {}
  const environment: NodeJS.ProcessEnv = {}
  // Both objects are handed over by reference, so the changes made further down reach the same
  // `WindowsShells`.
  const { asked, shells } = windows(programs, environment)
  expect(await shells.resolveWindowsPowerShell()).toBeNull()
  programs[pwsh] = ''
  // The second call comes while the first search still runs and joins it. The earlier null was not
  // kept, or the newly added program would stay unseen.
  const found = await Promise.all([shells.resolveWindowsPowerShell(), shells.resolveWindowsPowerShell()])
  expect(found).toEqual([expect.objectContaining({ cmd: pwsh }), expect.objectContaining({ cmd: pwsh })])
  const before = asked.length
  await shells.resolveWindowsPowerShell()
  expect(asked).toHaveLength(before)
  environment.PATH = 'D:\\new'
  await shells.resolveWindowsPowerShell()
  // A changed `PATH` makes a new key and so a new search. It asks just once, because `pwsh` is in
  // the first known place and answers at once.
  expect(asked).toHaveLength(before + 1)
})
