/*
 * Runs a real login Bash against a throwaway home folder, whose `.bash_profile` each test writes
 * to make the shell chatty, stuck or failing. Two tests read directly; only the last goes through
 * the shared reading, which the module keeps once it has succeeded.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getLoginShellEnvironment, readLoginShellEnvironment } from './login-shell'

let home = ''
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
  // Bash looks for its profile in `HOME`, so the tester's own files stay out of it.
  vi.stubEnv('HOME', home)
  vi.stubEnv('SHELL', '/bin/bash')
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

const writeProfile = (text: string) => writeFileSync(join(home, '.bash_profile'), text)

test('what people set in the files of their shell arrives as they wrote it, whatever their shell prints', async () => {
  writeProfile(`
    echo "Welcome!"; echo "to=day"
    export PATH="/opt/tools:$PATH" LINES_OF_KEY=$'one\\ntwo=2' SIGNS='a=b "c" ü'
    greet() {
      echo hi
    }
    export -f greet
    sleep 3 & # holds the output open
    trap 'echo Bye' EXIT`)
  // Settles at the second mark, without waiting for the `sleep` that still holds the output open.
  const variables = await readLoginShellEnvironment()
  expect(variables).toMatchObject({ HOME: home, LINES_OF_KEY: 'one\ntwo=2', SIGNS: 'a=b "c" ü' })
  expect(variables.PATH).toMatch(/^\/opt\/tools:/)
  // A shell that gets half a function complains about it on every start.
  expect(execFileSync('/bin/bash', ['-c', 'greet'], { env: variables, encoding: 'utf8' })).toBe('hi\n')
})

test('a shell that waits for ever is ended, with what it started, which can still clean up', async () => {
  writeProfile(`bash -c 'trap "sleep .3; rm ~/lock" EXIT; touch ~/lock; sleep 4003.1; true'`)
  await expect(readLoginShellEnvironment(500)).rejects.toThrow('/bin/bash did not start within 500 ms')
  // The odd duration makes this one `sleep` recognisable among all processes of the machine.
  await expect.poll(() => execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' })).not.toContain('4003.1')
  // The lock goes only if the inner shell had the 0.3 seconds that its trap needs.
  expect(existsSync(join(home, 'lock'))).toBe(false)
})

test('a shell that fails is asked again by the next who asks; one that answered, never', async () => {
  writeProfile('echo x >> ~/starts; exit 3')
  await expect(getLoginShellEnvironment()).rejects.toThrow('/bin/bash ended and named no environment')
  writeProfile('echo x >> ~/starts')
  const [first, second] = await Promise.all([getLoginShellEnvironment(), getLoginShellEnvironment()])
  expect(await getLoginShellEnvironment()).toBe(first)
  expect(second).toBe(first)
  // Two starts for four calls: the failed one, and one shared by the other three.
  expect(readFileSync(join(home, 'starts'), 'utf8')).toBe('x\nx\n')
})
