// Whatever stops a restore, everything is as it was before, at the latest after the next start.
import { afterEach, expect, test } from 'vitest'
import { type Attempt, repeatWhileEachWriteFails } from '../../../../tests/each-write-fails'
import { blobs, doors, file } from '../../../../tests/page-writes'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { createMessage } from '../../../shared/session/message'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import { IndexedDBImageGenerationStorage } from '../databases/image-generation-storage'
import { IndexedDBSessionMetaStorage } from '../databases/session-meta-storage'
import { platform } from '../desktop/platform'
import { StoreStorage } from '../storage/store-storage'
import { type BackupContent, restoreContent } from './restore-content'
import { type RestoredStores, RestoreNotUndoneError, undoUnfinishedRestore } from './restore-journal'

const opened: RestoredStores[] = []
/** As a page finds them that has just started. */
function openStores(): RestoredStores {
  const stores = {
    storage: new StoreStorage(platform),
    metaStorage: new IndexedDBSessionMetaStorage(),
    pictureStorage: new IndexedDBImageGenerationStorage(),
  }
  opened.push(stores)
  return stores
}
afterEach(async () => {
  for (const { metaStorage, pictureStorage } of opened.splice(0)) {
    await Promise.all([metaStorage.close(), pictureStorage.close()])
  }
})

const createChat = (id: string, text: string): Session => ({
  id,
  name: text,
  settings: {},
  messages: [createMessage('user', text)],
})
const createMeta = ({ id, name }: Session, more: Partial<SessionMetaRecord> = {}): SessionMetaRecord => ({
  id,
  name,
  sortOrder: 1,
  createdAt: 1,
  ...more,
})
const createPicture = (id: string): ImageGeneration => ({
  id,
  createdAt: 1,
  prompt: id,
  status: 'done',
  model: { provider: 'openai', modelId: 'painter' },
  referenceImages: [],
  generatedImages: [],
})

async function readAll() {
  const { storage, metaStorage, pictureStorage } = openStores()
  return {
    values: await storage.getAll(),
    list: await metaStorage.getAllIncludingHidden(),
    pictures: (await pictureStorage.getPage()).items.map(({ id }) => id),
    blobs: Object.fromEntries(blobs),
  }
}

async function storeOldState(): Promise<void> {
  const { storage, metaStorage, pictureStorage } = openStores()
  await storage.removeAll(await storage.getAllKeys())
  for (const { id } of (await pictureStorage.getPage()).items) await pictureStorage.delete(id)
  file.clear()
  blobs.clear()
  blobs.set('picture:old', 'old')
  const [kept, changed] = [createChat('kept', 'Kept'), createChat('changed', 'Old')]
  await storage.setAll({
    'session:kept': kept,
    'session:changed': changed,
    myCopilots: [{ id: 'cook', name: 'Cook', prompt: '' }],
    'agent-soul': { content: 'Brief', updatedAt: 1 },
    settings: { fontSize: 20, providers: { openai: { apiKey: 'today' } } },
  })
  await metaStorage.replaceAll([createMeta(kept), createMeta(changed, { archivedAt: 5, hidden: true })])
}

const restored = [createChat('changed', 'New'), createChat('added', 'Added')]
const createBackup = (): BackupContent => ({
  settings: { fontSize: 12, providers: {} },
  copilots: [],
  values: { 'agent-memories': [{ id: 'm', content: 'Likes tea', createdAt: 1 }] },
  chats: restored.map(chat => ({ size: 1, meta: createMeta(chat), read: async () => structuredClone(chat) })),
  pictures: [createPicture('p1')],
  files: {
    findKey: key => key,
    newKeys: ['picture:1', 'picture:2'],
    count: 2,
    async write(tell) {
      for (const [index, key] of ['picture:1', 'picture:2'].entries()) {
        tell(index)
        await platform.setStoreBlob(key, 'new')
      }
    },
  },
})

async function expectRestored(): Promise<void> {
  const { values, list, pictures, blobs } = await readAll()
  expect(Object.keys(values).toSorted()).toEqual([
    'agent-memories',
    'agent-soul',
    'myCopilots',
    'session:added',
    'session:changed',
    'session:kept',
    'settings',
  ])
  expect(values['session:changed']).toEqual(restored[0])
  expect(values.settings).toMatchObject({ fontSize: 12, providers: { openai: { apiKey: 'today' } } })
  expect(list.map(({ id, archivedAt, hidden }) => [id, archivedAt, hidden]).toSorted()).toEqual([
    ['added', undefined, undefined],
    ['changed', undefined, undefined],
    ['kept', undefined, undefined],
  ])
  expect([pictures, Object.keys(blobs)]).toEqual([['p1'], ['picture:old', 'picture:1', 'picture:2']])
}

test(
  'a write that fails leaves everything as it was before',
  () =>
    repeatWhileEachWriteFails(doors, async (attempt: Attempt) => {
      await storeOldState()
      const before = await readAll()
      const stores = openStores()
      const failure = await attempt(() => restoreContent(stores, createBackup(), () => {}, undefined))
      // On a disk that stays full nothing can be put back either: the next start does it.
      if (!failure || failure instanceof RestoreNotUndoneError) await undoUnfinishedRestore(openStores())
      if (!failure) return expectRestored()
      expect(await readAll()).toEqual(before)
    }),
  120_000,
)

test('a restore that people stop leaves everything as it was before', async () => {
  for (let steps = 0; ; steps++) {
    await storeOldState()
    const before = await readAll()
    const stopping = new AbortController()
    let seen = 0
    const report = () => {
      if (seen++ === steps) stopping.abort(new Error('Stopped'))
    }
    const restoring = restoreContent(openStores(), createBackup(), report, stopping.signal)
    const outcome = await restoring.then(
      () => 'restored',
      error => String(error),
    )
    if (outcome === 'restored') break
    expect(outcome).toBe('Error: Stopped')
    expect(await readAll()).toEqual(before)
  }
  await expectRestored()
})

test('a page that dies is followed by one that puts everything back, and may die as well', async () => {
  await storeOldState()
  const before = await readAll()
  for (let failing = 1; ; failing++) {
    const die = <Result>(act: () => Promise<Result>, after: number) =>
      doors.failDuring(
        count => count > after,
        () => act().catch(() => 'died'),
      )
    const outcome = await die(() => restoreContent(openStores(), createBackup(), () => {}, undefined), failing)
    if (outcome !== 'died') break
    for (let writes = 0; (await die(() => undoUnfinishedRestore(openStores()), writes)) === 'died'; writes++) {
      expect(writes).toBeLessThan(20)
    }
    expect(await readAll()).toEqual(before)
  }
  await undoUnfinishedRestore(openStores())
  await expectRestored()
}, 120_000)
