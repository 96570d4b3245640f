import type { Service, ServiceParts } from '../startup/services'
import { getConfig } from '../store/store'
import { readRecord } from './read-record'

export function createStoreService({ handle, store }: ServiceParts): Service {
  handle('getStoreValue', (_, key) => store.get(key))
  handle('setStoreValue', (_, key, json) => store.set(key, JSON.parse(json)))
  handle('delStoreValue', (_, key) => store.delete(key))
  handle('getAllStoreValues', () => JSON.stringify(store.getAll()))
  handle('getAllStoreKeys', () => Object.keys(store.getAll()))
  handle('setAllStoreValues', (_, json) => store.assign(readRecord(json)))
  handle('getConfig', () => getConfig())
  // Brings the whole settings schema with it, which the first window need not wait for.
  handle('getSettings', async () => (await import('../store/settings')).getSettings())

  handle('getStoreBlob', (_, key) => store.blobs.getStoreBlob(key))
  handle('setStoreBlob', (_, key, text) => store.blobs.setStoreBlob(key, text))
  handle('delStoreBlob', (_, key) => store.blobs.delStoreBlob(key))
  handle('listStoreBlobKeys', () => store.blobs.listStoreBlobKeys())

  handle('encryptSecret', (_, secret) => store.secrets.seal(secret))
  handle('decryptSecret', (_, encrypted) => store.secrets.open(encrypted))
  return { name: 'Store' }
}
