import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { executeScript } from './run-script'

const folder = mkdtempSync(join(tmpdir(), 'parlane-scripts-'))
const root = join(folder, 'skills')
beforeAll(() => {
  mkdirSync(join(root, 'pdf', 'scripts'), { recursive: true })
  const write = (path: string, code: string) => writeFileSync(path, `#!/bin/sh\n${code}\n`, { mode: 0o755 })
  write(join(folder, 'outside.sh'), 'echo outside')
  write(join(root, 'pdf', 'scripts', 'run.sh'), 'echo "$1 $SKILL_DIR $SECRET"; pwd; echo failed >&2; exit 3')
  symlinkSync(join(folder, 'outside.sh'), join(root, 'pdf', 'scripts', 'link.sh'))
})
afterAll(() => rmSync(folder, { recursive: true }))

test('a script gets its arguments and its skill’s folder, and none of the program’s environment', async () => {
  process.env.SECRET = 'secret'
  expect(await executeScript(root, { skillName: 'pdf', scriptName: 'run.sh', args: ['a; b'] })).toEqual({
    success: false,
    stdout: `a; b ${root}/pdf \n${root}/pdf/scripts\n`,
    stderr: 'failed\n',
    exitCode: 3,
  })
})

test.each([
  ['pdf', '../run.sh', 'Invalid script name: path traversal not allowed'],
  ['..', 'run.sh', 'Invalid skill name: path traversal not allowed'],
  ['pdf', 'link.sh', 'Script path escapes skills directory'],
  ['pdf', 'gone.sh', 'Script not found: gone.sh'],
  ['', 'run.sh', 'Skill name and script name are required'],
])('of "%s" the script "%s" does not run', async (skillName, scriptName, stderr) => {
  expect(await executeScript(root, { skillName, scriptName })).toMatchObject({ success: false, stdout: '', stderr })
})
