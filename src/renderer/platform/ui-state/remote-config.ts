import { atom, getDefaultStore } from 'jotai'
import type { RemoteConfig } from '../../../shared/models/call/model-dependencies'
import { storage } from '../storage'
import { StorageKey } from '../storage/storage-keys'

/** What the hosted service says of itself, as it was last heard. Empty until the start has loaded it. */
export const remoteConfigAtom = atom<RemoteConfig>({})

let loading: Promise<void> | undefined

export function getRemoteConfig(): RemoteConfig {
  return getDefaultStore().get(remoteConfigAtom)
}

export function loadRemoteConfig(): Promise<void> {
  loading ??= load()
  return loading
}

/** Counts at once, and is stored together with what was known before. */
export async function updateRemoteConfig(news: RemoteConfig): Promise<void> {
  getDefaultStore().set(remoteConfigAtom, known => ({ ...known, ...news }))
  await loadRemoteConfig()
  storage.setItem(StorageKey.RemoteConfig, getRemoteConfig())
}

async function load(): Promise<void> {
  const stored = await storage.getItem<RemoteConfig | null>(StorageKey.RemoteConfig, null)
  // What the service has said meanwhile is newer.
  getDefaultStore().set(remoteConfigAtom, known => ({ ...stored, ...known }))
}
