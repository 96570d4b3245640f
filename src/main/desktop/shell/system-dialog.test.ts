/*
 * Runs three dialogs as if on Windows, with a shell script named `powershell` that records the
 * command it was given. A file name full of PowerShell syntax must appear there only in Base64,
 * and decode to exactly the same text.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { chooseDirectory } from './choose-directory'
import { chooseSavePath } from './choose-save-path'
import { showProblem } from './show-problem'

const folder = mkdtempSync(join(tmpdir(), 'parlane-dialogs-'))
const asked = join(folder, 'asked')
// Like the real one it takes all that follows "-Command" for one script.
const program = `#!/bin/sh\nwhile [ "$1" != -Command ]; do shift; done\nshift\necho "$*" > ${asked}.new\nmv ${asked}.new ${asked}\necho 'C:\\a'\n`
writeFileSync(join(folder, 'powershell'), program, { mode: 0o755 })
vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
/**
 * Kept whole, as `process.platform` cannot be restored by a plain assignment.
 */
const system = Object.getOwnPropertyDescriptor(process, 'platform') ?? {}
afterAll(() => {
  Object.defineProperty(process, 'platform', system)
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test.each([
  ['for saving a file', (text: string) => chooseSavePath('Save File', text)],
  ['for a folder', chooseDirectory],
  ['about a problem', showProblem],
])('on Windows no text of a dialog %s is run', async (_, show) => {
  Object.defineProperty(process, 'platform', { value: 'win32' })
  // The record of the case before would end the wait below too early.
  rmSync(asked, { force: true })
  // Holds a subexpression, a straight quote and a curly one, which PowerShell also takes for the
  // end of a quoted text.
  const name = "a$(calc)'; calc; ’.txt"
  await show(name)
  // `showProblem` returns once its program has started, so the record may come later. The script
  // renames it into place, so it is never read half written.
  const script = await vi.waitUntil(() => {
    try {
      return readFileSync(asked, 'utf8')
    } catch {
      return undefined // not yet
    }
  })
  expect(script).not.toContain('calc')
  const texts = [...script.matchAll(/FromBase64String\('([^']*)'\)/g)].map(
    ([, text = '']) => `${Buffer.from(text, 'base64')}`,
  )
  expect(texts).toContain(name)
})
