/*
 * Pins down which paths name a chat: everything after the prefix counts, further slashes included,
 * "new" excepted.
 */
import { expect, test } from 'vitest'
import { getSessionIdFromPathname } from './session-path'

test.each([
  ['/session/abc', 'abc'],
  ['/session/abc/x', 'abc/x'],
  ['/session/', undefined],
  ['/session/new', undefined],
  ['/sessions/abc', undefined],
])('%s leads to chat %s', (path, id) => expect(getSessionIdFromPathname(path)).toBe(id))
