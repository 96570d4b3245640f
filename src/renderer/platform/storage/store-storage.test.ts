import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { StorageFullError } from '../databases/storage-errors'
import type { StorePlatform } from './store-platform'
import { StoreStorage } from './store-storage'

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => void vi.useRealTimers())

/** Keeps values in a map and notes each write with its time. */
function createStorage(failure = new Error('no room')) {
  const values = new Map<string, unknown>()
  const writes: string[] = []
  const failing = new Set<string>()
  const write = async (key: string, value: unknown) => {
    writes.push(`${Date.now()} ${key} ${JSON.stringify(value)}`)
    if (failing.has(key)) throw failure
    if (value === null) values.delete(key)
    else values.set(key, value)
  }
  const platform: Partial<StorePlatform> = {
    getStoreValue: async key => values.get(key) ?? null,
    setStoreValue: write,
    delStoreValue: key => write(key, null),
    getAllStoreValues: async () => Object.fromEntries(values),
    getAllStoreKeys: async () => [...values.keys()],
    setAllStoreValues: async all => {
      for (const [key, value] of Object.entries(all)) await write(key, value)
    },
    setStoreValueIfMissing: async (key, value) => {
      if (!values.has(key)) await write(key, value)
    },
  }
  return { storage: new StoreStorage(platform as StorePlatform), values, writes, failing }
}

test.each<[string, number, string[]]>([
  ['ten changes', 10, ['1400 a 9']],
  ['thirty changes', 30, ['2000 a 19', '3400 a 29']],
])('%s 100 ms apart are written when it is quiet, or after two seconds', async (_, count, expected) => {
  const { storage, writes } = createStorage()
  for (let change = 0; change < count; change++) {
    storage.setItem('a', change)
    expect(await storage.getItem('a', null)).toBe(change)
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(5000)
  expect(writes).toEqual(expected)
})

test('the newest write of a key wins, whichever way it went', async () => {
  const { storage, values } = createStorage()
  for (const key of ['a', 'b', 'c']) storage.setItem(key, 'old')
  await Promise.all([storage.setItemNow('a', 'new'), storage.removeItem('b'), storage.setAll({ c: 'new' })])
  await vi.advanceTimersByTimeAsync(5000)
  expect(Object.fromEntries(values)).toEqual({ a: 'new', c: 'new' })
})

test('what still waits is part of the whole', async () => {
  const { storage } = createStorage()
  await storage.setItemNow('a', 'old')
  storage.setItem('a', 'new')
  storage.setItem('b', 1)
  expect(await storage.getAllKeys()).toEqual(['a', 'b'])
  storage.setItem('b', 2)
  expect(await storage.getAll()).toEqual({ a: 'new', b: 2 })
})

test('a default is stored where nothing is, but no null and nothing over a newer value', async () => {
  const { storage, values } = createStorage()
  expect(await storage.getItem('list', [])).toEqual([])
  expect(await storage.getItem('settings', null)).toBeNull()
  const reading = storage.getItem('mode', 'default')
  storage.setItem('mode', 'chosen')
  expect(await reading).toBe('chosen')
  await vi.advanceTimersByTimeAsync(5000)
  expect([...values]).toEqual([
    ['list', []],
    ['mode', 'chosen'],
  ])

  const config = { uuid: 'u' }
  expect(await storage.getItem('configs', config)).toBe(config)
  expect(values.get('configs')).toBe(config)
})

test('a put-off write that fails is told, kept and tried again', async () => {
  const { storage, values, failing } = createStorage()
  const failures: string[] = []
  storage.onWriteFailure((error, key) => failures.push(`${key}: ${error}`))
  failing.add('a')
  storage.setItem('a', 1)
  await vi.advanceTimersByTimeAsync(500)
  expect(failures).toEqual(['a: Error: no room'])
  expect(await storage.getItem('a', null)).toBe(1)

  failing.clear()
  await storage.flush()
  expect(values.get('a')).toBe(1)
})

test('what a full disk does not take is told once and written as soon as there is room', async () => {
  const { storage, values, failing } = createStorage(new StorageFullError(null))
  const failures: string[] = []
  storage.onWriteFailure((_, key) => failures.push(key))
  failing.add('a')
  storage.setItem('a', 1)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(failures).toEqual(['a'])
  failing.clear()
  await vi.advanceTimersByTimeAsync(2000)
  expect(values.get('a')).toBe(1)
})

test('while a backup is restored only the restoring writes, and nothing is lost when it fails', async () => {
  const { storage, values, failing } = createStorage(new StorageFullError(null))
  storage.setItem('draft', 'typed')
  storage.setItem('settings', 'old state')
  const restore = await storage.takeOver()
  expect(Object.fromEntries(values)).toEqual({ draft: 'typed', settings: 'old state' })
  await restore.storage.setItemNow('settings', 'restored')
  storage.setItem('settings', 'newer state')
  await expect(storage.setItemNow('session:1', {})).rejects.toThrow('while a backup is being restored')
  await storage.flush()
  await vi.advanceTimersByTimeAsync(5000)
  expect(values.get('settings')).toBe('restored')

  restore.release()
  await storage.flush()
  expect(values.get('settings')).toBe('newer state')

  failing.add('draft')
  storage.setItem('draft', 'typed more')
  await expect(storage.takeOver()).rejects.toThrow(StorageFullError)
  failing.clear()
  await storage.flush()
  expect(values.get('draft')).toBe('typed more')
})
