/*
 * Checks that new tokens pass the validity test and differ, and that invalid ones are dropped when
 * tokens are combined or read from a stored list.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  combineMemoryStateTokens,
  createMemoryStateToken,
  isMemoryStateToken,
  parseCopilotMemoryStateTokens,
} from './memory-state-token'

afterEach(() => vi.unstubAllGlobals())

test.each(['with', 'without'])('new tokens are valid and differ %s a source of random ids', source => {
  // An empty object has no randomUUID, which forces the fallback; its counter keeps two tokens of
  // the same millisecond apart.
  if (source === 'without') vi.stubGlobal('crypto', {})
  const tokens = [createMemoryStateToken(), createMemoryStateToken()]
  expect(tokens.every(isMemoryStateToken)).toBe(true)
  expect(new Set(tokens).size).toBe(2)
})

test.each([
  ['a1', 'b-2', 'a1:b-2'],
  ['a1', undefined, 'a1:'],
  ['x'.repeat(129), 'b', ':b'],
  ['a b', '', ''],
])('%s and %s make "%s"', (copilot, global, combined) =>
  expect(combineMemoryStateTokens(copilot, global)).toBe(combined),
)

test('the last valid token of a copilot counts, at the place of its first', () => {
  const stored = [
    { id: 'a', token: 't1' },
    null,
    { id: 'b', token: 't2' },
    { id: 'a', token: 't3' },
    { id: 'b', token: 'no token' },
    { token: 't4' },
  ]
  // Setting "a" again keeps its first place in the map. "no token" contains a space, so "b" keeps
  // t2.
  expect(parseCopilotMemoryStateTokens(stored)).toEqual([
    { id: 'a', token: 't3' },
    { id: 'b', token: 't2' },
  ])
  expect(parseCopilotMemoryStateTokens({ 0: stored[0] })).toEqual([])
})
