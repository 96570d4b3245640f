/*
 * Exercises the store of sandbox failures on a fake clock and in a real temporary folder. Failures
 * go in through one helper and are used up through another, both built on one sample call, so a
 * test names only what differs from it. The store lives in the module and outlasts a test, which
 * is why it is emptied after each one.
 */
import { mkdirSync, mkdtempSync, realpathSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  clearFailedCommandRetries,
  consumeFailedCommandRetry,
  recordFailedSandboxCommand,
  resolveFailedCommandRetry,
} from './failed-commands'

/**
 * Its links are followed first, because a retry compares the real path of its folder with
 * `canonicalCwd`; a temporary folder reached through a link would never match.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-failed-')))
afterAll(() => rmSync(base, { recursive: true }))
const call = { sessionId: 'one', command: 'npm test', cwd: base, shell: 'bash' }
const fail = (more = {}) => recordFailedSandboxCommand({ ...call, canonicalCwd: base, ...more })
/**
 * Gives true or the error text, so that one expectation covers both outcomes.
 */
const consume = (retryOf: string, more = {}) => {
  const result = consumeFailedCommandRetry({ ...call, retryOf, ...more })
  return result.valid || result.error
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  clearFailedCommandRetries()
})

const gone = expect.stringContaining('unavailable, expired, or already consumed')
const different = expect.stringContaining('must match the failed call')

test('a failure allows the same command once, in the same place and session, for half an hour', () => {
  const id = fail()
  expect(consume(id, { command: 'npm test ' })).toEqual(different)
  expect(consume(id, { shell: 'powershell' })).toEqual(different)
  expect(consume(id, { cwd: tmpdir() })).toEqual(different)
  expect(consume(id, { sessionId: 'two' })).toEqual(gone)
  // One millisecond short of the limit, the age of 1,799,999 still counts as fresh. The refused
  // attempts above have used nothing up.
  vi.advanceTimersByTime(30 * 60_000 - 1)
  expect(consume(id)).toBe(true)
  expect(consume(id)).toEqual(gone)

  const late = fail()
  vi.advanceTimersByTime(30 * 60_000)
  expect(consume(late)).toEqual(gone)
})

test('a folder that was replaced meanwhile is another place', () => {
  const cwd = join(base, 'project')
  mkdirSync(cwd)
  const id = fail({ cwd, canonicalCwd: cwd })
  // With the folder gone, looking up its real path throws, which counts as no match.
  renameSync(cwd, join(base, 'old'))
  expect(consume(id, { cwd })).toEqual(different)
  // The path exists again but now leads to `old`, while the record holds `project`.
  symlinkSync(join(base, 'old'), cwd)
  expect(consume(id, { cwd })).toEqual(different)
})

test('each session keeps its latest 64 failures, and an unnamed retry means the latest of its own', () => {
  const other = fail({ sessionId: 'two' })
  // The 65th failure pushes out the first of session "one" only; the older one of session "two"
  // stays, since each session is counted by itself.
  const [first = '', second = '', ...rest] = Array.from({ length: 65 }, () => fail())
  expect(consume(first)).toEqual(gone)
  expect(consume(second)).toBe(true)
  expect(resolveFailedCommandRetry(call)).toEqual({ valid: true, retryOf: rest.at(-1) })
  expect(resolveFailedCommandRetry({ ...call, sessionId: 'two' })).toEqual({ valid: true, retryOf: other })
  clearFailedCommandRetries('one')
  expect(resolveFailedCommandRetry(call)).toMatchObject({ valid: false })
  expect(consume(other, { sessionId: 'two' })).toBe(true)
})
