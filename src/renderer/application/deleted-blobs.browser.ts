// What nobody refers to any more is deleted, and nothing else, through the program's own services and storage.
import { openDB } from 'idb'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { blobs, file } from '../../../tests/page-writes'
import { createMessage, type Message } from '../../shared/session/message'
import { copyAndSwitchSession, deleteSession } from '../engine/actions/session-list'
import { cleanupOrphanedBlobs, keepFilesOfLostChats } from '../engine/attachments/clean-up-blobs'
import { addReference } from '../engine/pictures/chosen-references'
import { addQueuedMessage } from '../engine/queue/message-queue'
import { type RendererApplication, setRendererApplication } from '../platform/application'
import { explainStorageError } from '../platform/databases/storage-errors'
import { platform } from '../platform/desktop/platform'
import { CurrentVersion } from '../platform/migration/current-version'
import { QueryKeys } from '../platform/session-cache/query-client'
import { storage } from '../platform/storage'
import { holdBlobsOfForm } from '../platform/storage/recent-blob-writes'
import { getDraft } from '../platform/ui-state/drafts'
import { addDraftFiles } from '../ui/chat/message/attachments/add-draft-files'
import { createRendererApplication } from './renderer-application'

let application: RendererApplication

// One application serves all tests here, so chats and records of earlier tests stay in storage.
// Only the blobs and the version of the data are set back before each test.
beforeAll(async () => {
  application = createRendererApplication()
  setRendererApplication(application)
  await application.bootstrap()
})
beforeEach(() => {
  blobs.clear()
  file.set('configVersion', CurrentVersion)
})
afterAll(() => application.dispose())

const withPicture = (storageKey: string, text = 'Look'): Message => {
  const message = createMessage('user', text)
  return { ...message, contentParts: [...message.contentParts, { type: 'image', storageKey }] }
}
const createChat = (messages: Message[]) => application.sessions.createSession({ name: 'Plans', messages })
/**
 * Writes past the session service, under a random session key, so a record can have a shape that
 * `createSession` wouldn't be given here.
 */
const storeRecord = (record: object) => storage.setItemNow(`session:${crypto.randomUUID()}`, record)

/** Each refers to the blob in its own way. */
const owners: Record<string, (key: string) => unknown> = {
  'picture:message': key => createChat([withPicture(key)]),
  'picture:branch': key => storeRecord({ messageForksHash: { a: { lists: [{ messages: [withPicture(key)] }] } } }),
  'picture:thread': key => storeRecord({ threads: [{ messages: [withPicture(key)] }] }),
  'picture:archived': async key => application.sessions.archiveSessions([(await createChat([withPicture(key)])).id]),
  'picture:list': key =>
    platform.getSessionMetaStorage().create({ id: 'a', name: 'a', assistantAvatarKey: key } as never),
  'tool-result:chat:call': key => storeRecord({ parts: [{ result: JSON.stringify({ storage: { key } }) }] }),
  'file:C:\\My "own"\\plan.pdf-1-2': key =>
    createChat([{ ...createMessage('user', ''), files: [{ storageKey: key } as never] }]),
  'file:/home/a\\b.pdf-1-2_raw': key => storeRecord({ text: JSON.stringify({ text: JSON.stringify({ key }) }) }),
  'link:https://example.com/?a=1&b="2"': key => storeRecord({ links: [{ storageKey: key }] }),
  'picture:copilot': key =>
    storage.setItemNow('myCopilots', [{ id: 'c', avatar: { type: 'storage-key', storageKey: key } }]),
  'picture:face': userAvatarKey => application.settings.updateSettings({ userAvatarKey }),
  'picture:queued': key => {
    const message = withPicture(key)
    addQueuedMessage('busy', { id: message.id, message, createdAt: 0 })
  },
  'picture:draft': key => getDraft('written').fillPicture(getDraft('written').reservePicture(), key),
  'picture:made': key =>
    platform.getImageGenerationStorage().create({ id: 'i', createdAt: 1, generatedImages: [key] } as never),
  'tool-result:running': async key => {
    // Only the cached chat gets the key, by `setQueryData`, while a reply is marked as running.
    // The stored record doesn't name it, so a search of the storage alone would miss it.
    const { id } = await createChat([withPicture('')])
    const chat = await application.sessionQueryBridge.getSession(id)
    application.generationRuntime.start(id, 'reply')
    application.queryClient.setQueryData(QueryKeys.ChatSession(id), { ...chat, messages: [withPicture(key)] })
  },
  'picture:picked': key => holdBlobsOfForm(new Set([key])),
  'picture:chosen': storageKey => addReference({ storageKey, isTempUpload: true }),
  'picture:new': key => storage.setBlob(key, 'data:'),
  'resource:imported:1': () => {},
}

// Each owner's blob is put in place first and then referred to. The exception is
// `resource:imported:1`, which nobody refers to and which is still expected to stay.
test('all that anybody refers to stays, wherever they do, and the rest goes', async () => {
  for (const [key, refer] of Object.entries(owners)) {
    blobs.set(key, 'data:')
    await refer(key)
  }
  // Some of these come close to keys in use: `tool-result:chat:call:2` begins with the whole of
  // `tool-result:chat:call`, so a comparison by prefix would keep it wrongly.
  const unnamed = [
    'picture:nobody',
    'tool-result:chat:call:2',
    'file:/home/a-1-2',
    'parseFile-1',
    'generation-request:1',
  ]
  for (const key of unnamed) blobs.set(key, 'data:')
  // A plain value beside the blob `file:/home/a-1-2`, not a blob itself. It has to go with that
  // blob, yet the count stays at the five unnamed blobs.
  await storage.setItemNow('file:/home/a-1-2_parserType', 'local')
  const count = await cleanupOrphanedBlobs()
  // The order is compared as well: the keys have to come back as the loop put them in, which is
  // the order of `owners`.
  expect([...blobs.keys()]).toEqual(Object.keys(owners))
  expect(count).toBe(unnamed.length)
  expect(await storage.getAllKeys()).not.toContain('file:/home/a-1-2_parserType') // it holds the name of the file
})

test('a deleted chat takes its files along, but those that a copy of it has as well', async () => {
  const chat = await createChat([withPicture('picture:copied')])
  blobs.set('picture:copied', 'data:')
  const listIds = async () => (await application.sessions.listSessionsMetaPage(0)).items.map(({ id }) => id)
  const before = await listIds()
  await copyAndSwitchSession(chat.id)
  // The copy's id isn't taken from the call, so it is found as what the list has now and didn't
  // have before.
  const copies = (await listIds()).filter(id => !before.includes(id))
  await deleteSession(chat.id)
  // The original is gone, but the copy names the same blob, so the count is 0. Once the copies are
  // deleted too, the same search finds 1.
  expect(await cleanupOrphanedBlobs()).toBe(0)
  for (const id of copies) await deleteSession(id)
  expect(await cleanupOrphanedBlobs()).toBe(1)
})

test('what older versions have left behind keeps no deleted chat', async () => {
  // An old list of whole chats under a single key. Its mention of the picture must not count as a
  // reference, and the search removes the list itself along with the blob.
  await storage.setItemNow('chat-sessions', [{ id: 'deleted', messages: [withPicture('picture:deleted')] }])
  blobs.set('picture:deleted', 'data:')
  expect(await cleanupOrphanedBlobs()).toBe(1)
  expect(await storage.getItem('chat-sessions', null)).toBeNull()
})

test('the files of chats that damage has taken stay for a month, in which a backup may bring those back', async () => {
  blobs.set('picture:lost', 'data:')
  // Called while `picture:lost` is the only blob, so only that one gets the delay. `picture:later`
  // comes afterwards and goes with the first search.
  await keepFilesOfLostChats()
  blobs.set('picture:later', 'data:')
  expect(await cleanupOrphanedBlobs()).toBe(1)
  expect([...blobs.keys()]).toEqual(['picture:lost'])
  // The argument is worked out before the fixed value is set, so it starts from the real time. 31
  // days of 86,400,000 ms make 2,678,400,000 ms, just past the month.
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 31 * 86_400_000)
  expect(await cleanupOrphanedBlobs()).toBe(1)
  // Later tests need the real clock again.
  now.mockRestore()
})

// Each row gives a reason and the search that goes with it. A deadline of -1 has passed before the
// search begins, and the unreadable chat is the one case in which the search has to reject.
test.each<[string, () => unknown]>([
  ['has no time for all chats', () => cleanupOrphanedBlobs({ deadlineMs: -1 })],
  ['finds a chat that nobody can read', () => expect(cleanupOrphanedBlobs()).rejects.toThrow("can't be read")],
  [
    'finds data of an older version',
    () => {
      // `beforeEach` sets the current version again for the next test.
      file.set('configVersion', CurrentVersion - 1)
      return cleanupOrphanedBlobs()
    },
  ],
])('a search that %s deletes nothing', async (reason, search) => {
  blobs.set('picture:copied', 'data:')
  const values = await openDB('parlanestore')
  // Puts JSON that breaks off in the middle straight into the database, under a session key. Only
  // the row whose reason contains "read" gets it.
  if (reason.includes('read')) await values.put('values', '{"messages":[{', 'session:half')
  await search()
  // Runs for each row, as deleting a key that isn't there does nothing. If the broken record
  // stayed, searches in later tests would fail on it.
  await values.delete('values', 'session:half')
  values.close()
  expect(blobs.size).toBe(1)
})

test('a picture that moves to another chat during the search stays', async () => {
  const chat = await createChat([withPicture('picture:moved')])
  blobs.set('picture:moved', 'data:')
  // Taken before the spy is set, so that the replacement can go on to the real search.
  const find = storage.findNamedBlobs.bind(storage)
  vi.spyOn(storage, 'findNamedBlobs').mockImplementationOnce(async (values, keys) => {
    // The move happens after the search has chosen the values and keys to look through: a new chat
    // gets the picture, then the old one is deleted. Whoever trusts the earlier list of chats
    // would find no owner and delete the blob.
    await createChat([withPicture('picture:moved')])
    await deleteSession(chat.id)
    return find(values, keys)
  })
  expect(await cleanupOrphanedBlobs()).toBe(0)
})

test('what is attached on a full disk takes the room of what nobody needs', async () => {
  const canvas = new OffscreenCanvas(1, 1)
  // Chromium can't convert a canvas that never had a context, so one is asked for though nothing
  // is drawn.
  canvas.getContext('2d')
  const picture = new File([await canvas.convertToBlob()], 'a.png', { type: 'image/png' })
  // The disk counts as full for as long as `picture:nobody` exists. A write can therefore succeed
  // only after a cleanup has deleted that blob.
  const write = vi.spyOn(platform, 'setStoreBlob').mockImplementation(async key => {
    if (blobs.has('picture:nobody')) throw explainStorageError(new Error('ENOSPC: no space left on device, write'))
    blobs.set(key, '')
  })
  vi.spyOn(platform, 'parseFileLocally').mockResolvedValue({ isSupported: true, text: 'Words' })
  // Fails under the same condition, but with the bare error, which hasn't gone through
  // `explainStorageError`.
  vi.spyOn(platform, 'storeRawCopy').mockImplementation(async () => {
    if (blobs.has('picture:nobody')) throw new Error('ENOSPC: no space left on device, write')
    return true
  })
  for (const file of [picture, new File(['Words'], 'a.md'), new File(['%PDF'], 'a.pdf')]) {
    // Put back for each file, since the round before could only succeed by deleting it.
    blobs.set('picture:nobody', 'data:')
    const draft = getDraft(crypto.randomUUID())
    await addDraftFiles(draft, [file])
    await expect.poll(() => draft.isPreparing).toBe(false)
    // A picture and a document end up in different lists of the draft. Together they have to hold
    // exactly one entry, and a file counts only once it is completed.
    expect([...draft.pictures, ...draft.files.filter(({ status }) => status === 'completed')]).toHaveLength(1)
    if (file.name === 'a.pdf') expect(draft.files[0]?.prepared?.rawStorageKey).toBeDefined()
  }
  write.mockRestore()
})
