import { partition } from 'es-toolkit'
import type { Bridge } from '../../../bridge/bridge'
import { explainStorageError } from '../databases/storage-errors'
import type { LocalValues } from './local-values/local-values'
import type { KeyCopy } from './local-values/storage-worker'
import { createBlobFinder } from './named-blobs'
import { trackBlobWrite } from './recent-blob-writes'
import { serialize } from './serialize'
import { StorageKey } from './storage-keys'

/** The main process reads these itself, so they live in its settings file; all other values live in the page. */
const FILE_KEYS: ReadonlySet<string> = new Set([
  StorageKey.Configs,
  StorageKey.Settings,
  StorageKey.KeptSettings,
  StorageKey.ConfigVersion,
])

export type StorePlatform = ReturnType<typeof storePlatform>

/** Where values and blobs physically are; the storage facade stands on it. */
export function storePlatform(ipc: Bridge, values: LocalValues) {
  const isInFile = (key: string) => ipc.hasMainProcess && FILE_KEYS.has(key)
  /** Counts the changes of each key in the settings file. */
  const fileChanges = new Map<string, number>()
  const countFileChange = (key: string) => fileChanges.set(key, (fileChanges.get(key) ?? 0) + 1)

  /** Null is never stored: it would read like nothing here, but not in the main process. */
  async function setStoreValue(key: string, value: unknown): Promise<void> {
    if (value === null || value === undefined) return delStoreValue(key)
    if (!isInFile(key)) return values.set(key, value)
    countFileChange(key)
    const json = serialize(key, () => JSON.stringify(value))
    await explainFailure(ipc.invoke('setStoreValue', key, json))
  }

  async function delStoreValue(key: string): Promise<void> {
    if (!isInFile(key)) return values.delete(key)
    countFileChange(key)
    await explainFailure(ipc.invoke('delStoreValue', key))
  }

  return {
    getStorageType: () => 'INDEXEDDB',
    needStoreInFile: isInFile,

    setStoreValue,
    delStoreValue,
    /** Stores a default, but never over a value. */
    async setStoreValueIfMissing(key: string, value: unknown): Promise<void> {
      if (!isInFile(key)) return values.setIfMissing(key, value)
      const changes = fileChanges.get(key)
      const stored = await ipc.invoke('getStoreValue', key)
      const isMissing = stored === null || stored === undefined
      if (isMissing && fileChanges.get(key) === changes) await setStoreValue(key, value)
    },
    /** Null when there is none, or none that can be read; of the page's own also one without the pattern. */
    getStoreValue: (key: string, having?: RegExp): Promise<unknown> =>
      isInFile(key) ? ipc.invoke('getStoreValue', key) : values.get(key, having),
    async getAllStoreValues(): Promise<Record<string, unknown>> {
      const [inPage, json] = await Promise.all([values.getAll(), ipc.invoke('getAllStoreValues')])
      const inFile = Object.entries(JSON.parse(json)).filter(([key]) => isInFile(key))
      return { ...inPage, ...Object.fromEntries(inFile) }
    },
    async getAllStoreKeys(): Promise<string[]> {
      const keys = await Promise.all([values.getAllKeys(), ipc.invoke('getAllStoreKeys')])
      return keys.flat()
    },
    /** Which of the blobs these values name. */
    async findNamedBlobs(keys: readonly string[], blobs: readonly string[]): Promise<string[]> {
      const [inFile, inPage] = partition(keys, isInFile)
      const fromFile = await Promise.all(inFile.map(key => ipc.invoke('getStoreValue', key)))
      const found = inPage.length > 0 ? await values.findBlobs(inPage, blobs) : []
      return [...found, ...createBlobFinder(blobs)(JSON.stringify(fromFile))]
    },
    async setAllStoreValues(entries: Readonly<Record<string, unknown>>): Promise<void> {
      await Promise.all(Object.entries(entries).map(([key, value]) => setStoreValue(key, value)))
    },
    /** For values of the page alone, see `LocalValues`. */
    copyStoreValues: (copies: readonly KeyCopy[]) => values.copyAll(copies),
    delAllStoreValues: (keys: readonly string[]) => values.deleteAll(keys),
    /** Writes at once what would come too late in any other way: the page is being left. */
    writeWhileLeaving(entries: ReadonlyMap<string, unknown>): void {
      values.writeWhileLeaving(new Map([...entries].filter(([key]) => !isInFile(key))))
      for (const [key, value] of entries) {
        if (isInFile(key)) setStoreValue(key, value).catch(() => {}) // Nobody is left to tell.
      }
    },

    getStoreBlob: (key: string) => ipc.invoke('getStoreBlob', key),
    setStoreBlob(key: string, text: string) {
      trackBlobWrite(key)
      return explainFailure(ipc.invoke('setStoreBlob', key, text))
    },
    delStoreBlob: (key: string) => explainFailure(ipc.invoke('delStoreBlob', key)),
    listStoreBlobKeys: () => ipc.invoke('listStoreBlobKeys'),

    encryptSecret: (secret: string) => ipc.invoke('encryptSecret', secret),
    decryptSecret: (encrypted: string) => ipc.invoke('decryptSecret', encrypted),
    getDamagedKeyFile: () => ipc.invoke('secrets:damaged-key'),
  }
}

async function explainFailure(writing: Promise<void>): Promise<void> {
  try {
    await writing
  } catch (error) {
    throw explainStorageError(error)
  }
}
