// Files that are read as text while the program runs: good ones, and such that would harm it.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { makePdf } from '../services/make-pdf'
import { sampleTexts, writeSampleFiles } from '../services/sample-files'
import { type Program, startProgram } from './program'

let program: Program
const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))

beforeAll(async () => {
  program = await startProgram()
})
afterAll(async () => {
  await program?.stop()
  rmSync(folder, { recursive: true })
})

/**
 * The page function takes a single argument, so the whole call travels as one array and is spread
 * again inside the page.
 */
const ask = (...call: unknown[]) =>
  program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)

const parse = async (filePath: string, parseId?: string) =>
  JSON.parse(await ask('parseFileLocally', JSON.stringify({ filePath, parseId })))

// The greedy file holds one '[' and then 25 million times '<<>>' (100,000,000 bytes, four for
// each). Its bracket is never closed, so everything read after it has to be kept.
test('files of every kind are read, also while one fills the memory, which fails alone', async () => {
  const greedy = join(folder, 'greedy.pdf')
  writeFileSync(greedy, makePdf([], { commands: Buffer.concat([Buffer.from('['), Buffer.alloc(100_000_000, '<<>>')]) }))
  // Not awaited here: the samples have to be read while this one is still under way.
  const failed = parse(greedy)
  const paths = await writeSampleFiles(folder)
  const read = await Promise.all(Object.values(paths).map(path => parse(path)))
  // Results are compared by position, so writeSampleFiles and sampleTexts must list the files in
  // the same order, with nest.py last for the at(-1) below.
  const wanted = Object.values(sampleTexts).map(text => ({ isSupported: true, text: expect.stringContaining(text) }))
  expect(read).toEqual(wanted)
  expect(await failed).toEqual({ isSupported: false })
  const storing = { filePath: paths['nest.py'], storeAs: 'file:nest' }
  const stored = JSON.parse(await ask('parseFileLocally', JSON.stringify(storing)))
  expect(stored).toEqual({ ...wanted.at(-1), isStored: true })
  expect(await ask('getStoreBlob', 'file:nest')).toBe(stored.text)
})

test('files that nobody wants any more make room for others at once', async () => {
  const slow = join(folder, 'slow.pdf')
  // Blanks alone draw no text, so each of these takes long and yields nothing.
  writeFileSync(slow, makePdf([], { commands: Buffer.alloc(400_000_000, ' ') }))
  const ids = ['1', '2', '3', '4', '5', '6']
  const left = ids.map(id => parse(slow, id))
  const { 'nest.py': next } = await writeSampleFiles(folder)
  // Asked for behind six slow files, and before any of them is cancelled.
  const waiting = parse(next)
  for (const id of ids) await ask('parser:cancel-local-parse', id)
  expect(await waiting).toMatchObject({ isSupported: true })
  // Read to its end, such a file would be one without a text.
  expect(await Promise.all(left)).toEqual(ids.map(() => ({ isSupported: false })))
})
