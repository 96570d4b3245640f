/*
 * Gives the page access to the stored values, the blobs and the encryption of secrets. Arguments
 * pass a schema before they reach the store. Values of any shape travel as JSON text when the page
 * sets them, and plain strings serve for keys and blob contents. A path for `copyFileToBlob` first
 * goes through `ProgramSecrets`, and only what that resolves to is copied.
 */
import { z } from 'zod'
import { jsonText } from '../../shared/json-text'
import { ProgramSecrets } from '../documents/files/program-secrets'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { damagedKeyFile } from '../store/secret-key'
import { getSettings } from '../store/settings'
import { getConfig } from '../store/store'

/**
 * Used for keys, paths and contents alike; an empty string passes.
 */
const text = z.string()
/**
 * Has to be an object; its values may be of any kind.
 */
const entries = jsonText(z.record(z.string(), z.unknown()))

export function createStoreService({ store, userData }: ServiceParts): Service {
  const secrets = new ProgramSecrets(userData)
  return {
    name: 'Store',
    answers: {
      getStoreValue: checked(text, (_, key) => store.get(key)),
      setStoreValue: checked(text, jsonText(z.unknown()), (_, key, value) => store.set(key, value)),
      delStoreValue: checked(text, (_, key) => store.delete(key)),
      // The whole store goes out as one JSON text, unlike a single value, which is returned as it
      // is.
      getAllStoreValues: () => JSON.stringify(store.getAll()),
      getAllStoreKeys: () => Object.keys(store.getAll()),
      setAllStoreValues: checked(entries, (_, values) => store.assign(values)),
      getConfig: () => getConfig(),
      getSettings: () => getSettings(),

      getStoreBlob: checked(text, (_, key) => store.blobs.getStoreBlob(key)),
      setStoreBlob: checked(text, text, (_, key, content) => store.blobs.setStoreBlob(key, content)),
      copyFileToBlob: checked(text, text, text, async (_, key, path, type) =>
        store.blobs.copyFileToBlob(key, await secrets.resolve(path), type),
      ),
      delStoreBlob: checked(text, (_, key) => store.blobs.delStoreBlob(key)),
      listStoreBlobKeys: () => store.blobs.listStoreBlobKeys(),

      encryptSecret: checked(text, (_, secret) => store.secrets.seal(secret)),
      decryptSecret: checked(text, (_, encrypted) => store.secrets.open(encrypted)),
      'secrets:damaged-key': () => damagedKeyFile,
    },
  }
}
