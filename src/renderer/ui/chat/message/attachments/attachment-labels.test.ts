/*
 * Tables of inputs and expected words for the helpers that label attachment cards, run with the
 * real `translate`.
 */
import { expect, test } from 'vitest'
import { translate } from '../../../../locales/translate'
import {
  formatAttachmentSize,
  getFileTypeLabel,
  getParserTypeLabel,
  getProgressValue,
  isTakingLong,
} from './attachment-labels'

test.each([
  [undefined, ''],
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1.00 KB'],
  [1048576, '1.00 MB'],
])('%s bytes read "%s"', (bytes, text) => expect(formatAttachmentSize(bytes)).toBe(text))

// The piece after the last dot of "odd." is empty, so the part of the media type after its slash
// steps in. For "text/" that part is empty as well, and the whole type is what remains.
test.each([
  ['a.tar.gz', 'x/y', 'GZ'],
  ['notes', undefined, 'NOTES'],
  ['odd.', 'text/plain', 'PLAIN'],
  ['odd.', 'text/', 'TEXT/'],
  ['odd.', undefined, ''],
])('the kind of "%s" (%s) is "%s"', (name, type, label) => expect(getFileTypeLabel(name, type)).toBe(label))

test.each([
  ['local', 'Parser: Local · No points consumed'],
  ['mineru', 'Parser: MinerU'],
  ['sandbox-raw', undefined],
])('the parser "%s" is called "%s"', (type, label) => expect(getParserTypeLabel(type, translate)).toBe(label))

// A total of 0 gives undefined instead of a division by zero, and 12 of 10 comes to 120, which is
// cut to 100.
test.each([
  [3, 0, undefined],
  [undefined, 10, undefined],
  [0, 10, 0],
  [1, 3, 33],
  [12, 10, 100],
])('%s of %s chunks are %s percent', (embedded, total, percent) =>
  expect(getProgressValue(embedded, total)).toBe(percent),
)

test('half a minute is long', () => {
  // `ago &&` hands undefined and 0 on as they are, so both stand for a missing start. The second
  // to either side of the limit of 30 leaves room for the time between the two readings of the
  // clock.
  expect([undefined, 0, 29_000, 31_000].map(ago => isTakingLong(ago && Date.now() - ago))).toEqual([
    false,
    false,
    false,
    true,
  ])
})
