/*
 * Checks how the address of a link becomes a path, or nothing where it leads elsewhere.
 */
import { expect, test } from 'vitest'
import { parseFilePath } from './named-files'

// An address with file: stays encoded, and a % that can't be decoded stays as written.
test.each([
  ['src/a%20b.js', 'src/a b.js'],
  ['src/tides.js:12:3', 'src/tides.js'],
  ['/home/ann/a.md#top', '/home/ann/a.md'],
  ['C:/notes/a.md', 'C:/notes/a.md'],
  ['file:///home/ann/a%20b.md?x', 'file:///home/ann/a%20b.md'],
  ['50%.txt', '50%.txt'],
  ['//evil.example/a.txt', undefined],
  ['vscode://file/a.txt', undefined],
  ['?query', undefined],
])('the link %s names the file %s', (href, path) => expect(parseFilePath(href)).toBe(path))
