/*
 * Checks BackupArchive through real files in a fresh folder, with the finished zip read back by
 * Python's zipfile and by zip.js rather than by the code that wrote it. The stored blobs lie in
 * the same folder as the archive, so a listing of that folder shows both what a test put in and
 * what the archive left behind. The last test goes round BackupArchive and drives ZipWriter over a
 * file held in memory.
 */
import { execFileSync } from 'node:child_process'
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Uint8ArrayReader, Uint8ArrayWriter, ZipReader } from '@zip.js/zip.js'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { BackupArchive } from './backup-archive'
import { ZipWriter } from './zip-writer'

let folder: string
let target: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-backup-'))
  target = join(folder, 'backup.zip')
})
afterEach(() => rmSync(folder, { recursive: true }))

const blobs = { findStoreBlob: async (key: string) => join(folder, key) }
const store = (key: string, text: string) => writeFileSync(join(folder, key), text)
const dataUrl = (bytes: Buffer, type = 'image/png') => `data:${type};base64,${bytes.toString('base64')}`
const checksumOf = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex')

/**
 * Reads every entry with its checksum tested by zip.js. The names keep the order of the archive,
 * which the first test compares too.
 */
async function readArchive(): Promise<Record<string, Buffer>> {
  const entries = await new ZipReader(new Uint8ArrayReader(readFileSync(target)), { checkSignature: true }).getEntries()
  const contents = entries.map(async entry => {
    if (entry.directory) throw new Error('There are no folders in it')
    return [entry.filename, Buffer.from(await entry.getData(new Uint8ArrayWriter()))]
  })
  return Object.fromEntries(await Promise.all(contents))
}

/** By another program, which also looks whether they are whole. */
function countEntries(): number {
  // For a damaged archive Python prints a word instead of a count. Number turns that into NaN,
  // which equals no expected count, so the test fails.
  const count =
    'import sys, zipfile; a = zipfile.ZipFile(sys.argv[1]); print("damaged" if a.testzip() else len(a.namelist()))'
  return Number(execFileSync('python3', ['-c', count, target]))
}

test('other programs find in the archive what was put in, each content once', async () => {
  // This length leaves a remainder of 1 when divided by 3, so the base64 ends in two padding
  // signs. Random bytes also hardly pack.
  const picture = randomBytes(3_000_001)
  const text = 'Grüße\n'.repeat(500_000)
  store('picture', dataUrl(picture))
  store('again', dataUrl(picture))
  // The same picture with its type in capitals and a line break after every 76 characters. It must
  // still count as the same content.
  store('wrapped', dataUrl(picture, 'IMAGE/PNG').replace(/.{76}/g, '$&\r\n'))
  store('as other type', dataUrl(picture, 'image/webp'))
  store('text', text)
  store('empty', '')
  // Good base64 for 2,000,000 characters, then a sign that base64 doesn't have. The damage shows
  // only after much has been read, and the entries added later must still come out whole.
  store('damaged', `${dataUrl(picture).slice(0, 2_000_000)}*${dataUrl(picture)}`)

  const archive = await BackupArchive.create(target, blobs)
  const add = (storageKey: string) => archive.addFile({ storageKey, path: `resources/${storageKey}` })
  const picturePath = 'resources/picture.png'
  const checksum = { algorithm: 'sha256', value: checksumOf(picture) }
  expect(await add('picture')).toMatchObject({ path: picturePath, size: 3_000_001, checksum, isKnown: false })
  expect(await add('again')).toMatchObject({ path: picturePath, isKnown: true })
  expect(await add('text')).toMatchObject({ path: 'resources/text.txt', encoding: 'utf8' })
  expect(await add('wrapped')).toMatchObject({ path: picturePath, isKnown: true })
  // The type belongs to what makes a content the same, so equal bytes under another type get an
  // entry of their own.
  expect(await add('as other type')).toMatchObject({ isKnown: false })
  expect(await add('damaged')).toEqual({ problem: 'The stored file is damaged' })
  expect(await add('missing')).toEqual({ problem: 'Managed resource is missing from blob storage' })
  expect(await add('empty')).toMatchObject({ size: 0 })
  // Pieces are held back until the last one: 5 bytes give null, then 2 more give one entry of 7.
  expect(await archive.addText('manifest.json', Buffer.from('{"a":'), false)).toBeNull()
  expect(await archive.addText('manifest.json', Buffer.from('1}'), true)).toMatchObject({ size: 7 })
  // The checksum is known only once the bytes are written, so a repeated file is first written and
  // then taken out again.
  expect(await add('again')).toMatchObject({ isKnown: true }) // longer than all that follows
  await archive.finish()

  // Nine files were asked for: three were known already and two could not be read. The four others
  // and the manifest make five.
  expect(countEntries()).toBe(5)
  const files = await readArchive()
  expect(Object.keys(files)).toEqual([
    picturePath,
    'resources/text.txt',
    'resources/as other type.webp',
    'resources/empty.txt',
    'manifest.json',
  ])
  expect(files[picturePath]?.equals(picture)).toBe(true)
  expect(files['resources/text.txt']?.toString()).toBe(text)
  expect(files['manifest.json']?.toString()).toBe('{"a":1}')
})

test('an archive that is given up leaves the earlier one as it was, and nothing beside it', async () => {
  writeFileSync(target, 'earlier')
  store('long', dataUrl(randomBytes(20_000_000)))
  const archive = await BackupArchive.create(target, blobs)
  // Not awaited, so that discard comes while this is still in the queue. The abort then makes its
  // turn throw. The rejection can wait for the expect below, as inTurn has put a catch on the same
  // promise.
  const adding = archive.addFile({ storageKey: 'long', path: 'resources/long' })
  await archive.discard()
  await expect(adding).rejects.toThrow()
  expect(readdirSync(folder).sort()).toEqual(['backup.zip', 'long'])
  expect(readFileSync(target, 'utf8')).toBe('earlier')

  // The first is in the way of the next archive itself, which opens its file with 'wx' and would
  // fail if it existed. The second has the name of another day.
  const left = ['.backup.zip.writing', '.parlane-backup-2026-1-9.zip.writing']
  for (const name of left) writeFileSync(join(folder, name), 'left by a crash')
  const next = await BackupArchive.create(target, blobs)
  await next.addText('manifest.json', Buffer.from('{}'), true)
  await next.finish()
  expect(Object.keys(await readArchive())).toEqual(['manifest.json'])
  expect(readdirSync(folder).sort()).toEqual(['backup.zip', 'long'])
})

test('a name that leads out of the archive is not written', async () => {
  const archive = await BackupArchive.create(target, blobs)
  await expect(archive.addText('../settings.json', Buffer.from('{}'), true)).rejects.toThrow('Unsafe ZIP entry path')
  await archive.discard()
  expect(existsSync(target)).toBe(false)
})

test('more entries than 16 bits can count are all found', async () => {
  const bytes = Buffer.alloc(12_000_000) // a real file takes ten seconds for so many
  let end = 0
  const file = {
    async write(piece: Uint8Array, offset: number, length: number, position: number) {
      bytes.set(piece.subarray(offset, offset + length), position)
      return { bytesWritten: length, buffer: piece }
    },
    // Only notes the length and leaves the bytes. As end starts at 0, the writer must set the
    // final length here, or an empty file would be read below.
    async truncate(length = 0) {
      end = length
    },
  }
  const zip = new ZipWriter(file)
  const options = { isPacked: false, signal: new AbortController().signal }
  // The highest count that fits in 16 bits is 65,535, so 65,600 entries need the ZIP64 records.
  // They are empty, as only their number matters.
  for (let index = 0; index < 65_600; index++) await zip.add(String(index), [], options)
  await zip.finish()
  writeFileSync(target, bytes.subarray(0, end))
  expect(countEntries()).toBe(65_600)
  expect(await new ZipReader(new Uint8ArrayReader(readFileSync(target))).getEntries()).toHaveLength(65_600)
})
