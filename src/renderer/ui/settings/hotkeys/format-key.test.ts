/*
 * Checks how the keys of a shortcut are named on each system, including mixed case and a system
 * without a name of its own, where the key stays as written.
 */
import { expect, test } from 'vitest'
import { formatKey } from './format-key'

test.each([
  ['mod+shift+n', 'Windows', 'Ctrl Shift N'],
  ['mod+shift+n', 'Mac', '⌘ Shift N'],
  ['Alt+`', 'Mac', '⌥ `'],
  ['Command+Enter', 'Windows', 'Ctrl ⏎'],
  ['Command+Enter', 'Linux', 'Super ⏎'],
  ['meta+1-9', 'Unknown', 'meta 1-9'],
] as const)('"%s" on %s is %s', (shortcut, system, shown) => {
  expect(
    shortcut
      .split('+')
      .map(key => formatKey(key, system))
      .join(' '),
  ).toBe(shown)
})
