/*
 * Holds the hand-made UTF-8 count against Node's Buffer.
 */
import { expect, test } from 'vitest'
import { getContentStats } from './attachment-texts'

// '🙂🙂' has 4 code units, 8 bytes.
test.each(['', 'plain\n', 'Zoë\r\n', '日本語', '🙂🙂', 'é日🙂x'])('%o is as long as on disk', text =>
  expect(getContentStats(text).byteLength).toBe(Buffer.byteLength(text)),
)
