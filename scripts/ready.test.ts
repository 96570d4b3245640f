/*
 * Runs the make-ready script as a process of its own in a throwaway project and judges it by what
 * it prints and how it exits. The PATH there holds only small shell scripts under names such as
 * npm and apt-get, so each test decides what the machine has and what it answers. The last test
 * calls the PATH helper directly.
 */
import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { withoutFoldersOfNpm } from './node.mjs'

/** On a machine with these programs and no others. The command only says which Node runs it. */
function run(command: string, programs: Record<string, string>, env: Record<string, string> = {}) {
  const root = mkdtempSync(join(tmpdir(), 'parlane-ready-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  // The script takes the folder above its own as the project, so this copy installs into the
  // temporary one.
  for (const file of ['scripts/ready.mjs', 'scripts/chromium.mjs', 'scripts/node.mjs', 'package-lock.json'])
    cpSync(file, join(root, file))
  const tell = "console.log('run by', process.execPath)"
  writeFileSync(join(root, 'scripts/commands.mjs'), `export const commands = { ${command}() { ${tell} } }`)
  const folder = join(root, 'programs')
  mkdirSync(folder)
  for (const [name, script] of Object.entries(programs)) {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}`, { mode: 0o755 })
  }
  return spawnSync(process.execPath, [join(root, 'scripts/ready.mjs'), command], {
    encoding: 'utf8',
    env: { PATH: folder, ...env },
  })
}

test('whoever lacks a browser learns it before any package is installed', () => {
  const { stdout, stderr, status } = run('start', { npm: 'echo npm was asked' })
  expect(stdout).toBe('')
  expect(stderr).toContain('Parlane draws its window with an installed browser.')
  expect(status).toBe(1)
})

// Empty output from `fc-list` means that the font is missing. Root reads on stdout that the
// packages are being installed, others read the advice to do it, so the names appear either way.
// `test` does not ask for fonts.
test.runIf(process.platform === 'linux').each([
  ['start', '', true],
  ['start', 'echo Some Chinese font', false],
  ['test', '', false],
])('%s, where the fonts for Chinese and emoji are "%s": they are brought: %s', (command, listFonts, isBrought) => {
  const { stdout } = run(command, { 'apt-get': '', 'fc-list': listFonts, npm: '' }, { PARLANE_BROWSER: 'chromium' })
  for (const font of ['fonts-noto-cjk', 'fonts-noto-color-emoji']) expect(stdout.includes(font)).toBe(isBrought)
})

test.runIf(process.platform === 'linux').each([
  ['the Node that comes with the packages runs everything', 'echo "ours runs $1 $2"', /ours runs \S+ready.mjs start/],
  ['one that fails on this machine leaves the installed one its place', 'exit 127', `run by ${process.execPath}`],
])('%s', (_, ours, printed) => {
  const name = `node_modules/node-linux-${process.arch}/bin`
  // The fake npm brings a fake Node. Its tools have full paths because the PATH lacks them, and
  // the single quotes keep `$1` and `$2` for the moment when that Node runs.
  const npm = `/bin/mkdir -p ${name}; echo '#!/bin/sh\n${ours}' > ${name}/node; /bin/chmod +x ${name}/node`
  const { stdout } = run('start', { npm, 'fc-list': 'echo A font' }, { PARLANE_BROWSER: 'chromium' })
  expect(stdout).toMatch(printed)
})

test('the folders that npm puts before people’s own are not theirs', () => {
  const path = ['/program/node_modules/.bin', '/npm/node-gyp-bin', '/usr/bin', '/bin'].join(delimiter)
  expect(withoutFoldersOfNpm(path)).toBe(['/usr/bin', '/bin'].join(delimiter))
  expect(withoutFoldersOfNpm('/usr/bin')).toBe('/usr/bin')
})
