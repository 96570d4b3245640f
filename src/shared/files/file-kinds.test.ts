/*
 * Checks that a file's name alone decides support and refusal, and that the drop table covers each
 * extension the picker offers.
 */
import { expect, test } from 'vitest'
import { getFileAcceptConfig, getFileAcceptString, getUnsupportedFileType, isSupportedFile } from './file-kinds'

test.each([
  ['REPORT.PDF', true, null],
  ['report.numbers', true, null],
  ['clip.ts', true, 'video'], // As text it is welcome, whatever it holds.
  ['song.mp3', false, 'audio'],
  ['design.psd', false, 'image'],
  ['notes', false, null],
])('%s', (name, isSupported, refusedAs) => {
  expect([isSupportedFile(name), getUnsupportedFileType(name)]).toEqual([isSupported, refusedAs])
})

test('what can be picked can be dropped too', () => {
  const picked = getFileAcceptString()
  expect(picked).toMatch(/^\.pdf,\.docx,\.pptx,.*,\.epub,\.numbers$/)
  const dropped = new Set(Object.values(getFileAcceptConfig()).flat())
  // Only this direction holds: .jpg may be dropped, yet the picker's list lacks it.
  expect(picked.split(',').filter(extension => !dropped.has(extension))).toEqual([])
})
