import type { Shell } from '../shell/shell'
import { getConfig, type Store } from '../store/store'
import { readRecord } from './read-record'

export function answerStoreChannels({ shell, store }: { shell: Shell; store: Store }): void {
  shell.handle('getStoreValue', (_, key) => store.get(key))
  shell.handle('setStoreValue', (_, key, json) => store.set(key, JSON.parse(json)))
  shell.handle('delStoreValue', (_, key) => store.delete(key))
  shell.handle('getAllStoreValues', () => JSON.stringify(store.getAll()))
  shell.handle('getAllStoreKeys', () => Object.keys(store.getAll()))
  shell.handle('setAllStoreValues', (_, json) => store.assign(readRecord(json)))
  shell.handle('getConfig', () => getConfig())
  // Brings the whole settings schema with it, which the first window need not wait for.
  shell.handle('getSettings', async () => (await import('../store/settings')).getSettings())

  shell.handle('getStoreBlob', (_, key) => store.blobs.getStoreBlob(key))
  shell.handle('setStoreBlob', (_, key, text) => store.blobs.setStoreBlob(key, text))
  shell.handle('delStoreBlob', (_, key) => store.blobs.delStoreBlob(key))
  shell.handle('listStoreBlobKeys', () => store.blobs.listStoreBlobKeys())

  shell.handle('encryptSecret', (_, secret) => store.secrets.seal(secret))
  shell.handle('decryptSecret', (_, encrypted) => store.secrets.open(encrypted))
}
