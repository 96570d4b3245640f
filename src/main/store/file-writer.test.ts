import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { FileWriter } from './file-writer'

let folder: string
let files: FileWriter

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  files = new FileWriter()
})

test('of the writes that wait only the latest is done, and it answers for all', async () => {
  const path = join(folder, 'new folder', 'file')
  const written: string[] = []
  const write = (text: string) =>
    files.write(path, () => {
      written.push(text)
      return text
    })
  const first = write('0')
  await Promise.resolve().then(() => {}) // the first write has begun
  await Promise.all([first, ...Array.from({ length: 50 }, (_, index) => write(`${index + 1}`))])
  expect(written).toEqual(['0', '50'])
  expect(readFileSync(path, 'utf8')).toBe('50')
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('a failed write fails its call, keeps the old text, leaves nothing behind and stops nothing', async () => {
  const path = join(folder, 'file')
  await files.write(path, () => 'old')
  const failing = files.write(path, () => {
    throw new Error('unwritable')
  })
  await expect(failing).rejects.toThrow('unwritable')
  expect(readFileSync(path, 'utf8')).toBe('old')

  mkdirSync(join(folder, 'taken', 'inside'), { recursive: true })
  await expect(files.write(join(folder, 'taken'), () => 'text')).rejects.toThrow()
  await files.write(path, () => 'new')
  expect(readFileSync(path, 'utf8')).toBe('new')
  expect(readdirSync(folder).sort()).toEqual(['file', 'taken'])
})

test('a removal waits for the write before it', async () => {
  const path = join(folder, 'file')
  const writing = files.write(path, () => 'x'.repeat(1_000_000))
  await Promise.resolve().then(() => {})
  await Promise.all([writing, files.write(path, null)])
  expect(readdirSync(folder)).toEqual([])
})
