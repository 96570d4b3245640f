import { deleteDB, openDB } from 'idb'
import { afterEach, expect, test } from 'vitest'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import type { SessionMetaRecord } from '../../../shared/session/session'
import { IndexedDBImageGenerationStorage } from './image-generation-storage'
import { useDbSchemaGuardStore } from './schema-guard'
import { IndexedDBSessionMetaStorage } from './session-meta-storage'

type Storage = IndexedDBSessionMetaStorage | IndexedDBImageGenerationStorage
const opened: Storage[] = []
const names = new Set<string>()

function open<Kind extends Storage>(Storage: new (name: string) => Kind, name: string = crypto.randomUUID()): Kind {
  const storage = new Storage(name)
  opened.push(storage)
  names.add(name)
  return storage
}

afterEach(async () => {
  await Promise.all(opened.splice(0).map(storage => storage.close().catch(() => {})))
  for (const name of names) await deleteDB(name)
  names.clear()
  useDbSchemaGuardStore.setState(useDbSchemaGuardStore.getInitialState())
})

const createRecord = (id: string, sortOrder: number, more?: Partial<SessionMetaRecord>): SessionMetaRecord => ({
  id,
  name: id,
  sortOrder,
  createdAt: sortOrder,
  ...more,
})
const ids = (records: { id: string }[]) => records.map(record => record.id).join(' ')
const image = (id: string, createdAt: number): ImageGeneration => ({
  id,
  createdAt,
  status: 'done',
  prompt: '',
  model: { provider: '', modelId: '' },
  referenceImages: [],
  generatedImages: [],
})

test('the list comes in pages, starred chats first, without hidden ones', async () => {
  const storage = open(IndexedDBSessionMetaStorage)
  const plain = Array.from({ length: 60 }, (_, index) => createRecord(`p${index}`, index))
  const starred = [1, 2, 3].map(index => createRecord(`s${index}`, index, { starred: true }))
  await storage.createMany([...plain, createRecord('hidden', 99, { hidden: true, starred: true }), ...starred])

  const first = await storage.getPage()
  expect(ids(first.items).slice(0, 12)).toBe('s3 s2 s1 p59')
  expect(first).toMatchObject({ nextCursor: 50, total: 63, items: { length: 50 } })
  const last = await storage.getPage(50)
  expect(last).toMatchObject({ nextCursor: null, total: 63, items: { length: 13 } })
  expect(ids([...first.items, ...last.items])).toBe(ids(await storage.getAll()))
  expect(ids(await storage.getAllIncludingHidden())).toMatch(/^hidden p59 /)
  expect([await storage.getTotal(), await storage.getAllTotal()]).toEqual([63, 64])
})

test('every change is in the list at once and for the next page', async () => {
  const name = crypto.randomUUID()
  const storage = open(IndexedDBSessionMetaStorage, name)
  await storage.createMany(['a', 'b', 'c', 'd'].map((id, index) => createRecord(id, index)))
  await storage.create(createRecord('e', 2.5))
  await expect(storage.create(createRecord('e', 9))).rejects.toThrow()
  await Promise.all([
    storage.update('a', { starred: true }),
    storage.update('a', { name: 'first' }),
    storage.update('b', { hidden: true, archivedAt: 5 }),
    storage.update('c', { hidden: true, archivedAt: 7, starred: undefined }),
    storage.delete('d'),
  ])
  expect(await storage.update('nobody', { name: 'x' })).toBeNull()

  for (const page of [storage, open(IndexedDBSessionMetaStorage, name)]) {
    expect(ids(await page.getAll())).toBe('a e')
    expect(await page.getById('a')).toMatchObject({ starred: true, name: 'first' })
    expect(ids(await page.getArchived())).toBe('c b')
    expect(await page.getArchivedPage(0, 1)).toMatchObject({ nextCursor: 1, total: 2 })
  }
})

test('an update that changes nothing answers the same record', async () => {
  const storage = open(IndexedDBSessionMetaStorage)
  await storage.create(createRecord('a', 1, { backgroundImage: { type: 'url', url: 'u' } }))
  const record = await storage.getById('a')
  expect(await storage.update('a', { name: 'a', backgroundImage: { type: 'url', url: 'u' } })).toBe(record)
})

test('a new list replaces the old one whole or not at all', async () => {
  const name = crypto.randomUUID()
  const storage = open(IndexedDBSessionMetaStorage, name)
  await storage.createMany([createRecord('a', 1), createRecord('b', 2)])
  const unstorable = { ...createRecord('x', 3), name: (() => {}) as never }
  await expect(storage.replaceAll([createRecord('c', 3), unstorable])).rejects.toThrow()
  for (const page of [storage, open(IndexedDBSessionMetaStorage, name)]) expect(ids(await page.getAll())).toBe('b a')

  // What is written at the same time is in the old list or stays in the new one.
  const change = (records: SessionMetaRecord[]) => [...records.filter(({ id }) => id !== 'a'), createRecord('c', 3)]
  await Promise.all([
    storage.create(createRecord('d', 4)),
    storage.changeAll(change),
    storage.create(createRecord('e', 5)),
  ])
  for (const page of [storage, open(IndexedDBSessionMetaStorage, name)]) {
    expect(ids(await page.getAll())).toBe('e d c b')
  }
})

test('the image history comes in pages, the newest first', async () => {
  const storage = open(IndexedDBImageGenerationStorage)
  for (let time = 1; time <= 20; time++) await storage.create(image(`i${time}`, time))
  expect(await storage.getPage()).toMatchObject({ nextCursor: null, total: 20, items: { length: 20 } })
  await storage.create(image('i21', 21))
  const first = await storage.getPage()
  expect(first).toMatchObject({ nextCursor: 20, total: 21 })
  expect(ids(first.items)).toMatch(/^i21 .* i2$/)
  expect(ids((await storage.getPage(20)).items)).toBe('i1')
})

test('late progress of an image leaves its final state', async () => {
  const storage = open(IndexedDBImageGenerationStorage)
  await storage.create({ ...image('i', 1), status: 'generating' })
  await Promise.all([storage.update('i', { status: 'done' }), storage.update('i', { taskId: 't' })])
  expect(await storage.getById('i')).toMatchObject({ status: 'done', taskId: 't' })
})

test('early image records are answered complete', async () => {
  const name = crypto.randomUUID()
  const storage = open(IndexedDBImageGenerationStorage, name)
  await storage.initialize()
  const database = await openDB(name)
  await database.add('records', { id: 'old', createdAt: 1, status: 'done', prompt: 'a cat' })
  database.close()
  expect((await storage.getPage()).items).toEqual([{ ...image('old', 1), prompt: 'a cat' }])
})

test('a database of a newer version is refused, left as it is and reported', async () => {
  const name = crypto.randomUUID()
  const newer = await openDB(name, 2, { upgrade: database => void database.createObjectStore('records') })
  await newer.put('records', 'kept', 'key')
  newer.close()

  const storage = open(IndexedDBImageGenerationStorage, name)
  for (const attempt of [storage.getTotal(), storage.create(image('i', 1))]) {
    await expect(attempt).rejects.toMatchObject({
      name: 'DbSchemaTooNewError',
      dbName: name,
      message: `IndexedDB database "${name}" was created by a newer version of Parlane`,
    })
  }
  expect(useDbSchemaGuardStore.getState().schemaTooNewDbName).toBe(name)
  const check = await openDB(name)
  expect(await check.get('records', 'key')).toBe('kept')
  check.close()
})

test('an upgrade by another window closes this connection and is reported', async () => {
  const name = crypto.randomUUID()
  const storage = open(IndexedDBSessionMetaStorage, name)
  await storage.create(createRecord('a', 1))
  const upgraded = await openDB(name, 2)
  expect(useDbSchemaGuardStore.getState().upgradedElsewhereDbName).toBe(name)
  await upgraded.put('records', createRecord('b', 2))
  upgraded.close()
  expect(ids(await storage.getAll())).toBe('b a')
})
