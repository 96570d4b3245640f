import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { Settings } from '../../../shared/settings/settings'
import { describeError } from '../session/describe-error'
import { applySettingsChange, type SettingsChange } from './settings-update'
import {
  decodePersistedSettings,
  encodePersistedSettings,
  mergeSettingsWithDefaults,
  migrateSettings,
  repairSettings,
  SETTINGS_PERSIST_VERSION,
} from './stored-settings'

export interface SettingsStorage {
  /** The stored value, or nothing. */
  read(): Promise<unknown>
  /** May wait for further changes before it writes. */
  write(value: unknown): Promise<void>
  /** Resolves when all that was handed to `write` is on disk. */
  flush(): Promise<void>
  remove(): Promise<void>
  /** Puts a value aside that could not be read as a whole, before anything is written over it. */
  keep(value: unknown): Promise<void>
}

export interface SettingsLogger {
  log(level: 'error' | 'warn', message: string, data: Record<string, unknown>): unknown
}

export interface SettingsServiceOptions {
  initialSettings?: Settings
  isDesktopLike: boolean | (() => boolean)
  logger?: SettingsLogger
}

export type SettingsListener = (settings: Settings, previous: Settings) => void

/**
 * Holds the one live settings record and is the only writer of the stored one.
 *
 * Until the stored record has been read nothing is written, or defaults would replace what the user has set: changes
 * count at once, are kept, and are made again on the record that arrives. When it can't be read at all, changes live
 * in memory only.
 */
export class SettingsService {
  private settings: Settings
  /** Changes that wait for the stored record; nothing once it is known what is stored. */
  private waitingChanges: SettingsChange[] | undefined = []
  private isWritable = true
  private isDisposed = false
  private hydration: Promise<Settings> | undefined
  private lastWrite: Promise<void> = Promise.resolve()
  private readonly listeners = new Set<SettingsListener>()
  /** Records that listeners are still to hear of. */
  private news: { settings: Settings; previous: Settings }[] = []

  constructor(
    private readonly storage: SettingsStorage,
    private readonly options: SettingsServiceOptions,
  ) {
    this.settings = options.initialSettings ?? createDefaultSettings()
  }

  getSettings(): Settings {
    return this.settings
  }

  /** Reads the stored record, once. Rejects only when the storage can't be read. */
  hydrate(): Promise<Settings> {
    if (this.isDisposed) return Promise.reject(disposedError())
    this.hydration ??= this.load()
    return this.hydration
  }

  /** Throws when the change would make the record invalid; nothing has changed then. */
  updateSettings(change: SettingsChange) {
    if (this.isDisposed) throw disposedError()
    const settings = applySettingsChange(this.settings, change)
    this.waitingChanges?.push(change) // Before the listeners hear, since they may make changes of their own.
    this.publish(settings)
    if (!this.waitingChanges) this.write()
  }

  /** The listener hears of every new record until the returned function is called. */
  subscribe(listener: SettingsListener): () => void {
    if (this.isDisposed) throw disposedError()
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Resolves when every change made so far is on disk, or its failure logged. */
  async flushPersistence(): Promise<void> {
    // Whoever called `hydrate` hears of its failure.
    if (this.waitingChanges?.length) await this.hydration?.catch(() => {})
    await this.lastWrite
    await this.storage.flush()
  }

  /** Removes the stored record; the one in memory stays. */
  async clearPersistedSettings(): Promise<void> {
    if (this.isDisposed) throw disposedError()
    const removal = this.lastWrite.then(() => this.storage.remove())
    this.lastWrite = removal.catch(() => {}) // The caller gets the failure.
    await removal
  }

  /** Writes that have begun still run to their end. */
  dispose() {
    this.isDisposed = true
    this.listeners.clear()
  }

  private async load(): Promise<Settings> {
    let loaded: Settings | undefined
    try {
      loaded = await this.restore(await this.storage.read())
    } catch (error) {
      this.isWritable = false
      this.waitingChanges = undefined
      throw error
    }
    const changes = this.waitingChanges ?? []
    this.waitingChanges = undefined
    if (loaded) {
      for (const change of changes) loaded = this.repeatChange(loaded, change)
      this.publish(loaded)
    }
    if (changes.length) this.write()
    return this.settings
  }

  /** The stored record in its present form, or nothing when there is none. */
  private async restore(value: unknown): Promise<Settings | undefined> {
    const stored = decodePersistedSettings(value)
    if (!stored) {
      if (value !== undefined && value !== null) await this.keepAside(value, ['the whole record'])
      return undefined
    }
    const { isDesktopLike } = this.options
    const { settings, dropped } = repairSettings(stored.settings, record =>
      stored.version === SETTINGS_PERSIST_VERSION
        ? mergeSettingsWithDefaults(record)
        : migrateSettings(
            record,
            stored.version,
            typeof isDesktopLike === 'function' ? isDesktopLike() : isDesktopLike,
          ),
    )
    if (dropped.length) await this.keepAside(value, dropped)
    return settings
  }

  /** Without a copy of what could not be read, nothing may be written over it. */
  private async keepAside(value: unknown, dropped: string[]) {
    this.log('warn', 'Some stored settings could not be read', { dropped })
    try {
      await this.storage.keep(value)
    } catch (error) {
      this.isWritable = false
      this.log('error', 'Failed to keep the unreadable settings; changes are not written', describeFailure(error))
    }
  }

  private repeatChange(settings: Settings, change: SettingsChange): Settings {
    try {
      return applySettingsChange(settings, change)
    } catch (error) {
      this.log('error', 'A change made while settings were loading does not fit them', describeFailure(error))
      return settings
    }
  }

  /** Every listener hears of every record, in order; a change that a listener makes is told after the present one. */
  private publish(settings: Settings) {
    this.news.push({ settings, previous: this.settings })
    this.settings = settings
    if (this.news.length > 1) return
    for (const { settings, previous } of this.news) {
      for (const listener of [...this.listeners]) this.tell(listener, settings, previous)
    }
    this.news = []
  }

  private tell(listener: SettingsListener, settings: Settings, previous: Settings) {
    try {
      listener(settings, previous)
    } catch (error) {
      this.log('error', 'A listener of the settings failed', describeFailure(error))
    }
  }

  private write() {
    if (!this.isWritable) return
    const value = encodePersistedSettings(this.settings)
    this.lastWrite = this.lastWrite
      .then(() => this.storage.write(value))
      .catch(error => this.log('error', 'Failed to persist settings', describeFailure(error)))
  }

  private log(level: 'error' | 'warn', message: string, data: Record<string, unknown>) {
    // A logger that fails has nobody left to tell.
    Promise.resolve()
      .then(() => this.options.logger?.log(level, message, data))
      .catch(() => {})
  }
}

function disposedError(): Error {
  return new Error('SettingsService has been disposed')
}

function describeFailure(error: unknown) {
  return { error: describeError(error) }
}
