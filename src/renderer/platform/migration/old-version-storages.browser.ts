/*
 * Checks both places where an older version may have kept its values: the real local storage of
 * the browser, and the settings file, played by a map behind a bridge. The local storage is shared
 * by the tests and therefore emptied after each of them.
 */
import { afterEach, expect, test } from 'vitest'
import { createBridge } from '../../../bridge/bridge'
import { getOldVersionStorages } from './old-version-storages'

/**
 * Rejects every call, so a web storage that asked the main process would fail the test.
 */
const nowhere = createBridge({ invoke: () => Promise.reject(new Error('Not asked')), on: () => () => {} })

afterEach(() => localStorage.clear())

test('in a browser only what an old version has left is found, and one damaged value hides no other', async () => {
  localStorage.setItem('chat-sessions', '[{"id":"1"}]')
  // Cut off in the middle: reading all values leaves it out, while asking for this key alone
  // throws.
  localStorage.setItem('settings', '{"theme":')
  // Not one of the old keys, so it must not be listed.
  localStorage.setItem('initial-theme', 'dark')
  const [storage, ...others] = getOldVersionStorages({ type: 'web', ipc: nowhere })
  expect(others).toEqual([])
  expect((await storage?.getAllStoreKeys())?.toSorted()).toEqual(['chat-sessions', 'settings'])
  expect(await storage?.getAllStoreValues()).toEqual({ 'chat-sessions': [{ id: '1' }] })
  await expect(storage?.getStoreValue('settings')).rejects.toThrow(SyntaxError)
  expect(await storage?.getStoreValue('myCopilots')).toBeNull()
})

test('on the desktop it is the file of the main process, and a value that is written there reads the same', async () => {
  const file = new Map<string, unknown>([['configVersion', 9]])
  // Values go in as JSON text and come back one by one as they are, but all together as text
  // again: 'a' is sent as '"a"', parsed here, and read as 'a'.
  const answers: Record<string, (...args: string[]) => unknown> = {
    getStoreValue: key => file.get(key!),
    setStoreValue: (key, json) => void file.set(key!, JSON.parse(json!)),
    getAllStoreValues: () => JSON.stringify(Object.fromEntries(file)),
    setAllStoreValues: json => {
      for (const [key, value] of Object.entries(JSON.parse(json!))) file.set(key, value)
    },
  }
  const invoke = async (channel: string, ...args: string[]) => answers[channel]?.(...args)
  const [storage] = getOldVersionStorages({
    type: 'desktop',
    ipc: createBridge({ invoke: invoke as never, on: () => () => {} }),
  })
  expect(storage?.getStorageType()).toBe('DESKTOP_FILE')
  await storage?.setStoreValue('migrated', 'a')
  await storage?.setAllStoreValues({ 'session:1': { id: '1' } })
  expect(await storage?.getStoreValue('migrated')).toBe('a')
  // The map answers undefined, which the storage turns into null.
  expect(await storage?.getStoreValue('nothing')).toBeNull()
  expect(await storage?.getAllStoreValues()).toEqual({ configVersion: 9, migrated: 'a', 'session:1': { id: '1' } })
})
