import { expect, test, vi } from 'vitest'
import type { BackupFileEntry } from '../../../shared/backup/export-requests'
import { createAbortError } from '../../../shared/requests/abort-error'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import type { ArchiveWriter } from './archive-writer'
import { type ExportBackupOptions, exportBackupArchive } from './export-backup'

const checksum = { algorithm: 'sha256' as const, value: 'a'.repeat(64) }

/** Stored files whose keys end with the same word have the same content. */
function createArchive() {
  const jsons = new Map<string, string>()
  const files = new Map<string, BackupFileEntry>()
  const archive: ArchiveWriter = {
    async addJson(path, parts) {
      const json = new Blob([...parts])
      jsons.set(path, await json.text())
      return { path, size: json.size, checksum }
    },
    async addFile({ storageKey, path }) {
      if (storageKey === 'picture:missing') return { problem: 'It is missing' }
      const content = storageKey.split(':').at(-1) ?? ''
      const known = files.get(content)
      if (known) return { ...known, isKnown: true }
      const entry = { path, size: 1, checksum, encoding: 'utf8' as const, mimeType: 'text/plain' }
      files.set(content, entry)
      return { ...entry, isKnown: false }
    },
    finish: async () => ({ boundedMemory: true }),
    discard: vi.fn(async () => {}),
  }
  return { archive, jsons }
}

const chat = (id: string, ...pictures: string[]): Session => ({
  id,
  name: id,
  messages: [
    { id: 'm', role: 'user', contentParts: pictures.map(storageKey => ({ type: 'image' as const, storageKey })) },
  ],
})

function prepare(chats: Session[], changes: Partial<ExportBackupOptions> = {}) {
  const { archive, jsons } = createArchive()
  const listed = [...chats.filter(({ id }) => id !== 'unlisted'), chat('listed only')]
  const records: SessionMetaRecord[] = listed.map(({ id, name }) => ({ id, name, sortOrder: 1, createdAt: 1 }))
  const options: ExportBackupOptions = {
    exportItems: ['conversations'],
    includeKeys: false,
    storage: { getAllKeys: async () => chats.map(({ id }) => `session:${id}`), getItem: async (_key, value) => value },
    metaStorage: { getAllIncludingHidden: async () => records },
    pictureStorage: { getById: async () => null },
    readSession: async id => chats.find(session => session.id === id) ?? null,
    isRecoveryRequired: id => id === 'stopped the page',
    application: { version: '1', platform: 'linux' },
    createArchive: async () => archive,
    signal: new AbortController().signal,
    ...changes,
  }
  return { options, archive, jsons }
}

test('what can not be read is left out, and said to be', async () => {
  const { options, jsons } = prepare([
    chat('a', 'picture:a:sea', 'picture:missing'),
    chat('stopped the page', 'picture:heavy'),
    chat('unlisted', 'picture:b:sea', 'picture:own'),
  ])
  const { manifest } = await exportBackupArchive(options)
  expect(manifest.sessions.map(({ id, resourceIds }) => [id, ...resourceIds])).toEqual([
    ['a', 'resource-000001'],
    ['unlisted', 'resource-000001', 'resource-000002'],
  ])
  expect(manifest.resources).toMatchObject([
    { originalStorageKeys: ['picture:a:sea', 'picture:b:sea'], sessionIds: ['a', 'unlisted'], scope: 'shared' },
    { originalStorageKeys: ['picture:own'], scope: 'session' },
  ])
  expect(manifest.warnings.map(({ code, itemId }) => `${code} ${itemId}`)).toEqual([
    'session-read-failed stopped the page',
    'session-read-failed listed only',
    'resource-read-failed picture:missing',
  ])
  expect(JSON.parse(jsons.get('manifest.json') ?? '')).toEqual(JSON.parse(JSON.stringify(manifest)))
})

test.each([
  ['a disk that takes no more', () => Promise.reject(new Error('ENOSPC')), 'ENOSPC'],
  ['people', (stop: AbortController) => Promise.resolve(stop.abort(createAbortError())), 'The operation was aborted'],
])('an export that %s end leaves nothing', async (_, end, reason) => {
  const stop = new AbortController()
  const { options, archive } = prepare([chat('a', 'picture:a')], { signal: stop.signal })
  const { addJson } = archive
  archive.addJson = async (path, parts) => {
    await end(stop)
    return addJson(path, parts)
  }
  await expect(exportBackupArchive(options)).rejects.toThrow(reason)
  expect(archive.discard).toHaveBeenCalled()
})
