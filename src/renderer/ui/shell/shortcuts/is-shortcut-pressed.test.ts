/*
 * Checks modifiers and key against a shortcut, with `isMac` handed in so that the outcome does not
 * depend on the machine.
 */
import { expect, test } from 'vitest'
import { isShortcutPressed } from './is-shortcut-pressed'

/**
 * All four are spelled out because each is compared strictly, and a missing one would not equal
 * false.
 */
const none = { ctrlKey: false, metaKey: false, altKey: false, shiftKey: false }
const ctrl = { ...none, ctrlKey: true }
const shiftN = { key: 'N', code: 'KeyN', shiftKey: true }

// The last two columns are `isMac` and the outcome. "q" on `KeyA` counts as "q", being Latin,
// while "&" on `Digit1` counts as "1", since digits go by their place.
test.each([
  ['its keys on Linux', 'mod+shift+n', { ...ctrl, ...shiftN }, false, true],
  ['its keys on a Mac', 'mod+shift+n', { ...none, ...shiftN, metaKey: true }, true, true],
  ['Control in place of Command', 'mod+shift+n', { ...ctrl, ...shiftN }, true, false],
  ['one modifier too many', 'mod+shift+n', { ...ctrl, ...shiftN, altKey: true }, false, false],
  ['one modifier too few', 'Mod+Shift+N', { ...ctrl, key: 'n', code: 'KeyN' }, false, false],
  ['a Russian keyboard', 'mod+k', { ...ctrl, key: 'л', code: 'KeyK' }, false, true],
  ['an Arabic keyboard', 'mod+k', { ...ctrl, key: 'ن', code: 'KeyK' }, false, true],
  ['a Latin letter that lies elsewhere', 'mod+a', { ...ctrl, key: 'q', code: 'KeyA' }, false, false],
  ['a digit that needs Shift on its keyboard', 'mod+1', { ...ctrl, key: '&', code: 'Digit1' }, false, true],
  ['no shortcut at all', '', { ...none, key: '', code: '' }, false, false],
])('%s', (_, shortcut, event, isMac, pressed) => expect(isShortcutPressed(event, shortcut, isMac)).toBe(pressed))
