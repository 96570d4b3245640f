import { spawnSync } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

/** On a machine with these programs and no others. */
function run(command: string, programs: Record<string, string>, env: Record<string, string> = {}) {
  const root = mkdtempSync(join(tmpdir(), 'parlane-ready-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  for (const file of ['scripts/ready.mjs', 'scripts/chromium.mjs', 'package-lock.json']) cpSync(file, join(root, file))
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

test.runIf(process.platform === 'linux').each([
  ['start', '', true],
  ['start', 'echo Some Chinese font', false],
  ['test', '', false],
])('%s, where the Chinese fonts are "%s": one is brought: %s', (command, listFonts, isBrought) => {
  const { stdout } = run(command, { 'apt-get': '', 'fc-list': listFonts, npm: '' }, { PARLANE_BROWSER: 'chromium' })
  expect(stdout.includes('fonts-noto-cjk')).toBe(isBrought)
})
