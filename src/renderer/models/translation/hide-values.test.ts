/*
 * Checks that hideValues lets plain words through, replaces the rest by numbers, and can restore
 * it.
 */
import { expect, test } from 'vitest'
import { sanitizeText } from '../../../shared/crash-reports/sanitize'
import { hideValues } from './hide-values'

// In the second case the path runs past its last slash to the next blank, so "b.txt" becomes a
// value of its own. A "{0}" already in the text is hidden like any value.
test.each([
  ["ENOENT: no such file, open '/home/ann/my letter.txt'", 'ENOENT: no such file, open {0}'],
  ['Cannot read /home/Ann Lee/tax papers/a b.txt now', 'Cannot read {0} {1} now'],
  ['Cannot read C:\\Users\\Ann Lee\\x.txt.', 'Cannot read {0}'],
  ['Incorrect API key provided: k9Zq-77aa-Wxyz. Try again!', 'Incorrect API key provided: {0}. Try again!'],
  ['The key hunter of ann@home.example is wrong', 'The key {0} of {1} is wrong'],
  ["Don't ask {0} twice (5 times is too many)", "Don't ask {0} twice (5 times is too many)"],
  ['the “secret plan” failed', 'the {0} failed'],
  ['Zugriff verweigert – größer geht’s nicht', 'Zugriff verweigert – größer geht’s nicht'],
])('of "%s" only words leave', (text, sent) => {
  const hidden = hideValues(text, ['hunter'])
  expect(hidden.sent).toBe(sent)
  // Cleaning comes before hiding, so the cleaned text returns, not the raw one.
  expect(hidden.putBack(sent)).toBe(sanitizeText(text))
})

test('a translation that has lost a value, or has one twice, is none', () => {
  const { putBack } = hideValues('From a@b.example to c@d.example')
  expect(putBack('Nach { 1 } von {0}')).toBe('Nach c@d.example von a@b.example')
  expect(putBack('Nach {1}')).toBeUndefined()
  // The count is right here; only the repeated number gives it away.
  expect(putBack('Nach {1} von {1}')).toBeUndefined()
})
