import { expect, test } from 'vitest'
import { isValidShortcut, normalizeShortcut } from './global-shortcuts'

test.each([
  ['mod+backquote', 'CommandOrControl+`', true],
  ['option+Space', 'Alt+Space', true],
  ['Alt+`', 'Alt+`', true],
  ['mod+shift', 'CommandOrControl+shift', false],
  ['', '', false],
])('"%s" is "%s" to the system', (shortcut, expected, valid) => {
  expect(normalizeShortcut(shortcut)).toBe(expected)
  expect(isValidShortcut(expected)).toBe(valid)
})
