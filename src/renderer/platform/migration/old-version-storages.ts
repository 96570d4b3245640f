import type { Bridge } from '../../../bridge/bridge'
import { getLogger } from '../logging/logger'
import { StorageKey } from '../storage/storage-keys'

const log = getLogger('migration')

/** A place where an older version has kept its values. */
export interface OldVersionStorage {
  /** Names the place in the log, and in the note of what was moved. */
  getStorageType(): string
  /** Null when there is none. */
  getStoreValue(key: string): Promise<unknown>
  setStoreValue(key: string, value: unknown): Promise<void>
  delStoreValue(key: string): Promise<void>
  getAllStoreKeys(): Promise<string[]>
  getAllStoreValues(): Promise<Record<string, unknown>>
  setAllStoreValues(values: Readonly<Record<string, unknown>>): Promise<void>
}

/** The places that are worth looking at. */
export function getOldVersionStorages(platform: { type: 'desktop' | 'web'; ipc: Bridge }): OldVersionStorage[] {
  return platform.type === 'desktop' ? [new DesktopFileStorage(platform.ipc)] : [new LocalStorage()]
}

/** The settings file of the main process, which once held the chats as well. */
export class DesktopFileStorage implements OldVersionStorage {
  constructor(private readonly ipc: Bridge) {}

  getStorageType(): string {
    return 'DESKTOP_FILE'
  }

  async getStoreValue(key: string): Promise<unknown> {
    return (await this.ipc.invoke('getStoreValue', key)) ?? null
  }

  setStoreValue(key: string, value: unknown): Promise<void> {
    return this.ipc.invoke('setStoreValue', key, JSON.stringify(value))
  }

  delStoreValue(key: string): Promise<void> {
    return this.ipc.invoke('delStoreValue', key)
  }

  getAllStoreKeys(): Promise<string[]> {
    return this.ipc.invoke('getAllStoreKeys')
  }

  async getAllStoreValues(): Promise<Record<string, unknown>> {
    return JSON.parse(await this.ipc.invoke('getAllStoreValues'))
  }

  /** Writes the file once, however many values there are. */
  setAllStoreValues(values: Readonly<Record<string, unknown>>): Promise<void> {
    return this.ipc.invoke('setAllStoreValues', JSON.stringify(values))
  }
}

/** All other entries of the local storage belong to today's screens. */
const VALID_STORAGE_KEYS: readonly string[] = [
  StorageKey.ConfigVersion,
  StorageKey.Configs,
  StorageKey.Settings,
  StorageKey.MyCopilots,
  StorageKey.ChatSessions,
]

/** The browser's local storage, which held everything where there is no main process. */
export class LocalStorage implements OldVersionStorage {
  getStorageType(): string {
    return 'LOCAL_STORAGE'
  }

  /** Fails when there is a text that can't be read. */
  async getStoreValue(key: string): Promise<unknown> {
    const text = localStorage.getItem(key)
    return text ? JSON.parse(text) : null
  }

  async setStoreValue(key: string, value: unknown): Promise<void> {
    localStorage.setItem(key, JSON.stringify(value))
  }

  async delStoreValue(key: string): Promise<void> {
    localStorage.removeItem(key)
  }

  async getAllStoreKeys(): Promise<string[]> {
    return VALID_STORAGE_KEYS.filter(key => localStorage.getItem(key) !== null)
  }

  /** Without those that can't be read. */
  async getAllStoreValues(): Promise<Record<string, unknown>> {
    const values: Record<string, unknown> = {}
    for (const key of await this.getAllStoreKeys()) {
      try {
        values[key] = await this.getStoreValue(key)
      } catch (error) {
        log.error(`Failed to parse stored value for key ${key}`, error)
      }
    }
    return values
  }

  async setAllStoreValues(values: Readonly<Record<string, unknown>>): Promise<void> {
    for (const [key, value] of Object.entries(values)) await this.setStoreValue(key, value)
  }
}
