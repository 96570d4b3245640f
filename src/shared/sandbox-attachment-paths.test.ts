/*
 * Checks that attachment paths are stable, stay in their folder and keep uploads apart.
 */
import { expect, test } from 'vitest'
import {
  sandboxAttachmentFingerprint,
  sandboxAttachmentIdentity,
  sandboxAttachmentParsedRelPath,
  sandboxAttachmentRelPath,
} from './sandbox-attachment-paths'

// Fixed values catch a change of the hash, which would move the folders of existing identities.
test.each([
  ['', '811c9dc51f2b'],
  ['abc', '1a47e90b9bb5'],
])('the fingerprint of "%s" is %s in every process', (text, fingerprint) => {
  expect(sandboxAttachmentFingerprint(text)).toBe(fingerprint)
})

// Only the last path segment is kept. An empty one or `..` becomes `file`, while control
// characters inside a name become underscores.
test.each([
  ['C:\\Users\\me\\notes.txt', 'notes.txt'],
  ['../../etc/passwd', 'passwd'],
  ['a folder/', 'file'],
  ['..', 'file'],
  ['   ', 'file'],
  ['\u0001\u0002', '__'],
  ['two\tcolumns .csv', 'two_columns .csv'],
])('a file named %j never leaves its folder', (name, safe) => {
  // Without an identity there is no folder, just the cleaned name.
  expect(sandboxAttachmentRelPath(name, '')).toBe(safe)
  expect(sandboxAttachmentRelPath(name, 'abc')).toBe(`attachments/1a47e90b9bb5/${safe}`)
})

test('two uploads of one name lie apart, each with its text beside it', () => {
  // The identities are `raw`, `text` and `old`: the raw key wins over the text's, and the id comes
  // last.
  const places = [{ rawStorageKey: 'raw', storageKey: 'text' }, { storageKey: 'text' }, { id: 'old' }].map(file =>
    sandboxAttachmentRelPath('data.csv', sandboxAttachmentIdentity(file)),
  )
  expect(new Set(places).size).toBe(3)
  expect(places[0]).toBe(`attachments/${sandboxAttachmentFingerprint('raw')}/data.csv`)
  expect(sandboxAttachmentParsedRelPath('a/data.csv')).toBe('a/data.csv_parsed.txt')
})
