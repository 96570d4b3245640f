import type { SettingsStorage } from '../../core/settings/settings-service'
import { StorageKey } from './storage-keys'
import type { StoreStorage } from './store-storage'

export const SETTINGS_STORAGE_KEY = StorageKey.Settings

/** Where the settings service keeps its record: in the main process's file, which encrypts the secrets in it. */
export class RendererSettingsStorage implements SettingsStorage {
  constructor(private readonly storage: StoreStorage) {}

  read(): Promise<unknown> {
    return this.storage.getItem(SETTINGS_STORAGE_KEY, null)
  }

  /** Changes come in quick succession, as while typing, so they are written with a delay. */
  async write(settings: unknown): Promise<void> {
    this.storage.setItem(SETTINGS_STORAGE_KEY, settings)
  }

  flush(): Promise<void> {
    return this.storage.flush()
  }

  remove(): Promise<void> {
    return this.storage.removeItem(SETTINGS_STORAGE_KEY)
  }

  keep(record: unknown): Promise<void> {
    return this.storage.setItemNow(StorageKey.KeptSettings, record)
  }
}
