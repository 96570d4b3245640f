/*
 * Checks the rules of a backup on small examples held in memory, without writing or reading an
 * archive. Stored texts are turned into bytes and back, paths and folder names are judged, and one
 * sample chat is searched for its files and then prepared for export. That chat is shared by two
 * tests, so neither may change it. The last part builds a manifest that is in order, replaces some
 * of its fields and compares the first complaint with the expected one.
 */
import { expect, test } from 'vitest'
import type { Message, MessageFile } from '../session/message'
import type { Session } from '../session/session'
import { type BackupManifest, BackupManifestSchema, validateBackupManifestGraph } from './manifest'
import { assertSafeArchivePath, backupEntryByteLimit, isBackupResourcePath, safeSessionPathComponent } from './paths'
import { collectSessionResourceReferences, resolveResourceScope } from './references'
import { prepareSessionForBackup } from './session-messages'
import { decodeStoredBlob, encodeStoredBlob } from './stored-blob'

// The sixth column is only needed where the text comes back changed: the media type returns in
// small letters. Otherwise `restored` falls back to the text itself. The extension follows a known
// type before the filename, so "notes.markdown" gives "txt". For a rare type it is taken from the
// filename in small letters, or is "bin" when there is none.
test.each([
  ['a picture in capital letters', 'data:IMAGE/PNG;base64,YWJj', {}, 'image/png', 'png', 'data:image/png;base64,YWJj'],
  ['a text whose type is known', 'Grüße\n', { filename: 'notes.markdown' }, 'text/plain', 'txt'],
  ['a file of a rare type', 'data:image/tiff;base64,YWJj', { filename: 'scan.TIFF' }, 'image/tiff', 'tiff'],
  ['a file without an ending', 'data:image/tiff;base64,YWJj', { filename: 'scan' }, 'image/tiff', 'bin'],
  ['a data URL that is no base64', 'data:text/plain,abc', {}, 'text/plain', 'txt'],
  ['a text that begins with the mark of its encoding', '\ufeffabc', {}, 'text/plain', 'txt'],
])('%s is the same after a backup', (_, text, hints, mimeType, extension, restored = text) => {
  const encoded = encodeStoredBlob(text, hints)
  expect(encoded).toMatchObject({ mimeType, extension })
  expect(decodeStoredBlob(encoded.bytes, encoded.encoding, mimeType)).toBe(restored)
})

test('bytes that are no text are not passed off as one', () => {
  // The byte 0xff occurs nowhere in UTF-8. A lenient decoder would put a replacement character
  // there, and the content would change without notice.
  expect(() => decodeStoredBlob(Uint8Array.of(0xff, 0x61), 'utf8', 'text/plain')).toThrow()
})

test.each(['', '/a', 'a//b', 'a/', 'a/../b', './a', 'C:/a', 'c:a', 'a\\b', 'a\0'])('the path "%s" is refused', path => {
  expect(() => assertSafeArchivePath(path)).toThrow(`Unsafe ZIP entry path: ${path}`)
})

test('chats have a folder each, whatever their id', async () => {
  // `encodeURIComponent` leaves dots alone, so they are replaced separately. Otherwise the id ".."
  // would become a path part that `assertSafeArchivePath` refuses.
  expect(await safeSessionPathComponent('../a.b')).toBe('%2E%2E%2Fa%2Eb')
  // Each "ä" is two bytes and becomes six characters, "%C3%A4". So 34 of them make 204, over the
  // limit of 200, and the hash takes their place; 33 would make 198 and stay readable.
  expect(await safeSessionPathComponent('ä'.repeat(34))).toMatch(/^id-[\da-f]{64}$/)
  // The folder decides, not the ending: "resources/a.json" counts as a resource and may have 512
  // MiB, while a chat may have 128.
  expect(backupEntryByteLimit('sessions/a/session.json')).toBeLessThan(backupEntryByteLimit('resources/a.json'))
  // Exactly one folder may stand between "sessions" and "resources".
  expect(isBackupResourcePath('sessions/a/b/resources/c')).toBe(false)
})

const message = (id: string, fields: Partial<Message>): Message => ({ id, role: 'user', contentParts: [], ...fields })
const picture = (storageKey: string) => ({ type: 'image' as const, storageKey })
const file = (fields: Partial<MessageFile>): MessageFile => ({ id: 'f', name: 'a.docx', fileType: 'a/b', ...fields })

/**
 * Each storage key is named after the place where it stands, so a missing one shows which place
 * was passed over. The empty key and the web address must not be found. Of the two files with a
 * local path, only the one in the branch has no stored copy.
 */
const session: Session = {
  id: 's',
  name: 'Chat',
  messages: [
    message('1', {
      files: [file({ storageKey: 'text', rawStorageKey: 'raw', localPath: '/home/a.docx' })],
      contentParts: [
        picture('shown'),
        picture(''),
        picture('https://example.com/a.png'),
        {
          type: 'tool-call',
          state: 'result',
          toolCallId: 'c',
          toolName: 'view',
          result: { image_storage_key: 'seen', media_type: 'image/webp' },
          resultStorageKey: 'long',
        },
      ],
    }),
  ],
  threads: [{ id: 't', name: '', createdAt: 1, messages: [message('2', { contentParts: [picture('thread')] })] }],
  messageForksHash: {
    '1': {
      position: 0,
      createdAt: 1,
      lists: [
        { id: 'l', messages: [] },
        {
          id: 'm',
          messages: [
            message('3', {
              files: [file({ localPath: '/home/b', ragMode: 'session-retrieval', sessionAttachmentId: 7 })],
            }),
          ],
        },
      ],
    },
  },
  backgroundImage: { type: 'storage-key', storageKey: 'behind' },
}

test('finds every file of a chat, in its threads and branches too', () => {
  const { references, warnings } = collectSessionResourceReferences(session)
  // The order counts here: files before content parts, a tool's long result before its picture,
  // threads after the main messages, and the background last.
  expect(references.map(({ storageKey, kind }) => `${kind} ${storageKey}`)).toEqual([
    'parsed-attachment text',
    'raw-attachment raw',
    'image shown',
    'tool-result long',
    'image seen',
    'image thread',
    'background behind',
  ])
  // The file of message 1 has a local path too, but its raw copy is stored, so one warning is
  // left. `toMatchObject` also compares the length of the array.
  expect(warnings).toMatchObject([{ code: 'external-resource-skipped', itemId: 'a.docx' }])
  expect(resolveResourceScope(references)).toBe('session')
  // The added use has no session id. That counts as a user of its own beside "s", which makes two.
  expect(resolveResourceScope([...references, { storageKey: 'shown', kind: 'background' }])).toBe('shared')
})

test('a chat in a backup names no place on the disk and no index, and the one that goes on keeps them', () => {
  // A deep copy, because a change to a nested message would show in a shallow one as well.
  const before = structuredClone(session)
  const text = JSON.stringify(prepareSessionForBackup(session))
  // Searching the whole JSON text covers messages at every depth, in threads and branches too.
  expect(text).not.toMatch(/localPath|sessionAttachmentId/)
  expect(text).toContain('session-retrieval')
  expect(session).toEqual(before)
})

/**
 * The schema asks for 64 hexadecimal digits, and the graph check compares no sums, so any such
 * value will do.
 */
const checksum = { algorithm: 'sha256' as const, value: '0'.repeat(64) }
const entry = (path: string) => ({ path, size: 1, checksum })
const listed = (id: string, resourceIds: string[]) => ({
  ...entry(`sessions/${id}/session.json`),
  id,
  meta: { id, name: id, sortOrder: 1, createdAt: 1 },
  resourceIds,
})
/**
 * The storage key is derived from the id, so two resources clash only when a case gives them the
 * same key. By default both chats use the resource, which fits the scope "shared".
 */
const resource = (id: string, fields: object) => ({
  ...entry(`resources/${id}.png`),
  id,
  originalStorageKeys: [`picture:${id}`],
  sessionIds: ['a', 'b'],
  scope: 'shared',
  encoding: 'utf8',
  mimeType: 'image/png',
  kind: 'image',
  ...fields,
})

/**
 * Changes replace whole top-level fields and are not merged, so a case that alters one count must
 * give all four. Parsing comes first: a case with a malformed field would fail with the schema's
 * message instead of the expected one.
 */
function createManifest(changes: object): BackupManifest {
  return BackupManifestSchema.parse({
    format: 'parlane-backup',
    formatVersion: 2,
    exportedAt: new Date(0).toISOString(),
    application: { name: 'Parlane', version: '1', platform: 'linux' },
    exportItems: ['conversations'],
    data: {},
    sessions: [listed('a', ['1']), listed('b', ['1'])],
    resources: [resource('1', {})],
    warnings: [],
    stats: { sessionCount: 2, resourceCount: 1, deduplicatedResourceCount: 0, warningCount: 0 },
    ...changes,
  })
}

// Several cases also leave the counts wrong, such as two resources where the statistics say one.
// That does no harm, because the statistics are compared last and the first problem ends the
// check.
test.each([
  ['', {}],
  ['Duplicate session id in manifest: a', { sessions: [listed('a', []), listed('a', [])] }],
  ['Session metadata id does not match: a', { sessions: [{ ...listed('a', []), meta: listed('c', []).meta }] }],
  [
    'Duplicate resource storage key in manifest: k',
    {
      resources: ['1', '2'].map(id => resource(id, { originalStorageKeys: ['k'] })),
    },
  ],
  ['Resource references an unknown session: c', { resources: [resource('1', { sessionIds: ['a', 'c'] })] }],
  [
    'Session-scoped resource must reference exactly one session: 1',
    { resources: [resource('1', { scope: 'session' })] },
  ],
  ['Global resource must not reference a session: 1', { resources: [resource('1', { scope: 'global' })] }],
  ['Session references an unknown resource: 2', { sessions: [listed('a', ['2']), listed('b', ['1'])] }],
  ['Session/resource mapping is inconsistent: b/1', { resources: [resource('1', { sessionIds: ['a'] })] }],
  ['Resource/session mapping is inconsistent: 1/b', { sessions: [listed('a', ['1']), listed('b', [])] }],
  [
    'Backup manifest statistics do not match its entries',
    {
      stats: { sessionCount: 2, resourceCount: 1, deduplicatedResourceCount: 0, warningCount: 1 },
    },
  ],
])('judges a manifest: %s', (problem, changes) => {
  const judge = () => validateBackupManifestGraph(createManifest(changes))
  // `toThrow` looks for a part of the message, and an empty string is part of any message. The
  // manifest that is in order therefore needs its own branch.
  if (problem) expect(judge).toThrow(problem)
  else expect(judge).not.toThrow()
})
