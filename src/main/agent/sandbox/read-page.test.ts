/*
 * Writes small texts to a real file and checks which lines readPage returns, how it numbers them
 * and how it counts the whole file. All cases go through one helper, which overwrites the same
 * file and asks for the first 500 lines unless a case says otherwise.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { withOpenFile } from '../../documents/files/with-open-file'
import { readPage } from './read-page'

const folder = mkdtempSync(join(tmpdir(), 'parlane-read-'))
afterAll(() => rmSync(folder, { recursive: true }))

async function read(text: string, window = {}) {
  const path = join(folder, 'text')
  writeFileSync(path, text)
  return withOpenFile(path, file => readPage(file, { startLine: 1, limit: 500, ...window }))
}

// A read stream hands out 65,536 bytes at a time by default: 65,535 letters and "\r" fill the
// first piece, and "\n" opens the second. Counted as two breaks, they would make three lines
// instead of two.
test.each([
  ['an empty file', '', {}, { content: '', startLine: 1, endLine: 0, totalLines: 0 }],
  [
    'every kind of line end',
    'a\r\nb\rc\n\u2028d\n',
    {},
    { content: 'a\nb\nc\n\u2028d', startLine: 1, endLine: 4, totalLines: 4 },
  ],
  [
    'some lines',
    '1\n2\n\n4\n5',
    { startLine: 2, limit: 2 },
    { content: '2\n', startLine: 2, endLine: 3, totalLines: 5 },
  ],
  [
    'a line end between two pieces of the file',
    `${'x'.repeat(65_535)}\r\ny`,
    { startLine: 2 },
    { content: 'y', startLine: 2, endLine: 2, totalLines: 2 },
  ],
  ['a long line', 'x'.repeat(5000), {}, { content: `${'x'.repeat(1997)}...`, startLine: 1, endLine: 1, totalLines: 1 }],
  [
    'a line that just fits',
    'x'.repeat(2000),
    {},
    { content: 'x'.repeat(2000), startLine: 1, endLine: 1, totalLines: 1 },
  ],
])('reads %s', async (_, text, window, expected) => expect(await read(text, window)).toEqual(expected))

test('gives no more than a model should get at once, and still counts all lines', async () => {
  // The limit equals the number of lines, so only the size cuts: 2 + 11,249 × 4 = 44,998 bytes fit
  // into 45,000, and one more line would not.
  const { content, totalLines } = await read('"\n'.repeat(30_000), { limit: 30_000 })
  expect(totalLines).toBe(30_000)
  expect(content.split('\n')).toHaveLength(11_250) // each takes four bytes as JSON, the first one two
})

test('lines beyond the end are told', () =>
  expect(read('1\n2\n3', { startLine: 5 })).rejects.toThrow('Offset 5 is beyond end of file (3 lines total)'))
