/*
 * Checks whether a data folder may be opened when a link in it names the browser that had it last,
 * and what becomes of that link. Each case puts shell scripts in the place of `df` and `zenity`,
 * leaves a link in a fresh folder, and runs `mayUseFolder`, then `previousBrowserEnded` if the
 * answer was yes. The stubbed question writes its arguments to a file, which shows whether people
 * were asked.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { mayUseFolder, previousBrowserEnded, profileOf } from './previous-browser'

let userData: string
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'parlane-browser-'))
  mkdirSync(profileOf(userData))
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(userData, { recursive: true, force: true })
})

/** Takes the place of a program of the system. */
function installProgram(name: string, script: string) {
  const folder = join(userData, 'programs')
  // Runs twice in a test, and without `recursive` the second call would throw.
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
}

/**
 * Linux gives no process a number this high, so the wait for the earlier browser ends at once.
 */
const leaveLink = (computer: string) => symlinkSync(`${computer}-99999999`, join(profileOf(userData), 'SingletonLock'))
/**
 * The link points at nothing: `existsSync` would follow it and say false even while it is there.
 */
const isLinkThere = () => lstatSync(join(profileOf(userData), 'SingletonLock'), { throwIfNoEntry: false }) !== undefined

test.runIf(process.platform === 'linux').each([
  ['an earlier name of this computer', 'old-name', 'echo "Filesystem\n/dev/sda1"', 'exit 1', true, false],
  ['another computer, which people know to be off', 'other', 'exit 1', 'echo "$*" > "$ASKED"', true, true],
  ['another computer, which may be at work', 'other', 'exit 1', 'echo "$*" > "$ASKED"; exit 1', false, true],
  ['this computer', hostname(), 'exit 1', 'exit 1', true, false],
])('a folder whose last browser names %s', async (_, computer, listDisks, answer, mayUse, isAsked) => {
  const asked = join(userData, 'asked')
  vi.stubEnv('ASKED', asked)
  installProgram('df', listDisks)
  installProgram('zenity', answer)
  leaveLink(computer)
  expect(await mayUseFolder(userData)).toBe(mayUse)
  expect(existsSync(asked) && readFileSync(asked, 'utf8').includes(`"${computer}"`)).toBe(isAsked)
  if (!mayUse) return
  await previousBrowserEnded(userData)
  expect(isLinkThere()).toBe(computer === hostname()) // the browser itself replaces one with its own name
})
