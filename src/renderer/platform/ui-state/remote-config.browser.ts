/*
 * Checks that stored and fresh remote configuration merge in the right order, in memory and in
 * storage, and that the current chat is known as soon as its module runs.
 */
import { getDefaultStore } from 'jotai'
import { expect, test } from 'vitest'
import { storage } from '../storage'
import { StorageKey } from '../storage/storage-keys'
import { getRemoteConfig, loadRemoteConfig, updateRemoteConfig } from './remote-config'

const store = getDefaultStore()

test('what the service said stays, and what it says now counts more', async () => {
  const stored = { setting_parlaneai_first: true, other: 1 }
  await storage.setItemNow(StorageKey.RemoteConfig, stored)
  // The update sets its value before it first waits, while the load is still reading. The load
  // then spreads the stored entry beneath what is known, so false beats the stored true and
  // "other" survives.
  await Promise.all([loadRemoteConfig(), updateRemoteConfig({ setting_parlaneai_first: false })])
  expect(getRemoteConfig()).toEqual({ setting_parlaneai_first: false, other: 1 })
  expect(await storage.getItem(StorageKey.RemoteConfig, null)).toEqual(getRemoteConfig())
})

test('the open chat is known before any screen asks', async () => {
  localStorage.setItem('_currentSessionIdCachedAtom', '"s1"')
  // Imported here because a static import would run before the entry above is written.
  const { currentSessionIdAtom } = await import('./current-session')
  expect(store.get(currentSessionIdAtom)).toBe('s1')
})
