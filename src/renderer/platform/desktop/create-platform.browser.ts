import { deleteDB } from 'idb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridge } from '../../../bridge/bridge'
import { LocalValues } from '../storage/local-values/local-values'
import { isBlobRecentlyWritten } from '../storage/recent-blob-writes'
import { StorageKeyGenerator } from '../storage/storage-keys'
import { createPlatform, type Platform } from './create-platform'
import { getOS } from './operating-system'

/** Stands in for the main process: a store file, and fixed answers to the rest. */
const file = new Map<string, unknown>()
const calls: unknown[][] = []
const answers: Record<string, (...args: any[]) => unknown> = {
  getStoreValue: key => file.get(key),
  setStoreValue: (key, json) => void file.set(key, JSON.parse(json)),
  delStoreValue: key => void file.delete(key),
  getAllStoreValues: () => JSON.stringify(Object.fromEntries(file)),
  getAllStoreKeys: () => [...file.keys()],
  getVersion: () => '1.22.0',
  getLocale: () => 'pt-BR',
  getPlatform: () => 'linux',
  'frame:file-path': () => '/home/a.txt',
}
const bridge = createBridge({
  invoke: (async (channel: string, ...args: unknown[]) => {
    calls.push([channel, ...args])
    return answers[channel]?.(...args)
  }) as never,
  on: () => () => {},
})

let name: string
let values: LocalValues
let platform: Platform
beforeEach(() => {
  name = crypto.randomUUID()
  values = new LocalValues(name)
  platform = createPlatform(bridge, values)
  file.clear()
  calls.length = 0
})
afterEach(async () => {
  await values.close()
  await deleteDB(name)
  await deleteDB('parlane-cache')
})

test('settings go to the file of the main process, all else stays in the page', async () => {
  file.set('lastShownAboutDialogVersion', '1.0.0')
  await platform.setAllStoreValues({ settings: { theme: 1 }, 'session:1': { id: '1' }, configVersion: 15 })
  expect([...file.keys()]).toEqual(['lastShownAboutDialogVersion', 'settings', 'configVersion'])
  expect(await platform.getStoreValue('settings')).toEqual({ theme: 1 })
  expect(await platform.getStoreValue('session:1')).toEqual({ id: '1' })
  expect(await platform.getAllStoreValues()).toEqual({
    'session:1': { id: '1' },
    settings: { theme: 1 },
    configVersion: 15,
  })
  expect(await platform.getAllStoreKeys()).toEqual([
    'session:1',
    'lastShownAboutDialogVersion',
    'settings',
    'configVersion',
  ])
})

test('neither file nor page ever holds null, and no default takes the place of a value', async () => {
  for (const key of ['settings', 'onboarding']) {
    await platform.setStoreValue(key, null)
    expect(await platform.getAllStoreKeys()).not.toContain(key)
    const done = Promise.all([platform.setStoreValueIfMissing(key, 'default'), platform.setStoreValue(key, 'chosen')])
    await done
    await platform.setStoreValueIfMissing(key, 'default')
    expect(await platform.getStoreValue(key)).toBe('chosen')
  }
})

test('what the program is and where it runs is asked once', async () => {
  const both = await Promise.all([platform.getVersion(), platform.getVersion()])
  expect([...both, await platform.getVersion()]).toEqual(['1.22.0', '1.22.0', '1.22.0'])
  expect(await platform.getLocale()).toBe('pt-PT')
  await platform.getLocale()
  expect(calls).toEqual([['getVersion'], ['getLocale']])
})

test('a picked file is named by its path once that is known, and keeps its name', async () => {
  const [known, unknown] = [0, 1].map(() => new File(['12 bytes ...'], 'a.txt', { lastModified: 5 }))
  expect(await platform.getLocalFilePath(known!)).toBe('/home/a.txt')
  expect(StorageKeyGenerator.fileUniqKey(known!)).toBe('file:/home/a.txt-12-5')
  expect(StorageKeyGenerator.fileUniqKey(unknown!)).toBe('file:a.txt-12-5')
  await platform.getLocalFilePath(unknown!)
  expect(StorageKeyGenerator.fileUniqKey(unknown!)).toBe('file:a.txt-12-5')
})

test('a file without a path is read in the page when it is a plain text, and never with wrong letters', async () => {
  const made = (name: string, content: BlobPart) => new File([content], name)
  const read = (file: File) => noPaths.parseFileLocally(file)
  const noPaths = createPlatform({ ...bridge, getPathForFile: async () => '' }, values)
  expect(await read(made('a.MD', 'Zoë'))).toEqual({ isSupported: true, text: 'Zoë' })
  expect(await read(made('a.txt', new Uint8Array([0x5a, 0x6f, 0xeb])))).toEqual({ isSupported: false })
  expect(await read(made('a.pdf', '%PDF'))).toEqual({ isSupported: false })
  expect(await noPaths.storeRawCopy(made('a.pdf', '%PDF'), 'a_raw')).toBe(false)
})

test('whoever stops reading a file hears of it, and so does the main process', async () => {
  const stop = new AbortController()
  let finish = (_: string) => {}
  answers.parseFileLocally = () => new Promise(resolve => (finish = resolve))
  answers['parser:cancel-local-parse'] = () => finish('{"isSupported":false}')
  const reading = platform.parseFileLocally(new File(['x'], 'a.pdf'), { signal: stop.signal })
  await vi.waitFor(() => expect(calls.at(-1)?.[0]).toBe('parseFileLocally'))
  stop.abort()
  await expect(reading).rejects.toMatchObject({ name: 'AbortError' })
  const { parseId } = JSON.parse(String(calls.at(-2)?.[1]))
  expect(calls.at(-1)).toEqual(['parser:cancel-local-parse', parseId])
  await expect(platform.parseFileLocally(new File(['x'], 'a.pdf'), { signal: stop.signal })).rejects.toThrow('aborted')

  const stopMineru = new AbortController()
  answers['parser:parse-file-with-mineru'] = () => {
    stopMineru.abort()
    return { success: false, cancelled: true }
  }
  const asked = platform.parseFileWithMineru(new File(['x'], 'a.pdf'), 'key', stopMineru.signal)
  await expect(asked).rejects.toMatchObject({ name: 'AbortError' })
  expect(calls.at(-1)).toEqual(['parser:cancel-mineru-parse', '/home/a.txt'])
})

test('a new blob is known as new, and an event carries the platform', async () => {
  await platform.setStoreBlob('picture:a', 'data:')
  expect(isBlobRecentlyWritten('picture:a', 600_000)).toBe(true)
  expect(isBlobRecentlyWritten('picture:b', 600_000)).toBe(false)
  await platform.trackingEvent('opened', { a: 1, parlane_platform: 'x' })
  expect(JSON.parse(String(calls.at(-1)?.[1]))).toEqual({
    name: 'opened',
    params: { a: 1, parlane_platform: 'linux', parlane_platform_type: 'desktop' },
  })
})

test.each([
  ['Mozilla/5.0 (X11; Linux x86_64)', 'Linux'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64)', 'Windows'],
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)', 'Mac'],
  ['curl', 'Unknown'],
])('%s is %s', (userAgent, system) => expect(getOS(userAgent)).toBe(system))

test('a knowledge base that could not be deleted is told, but not one that is gone already', async () => {
  const controller = platform.getKnowledgeBaseController()
  answers['kb:delete'] = () => ({ success: false, error: 'The disk is full' })
  await expect(controller.delete(1)).rejects.toThrow('The disk is full')
  answers['kb:delete'] = id => ({ success: false, error: `Knowledge base ${id} not found` })
  await controller.delete(1)
})
