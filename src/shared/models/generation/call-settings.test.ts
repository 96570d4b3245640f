/*
 * Checks which output limits survive `sanitizeCallSettings`.
 */
import { expect, test } from 'vitest'
import { sanitizeCallSettings } from './call-settings'

test.each([
  [undefined, true],
  [1, true],
  [0, false],
  [2.5, false],
  [-1, false],
  [Number.NaN, false],
])('an output limit of %s is sent: %s', (maxOutputTokens, sent) => {
  const settings = { temperature: 1, maxOutputTokens }
  // `toEqual` passes over undefined keys, and a refused limit leaves one behind.
  expect(sanitizeCallSettings(settings)).toEqual(sent ? settings : { temperature: 1 })
})
