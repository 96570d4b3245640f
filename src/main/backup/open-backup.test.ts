/*
 * Checks that OpenBackup gives back what a backup holds and refuses archives that were tampered
 * with or damaged. Each test makes its entries from the same small content, may change them, packs
 * them and opens the result from disk. The archive lies in the folder that also serves as the blob
 * store, so one listing shows whether anything was written. A refusal may come from opening or
 * from the checks that follow it.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { type BackupContent, listBackupEntries, makeZip, type ZipEntry } from '../../../tests/services/make-backups'
import type { BackupManifest } from '../../shared/backup/manifest'
import { Blobs } from '../store/blobs'
import { FileWriter } from '../store/file-writer'
import { OpenBackup } from './open-backup'

const picture = `data:image/png;base64,${Buffer.from('a picture').toString('base64')}`
const content: BackupContent = {
  chats: [{ id: 'a', name: 'Plans', messages: [] }],
  files: { 'picture:1': { text: picture, chats: ['a'] }, 'file:2': { text: 'Größe: 5 €' }, 'link:3': { text: 'same' } },
}

function createFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-backup-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return { folder, blobs: new Blobs(folder, new FileWriter()) }
}

async function openBackup(archive: Buffer, { folder, blobs } = createFolder()): Promise<OpenBackup> {
  const path = join(folder, 'backup.zip')
  writeFileSync(path, archive)
  const backup = await OpenBackup.open(path, blobs)
  onTestFinished(() => backup.close())
  return backup
}

/**
 * Each call does a part of the checking and tells whether more is left. Checksums of entries are
 * not compared before this, so a test that only opens a backup doesn't cover them.
 */
async function checkAll(backup: OpenBackup): Promise<void> {
  while (await backup.checkOn()) {
    // There is more.
  }
}

test('files come back as they were, and those that are there already are known', async () => {
  const place = createFolder()
  // One blob is there with the same text and one with another text, while the picture is absent.
  // In the order of the manifest that gives free, taken and same.
  await place.blobs.setStoreBlob('link:3', 'same')
  await place.blobs.setStoreBlob('file:2', 'Größe: 6 €')
  const backup = await openBackup(makeZip(await listBackupEntries(content)), place)
  await checkAll(backup)
  const ids = backup.manifest.resources.map(({ id }) => id)
  expect(await backup.compareBlobs(ids)).toEqual([['free'], ['taken'], ['same']])
  // One resource may go to several keys. The second one gets a new key, because its own is taken
  // by a different text.
  await backup.writeBlobs([
    { resourceId: ids[0]!, keys: ['picture:1', 'picture:copy'] },
    { resourceId: ids[1]!, keys: ['file:new'] },
  ])
  expect(await place.blobs.getStoreBlob('picture:1')).toBe(picture)
  expect(await place.blobs.getStoreBlob('picture:copy')).toBe(picture)
  expect(await place.blobs.getStoreBlob('file:new')).toBe('Größe: 5 €')
  // The picture is now there, so free has become same. The second is still taken: its text went to
  // the new key, and the old key kept what it had.
  expect((await backup.compareBlobs(ids)).flat()).toEqual(['same', 'taken', 'same'])
  expect(JSON.parse(Buffer.from(await backup.readJson(backup.manifest.sessions[0]!.path)).toString())).toEqual(
    content.chats?.[0],
  )
})

/**
 * Changes are made after the manifest was built, so it still tells the size and checksum of the
 * unchanged entry.
 */
const changeEntry = (path: string, change: Partial<ZipEntry>) => (entries: ZipEntry[]) =>
  entries.map(entry => (entry.path === path ? { ...entry, ...change } : entry))
/**
 * Puts the entry first. The manifest comes last in the list, which is why leaving out the last
 * entry leaves out the manifest.
 */
const add = (entry: ZipEntry) => (entries: ZipEntry[]) => [entry, ...entries]
const nothing = Buffer.alloc(0)
const zeros = (size: number) => Buffer.alloc(size)

type Harm = (entries: ZipEntry[]) => ZipEntry[] | Buffer

// The claimed sizes are chosen so that one check alone can catch the harm. The 9 is the length of
// 'a picture', so the size agrees with the manifest and only the checksum differs. The 39 is the
// length of the chat's JSON, and the JSON with the id b is just as long. An entry that claims 2 **
// 28 bytes has none, so it must be refused for its claim. The end record of a zip takes at least
// 22 bytes, so cutting off 30 removes it.
test.each<[string, Harm, string]>([
  [
    'a name that leads out',
    add({ path: 'resources/../../x', bytes: nothing }),
    'Unsafe ZIP entry path: resources/../../x',
  ],
  ['a place of the disk', add({ path: '/etc/cron.d/x', bytes: nothing }), 'Unsafe ZIP entry path: /etc/cron.d/x'],
  ['a program', add({ path: 'autostart.sh', bytes: nothing }), 'Unsupported backup entry: autostart.sh'],
  ['a second manifest', add({ path: 'manifest.json', bytes: nothing }), 'Duplicate ZIP entry: manifest.json'],
  ['a file that nobody tells of', add({ path: 'resources/x', bytes: nothing }), 'not listed in manifest: resources/x'],
  ['no manifest', entries => entries.slice(0, -1), 'Unsupported or damaged backup'],
  ['an entry of too many bytes', add({ path: 'settings.json', bytes: nothing, claimedSize: 2 ** 28 }), 'is too large'],
  [
    'an entry that fills the disk',
    add({ path: 'resources/x', bytes: nothing, claimedSize: 2 ** 28 }),
    'ratio is unsafe',
  ],
  [
    'more bytes than it says',
    entries => changeEntry('resources/resource-000001.bin', { bytes: zeros(2 ** 24) })(entries),
    'size mismatch: resources/resource-000001.bin',
  ],
  [
    'more bytes than the archive says',
    changeEntry('resources/resource-000001.bin', { bytes: zeros(2 ** 20), claimedSize: 9 }),
    'checksum mismatch: resources/resource-000001.bin',
  ],
  [
    'more packed bytes than the archive says',
    changeEntry('sessions/a/session.json', { bytes: zeros(2 ** 20), claimedSize: 39 }),
    'damaged: sessions/a/session.json',
  ],
  [
    'another byte',
    changeEntry('sessions/a/session.json', { bytes: Buffer.from('{"id":"b","name":"Plans","messages":[]}') }),
    'checksum mismatch: sessions/a/session.json',
  ],
  [
    'something behind its end',
    entries => Buffer.concat([makeZip(entries), Buffer.from('#!/bin/sh')]),
    'missing its central directory',
  ],
  ['its end cut off', entries => makeZip(entries).subarray(0, -30), 'missing its central directory'],
  ['nothing in it', () => Buffer.from('PK\x03\x04'), 'ZIP archive is truncated'],
])('an archive with %s is refused, and nothing is written', async (_, harm, problem) => {
  const place = createFolder()
  const harmed = harm(await listBackupEntries(content))
  // A harm that gives a Buffer has made the whole archive itself, for what can't be told as a list
  // of entries.
  const opening = openBackup(Buffer.isBuffer(harmed) ? harmed : makeZip(harmed), place)
  await expect(opening.then(checkAll)).rejects.toThrow(problem)
  expect(readdirSync(place.folder)).toEqual(['backup.zip'])
})

// Here the archive is sound and only the manifest is changed before packing, so opening alone must
// refuse it.
test.each<[string, (manifest: BackupManifest) => unknown, string]>([
  ['another format', manifest => ({ ...manifest, formatVersion: 3 }), 'Unsupported or damaged backup'],
  [
    'a chat twice',
    manifest => ({ ...manifest, sessions: [...manifest.sessions, ...manifest.sessions] }),
    'duplicate path',
  ],
])('a manifest with %s is refused', async (_, change, problem) => {
  await expect(openBackup(makeZip(await listBackupEntries(content, change)))).rejects.toThrow(problem)
})
