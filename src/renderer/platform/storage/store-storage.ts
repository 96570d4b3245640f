import { StorageFailure } from '../databases/storage-errors'
import { getLogger } from '../logging/logger'
import type { KeyCopy } from './local-values/storage-worker'
import { createBlobFinder } from './named-blobs'
import { StorageKey } from './storage-keys'
import type { StorePlatform } from './store-platform'

const log = getLogger('base-storage')

/** Reads and writes values and blobs by key, each where the platform keeps it. An absent value and null are the same. */
export class BaseStorage {
  private readonly running = new Set<Promise<unknown>>()

  constructor(protected readonly platform: StorePlatform) {}

  getStorageType(): string {
    return this.platform.getStorageType()
  }

  /**
   * The stored value; where there is none, the given one, which is then stored unless it is null. With a pattern, one
   * without it in its JSON text may count as missing: a search is spared the reading.
   */
  async getItem<Value>(key: string, initialValue: Value, having?: RegExp): Promise<Value> {
    const value = await this.read(key, having)
    if (key === StorageKey.Settings) logEmptySettings(value)
    if (value !== null && value !== undefined) return value as Value
    if (initialValue !== null && initialValue !== undefined) void this.storeDefault(key, initialValue)
    return initialValue
  }

  setItem(key: string, value: unknown): Promise<void> | void {
    return this.setItemNow(key, value)
  }

  /** Resolves when the value is stored for good; null removes it. Large records are remembered by their messages: never change one. */
  async setItemNow(key: string, value: unknown): Promise<void> {
    if (key === StorageKey.Settings && hasNoProviders(value)) {
      const callers = new Error().stack?.split('\n').slice(1, 6) ?? []
      log.info(`[CONFIG_DEBUG] setItemNow settings with providersCount=0, stack=${callers.map(trim).join(' <- ')}`)
    }
    try {
      await this.write(() => this.platform.setStoreValue(key, value))
    } catch (error) {
      log.error(`Failed to write to storage (key: ${key}):`, error)
      throw error
    }
  }

  removeItem(key: string): Promise<void> {
    return this.write(() => this.platform.delStoreValue(key))
  }

  getAll(): Promise<Record<string, unknown>> {
    return logFailure('Failed to read all values from storage:', this.platform.getAllStoreValues())
  }

  getAllKeys(): Promise<string[]> {
    return logFailure('Failed to read all keys from storage:', this.platform.getAllStoreKeys())
  }

  setAll(values: Readonly<Record<string, unknown>>): Promise<void> {
    return this.write(() => this.platform.setAllStoreValues(values))
  }

  /** Copies values of the page as they are stored, also what can't be read. Gives the keys of those that are there. */
  async copyAll(copies: readonly KeyCopy[]): Promise<string[]> {
    let copied: string[] = []
    await this.write(async () => {
      copied = await this.platform.copyStoreValues(copies)
    })
    return copied
  }

  /** Values of the page: all of them go or, when it fails, none. */
  removeAll(keys: readonly string[]): Promise<void> {
    return this.write(() => this.platform.delAllStoreValues(keys))
  }

  getBlob(key: string): Promise<string | null> {
    return logFailure(`Failed to read blob from storage (key: ${key}):`, this.platform.getStoreBlob(key))
  }

  setBlob(key: string, text: string): Promise<void> {
    return this.write(() => this.platform.setStoreBlob(key, text))
  }

  delBlob(key: string): Promise<void> {
    return this.write(() => this.platform.delStoreBlob(key))
  }

  getBlobKeys(): Promise<string[]> {
    return this.platform.listStoreBlobKeys()
  }

  /** Resolves when every write that has begun has ended. */
  async flush(): Promise<void> {
    await Promise.allSettled(this.running)
  }

  /** Throws where writing is not allowed. */
  protected checkWritable(): void {}

  private read(key: string, having?: RegExp): Promise<unknown> {
    return logFailure(`Failed to read from storage (key: ${key}):`, this.platform.getStoreValue(key, having))
  }

  private async write(run: () => Promise<void>): Promise<void> {
    this.checkWritable()
    const running = run()
    this.running.add(running)
    try {
      await running
    } finally {
      this.running.delete(running)
    }
  }

  private async storeDefault(key: string, value: unknown): Promise<void> {
    try {
      await this.write(() => this.platform.setStoreValueIfMissing(key, value))
    } catch (error) {
      log.error(`Failed to write to storage (key: ${key}):`, error)
    }
  }
}

/** A value waits until its key has been quiet for this long, but no longer than the second time, in milliseconds. */
const QUIET_TIME = 500
const LONGEST_WAIT = 2000
/** The disk may have room again. */
const RETRY_AFTER = 2000

interface WaitingWrite {
  value: unknown
  since: number
  timer: ReturnType<typeof setTimeout> | undefined
  /** Set once the value has been handed on. */
  done?: Promise<void>
  hasFailed?: boolean
}

/** Puts off ordinary writes, so that what changes often is written now and then. */
export class StoreStorage extends BaseStorage {
  /** Each stays until it is stored, also after a failure. */
  private readonly waiting = new Map<string, WaitingWrite>()
  private readonly failureListeners = new Set<(error: unknown, key: string) => void>()
  private readonly changeListeners = new Set<(key: string) => void>()
  private isTakenOver = false

  override async getItem<Value>(key: string, initialValue: Value, having?: RegExp): Promise<Value> {
    if (this.waiting.has(key)) return this.waitingValue(key, initialValue)
    const value = await super.getItem(key, initialValue, having)
    if (this.waiting.has(key)) return this.waitingValue(key, initialValue)
    if (key === StorageKey.Configs && value === initialValue) await this.setItemNow(key, value)
    return value
  }

  /** Returns at once; whoever must know that the value is stored takes `setItemNow`. */
  override setItem(key: string, value: unknown): void {
    if (this.isTakenOver) {
      this.waiting.set(key, { value, since: Date.now(), timer: undefined })
      return
    }
    const now = Date.now()
    const earlier = this.waiting.get(key)
    clearTimeout(earlier?.timer)
    const since = earlier && !earlier.done && !earlier.hasFailed ? earlier.since : now
    const timer = setTimeout(() => void this.writeWaiting(key), Math.min(QUIET_TIME, since + LONGEST_WAIT - now))
    this.waiting.set(key, { value, since, timer })
    this.tellOfChange(key)
  }

  override setItemNow(key: string, value: unknown): Promise<void> {
    this.cancelWaiting(key)
    this.tellOfChange(key)
    return super.setItemNow(key, value)
  }

  override removeItem(key: string): Promise<void> {
    this.cancelWaiting(key)
    return super.removeItem(key)
  }

  override setAll(values: Readonly<Record<string, unknown>>): Promise<void> {
    for (const key of Object.keys(values)) {
      this.cancelWaiting(key)
      this.tellOfChange(key)
    }
    return super.setAll(values)
  }

  override async getAll(): Promise<Record<string, unknown>> {
    await this.writeAllWaiting()
    return super.getAll()
  }

  override async getAllKeys(): Promise<string[]> {
    await this.writeAllWaiting()
    return super.getAllKeys()
  }

  /** Writes all that waits, and waits for all that is being written. */
  override async flush(): Promise<void> {
    await this.writeAllWaiting()
    await super.flush()
  }

  /** Which of the blobs these values name, as they are now: what can't be written at the moment counts as well. */
  async findNamedBlobs(keys: readonly string[], blobs: readonly string[]): Promise<string[]> {
    await Promise.all(keys.map(key => this.writeWaiting(key)))
    const found = await this.platform.findNamedBlobs(keys, blobs)
    const unwritten = keys.flatMap(key => this.waiting.get(key)?.value ?? [])
    return unwritten.length > 0 ? [...found, ...createBlobFinder(blobs)(JSON.stringify(unwritten))] : found
  }

  /** The listener gets the key of each value that is about to change. */
  onChange(listener: (key: string) => void): () => void {
    this.changeListeners.add(listener)
    return () => void this.changeListeners.delete(listener)
  }

  /** For the moment in which the page is left. */
  writeWhileLeaving(): void {
    if (this.isTakenOver) return
    this.platform.writeWhileLeaving(new Map([...this.waiting].map(([key, { value }]) => [key, value])))
  }

  /** The listener hears of each put-off value that could not be written: nobody else waits for it. */
  onWriteFailure(listener: (error: unknown, key: string) => void): () => void {
    this.failureListeners.add(listener)
    return () => void this.failureListeners.delete(listener)
  }

  /**
   * For restoring a backup. Writes what waits, and from then on only the returned storage writes: the program would put
   * the old state from its memory over the restored one. What it wants to store meanwhile waits for `release`, and goes
   * with the page when there is none.
   */
  async takeOver(): Promise<{ storage: BaseStorage; release(): void }> {
    this.isTakenOver = true
    const storage = new BaseStorage(this.platform)
    const release = () => {
      this.isTakenOver = false
      void this.writeAllWaiting()
    }
    try {
      await super.flush()
      for (const [key, waiting] of [...this.waiting]) {
        await storage.setItemNow(key, waiting.value)
        if (this.waiting.get(key) === waiting) this.cancelWaiting(key)
      }
    } catch (error) {
      release()
      throw error
    }
    return { storage, release }
  }

  protected override checkWritable(): void {
    if (this.isTakenOver) throw new Error('Nothing else can be saved while a backup is being restored')
  }

  private async writeAllWaiting(): Promise<void> {
    await Promise.all([...this.waiting.keys()].map(key => this.writeWaiting(key)))
  }

  private async writeWaiting(key: string): Promise<void> {
    const waiting = this.waiting.get(key)
    if (!waiting || this.isTakenOver) return
    clearTimeout(waiting.timer)
    try {
      waiting.done ??= super.setItemNow(key, waiting.value)
      await waiting.done
      if (this.waiting.get(key) === waiting) this.waiting.delete(key)
    } catch (error) {
      waiting.done = undefined
      if (error instanceof StorageFailure && this.waiting.get(key) === waiting) {
        clearTimeout(waiting.timer)
        waiting.timer = setTimeout(() => void this.writeWaiting(key), RETRY_AFTER)
      }
      if (waiting.hasFailed) return
      waiting.hasFailed = true
      for (const listener of this.failureListeners) listener(error, key)
    }
  }

  private tellOfChange(key: string): void {
    for (const listener of this.changeListeners) listener(key)
  }

  private cancelWaiting(key: string): void {
    clearTimeout(this.waiting.get(key)?.timer)
    this.waiting.delete(key)
  }

  private waitingValue<Value>(key: string, initialValue: Value): Value {
    return (this.waiting.get(key)?.value as Value | null | undefined) ?? initialValue
  }
}

async function logFailure<Result>(message: string, reading: Promise<Result>): Promise<Result> {
  try {
    return await reading
  } catch (error) {
    log.error(message, error)
    throw error
  }
}

function logEmptySettings(value: unknown): void {
  if (value === null || value === undefined) {
    log.info('[CONFIG_DEBUG] getItem settings: value was null/undefined, using initialValue')
  } else if (hasNoProviders(value)) {
    log.info('[CONFIG_DEBUG] getItem settings: read providersCount=0 from storage')
  }
}

function hasNoProviders(settings: unknown): boolean {
  const providers = typeof settings === 'object' && settings !== null && 'providers' in settings && settings.providers
  return typeof providers !== 'object' || providers === null || Array.isArray(providers) || isEmpty(providers)
}

const isEmpty = (record: object) => Object.keys(record).length === 0
const trim = (line: string) => line.trim()
