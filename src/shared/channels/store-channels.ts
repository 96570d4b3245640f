import type { Settings } from '../settings/settings'
import { channel } from './channel'

/**
 * Below this path lies the text of each blob, by its key. What comes over the bridge goes through the page, which a picture
 * would hold up; a worker fetches it from here.
 */
export const BLOBS = '/blobs/'

/** The settings file and the blobs of the main process. */
export const storeChannels = {
  getStoreValue: channel<(key: string) => unknown>(),
  setStoreValue: channel<(key: string, json: string) => void>(),
  delStoreValue: channel<(key: string) => void>(),
  /** The whole content as JSON text. */
  getAllStoreValues: channel<() => string>(),
  getAllStoreKeys: channel<() => string[]>(),
  /** Puts in each entry of a record, given as JSON text; keys that it does not name keep their values. */
  setAllStoreValues: channel<(json: string) => void>(),
  getConfig: channel<() => { uuid: string }>(),
  getSettings: channel<() => Settings>(),

  getStoreBlob: channel<(key: string) => string | null>(),
  setStoreBlob: channel<(key: string, text: string) => void>(),
  /** Keeps a copy of a file as a data URL, unless the blob is there already. */
  copyFileToBlob: channel<(key: string, path: string, mediaType: string) => void>(),
  delStoreBlob: channel<(key: string) => void>(),
  listStoreBlobKeys: channel<() => string[]>(),

  /** Encrypts a secret that the page keeps in its own storage. */
  encryptSecret: channel<(secret: string) => string>(),
  /** Null when the text was encrypted with a key that is no longer there. */
  decryptSecret: channel<(encrypted: string) => string | null>(),
  /** Where this start has put the damaged key of all secrets; null when it was sound. */
  'secrets:damaged-key': channel<() => string | null>(),
}
