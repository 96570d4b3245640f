/*
 * Checks that reports of failed files carry only coarse facts, such as a known extension, a size
 * range or an error type. The sample errors have a path as their message, so that anything taken
 * over from it would show.
 */
import { expect, test } from 'vitest'
import {
  createSafeReportedError,
  getFileSizeBucket,
  getSafeErrorType,
  getSafeFileExtension,
  getStorageEstimateBucket,
} from './report-failure'

const named = (name: string) => Object.assign(new Error('/home/me/diary.pdf'), { name })

// A limit belongs to the range above it: 102,400 is 100 * 1024 and no longer "under_100_kb". What
// follows a dot is told only if it is a known extension, so "Smith" becomes "none".
test.each([
  [getSafeFileExtension('My diary.PDF'), 'pdf'],
  [getSafeFileExtension('diary'), 'none'],
  [getSafeFileExtension('diary.'), 'none'],
  [getSafeFileExtension('Letter to Dr.Smith'), 'none'],
  [getSafeFileExtension('diary.JPG'), 'jpg'],
  [getSafeFileExtension('diary.heic'), 'heic'],
  [getFileSizeBucket(102_399), 'under_100_kb'],
  [getFileSizeBucket(102_400), '100_kb_to_1_mb'],
  [getFileSizeBucket(52_428_800), 'over_50_mb'],
  [getStorageEstimateBucket(undefined), 'unknown'],
  [getStorageEstimateBucket(0), 'under_100_mb'],
  [getSafeErrorType(named('TypeError')), 'TypeError'],
  [getSafeErrorType(named('diary: secret')), 'unknown'],
  [getSafeErrorType('diary'), 'string'],
])('%s', (told, expected) => expect(told).toBe(expected))

test('a report says where it happened, and nothing of the file', () => {
  const { message, stack } = createSafeReportedError(named('Error'), 'file_preprocess_failed')
  expect(message).toBe('file_preprocess_failed')
  // The frames of the stack stay useful, but its first line must hold the code in place of the
  // original message.
  expect(stack).toMatch(/^Error: file_preprocess_failed\n\s+at /)
  expect(stack).not.toContain('diary')
})
