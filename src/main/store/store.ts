// The few records that the main process itself must read, in "config.json" of the user-data folder.
import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync } from 'node:fs'
import { parseRecord } from '../../shared/records'
import { getLogger } from '../logging/logger'
import { Backups } from './backups'
import { Blobs } from './blobs'
import { FileWriter } from './file-writer'
import { isSealed, SecretBox } from './secret-box'
import { hasPlainSecret, SecretFields } from './secret-fields'

type Content = Record<string, unknown>
type Listener = (content: Content, previous: Content) => void

const log = getLogger('store-node')

/** The program's one store; nothing asks for it before `openStore` has set it. */
export let store: Store

/** Opens the folder's store with the keys of its secrets, and makes copies of its settings from now on. */
export function openStore(folder: string, keys: readonly Uint8Array[]): Store {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  store = new Store(folder, new SecretBox(keys))
  log.info('init store, config path:', store.path)
  void store.removeUnfinishedFiles()
  void store.encryptOldFiles().then(() => store.backups.runAutomaticPass())
  store.onChange(copyFirstOnes)
  store.backups.start()
  return store
}

/**
 * A fresh installation would have no copy for ten minutes, and then for ten more none with settings in it. After an
 * update the newest copy would be of the older version.
 */
function copyFirstOnes(content: Content, previous: Content): void {
  const isFirst = Object.keys(previous).length === 0 || (content.settings && !previous.settings)
  const isOfNewVersion = previous.configVersion !== undefined && content.configVersion !== previous.configVersion
  if (isFirst || isOfNewVersion) void store.backups.copyAtOnce()
}

/** The record that identifies this installation. */
export function getConfig(): { uuid: string } {
  const known = store.get('configs') as { uuid: string } | undefined
  if (known) return known
  const config = { uuid: randomUUID() }
  store.set('configs', config).catch(() => {}) // logged there; the next change writes it again
  return config
}

export class Store {
  readonly path: string
  readonly backups: Backups
  readonly blobs: Blobs
  private readonly files = new FileWriter()
  private readonly secretFields: SecretFields
  private readonly listeners = new Set<Listener>()
  private readonly hadPlainSecret: boolean
  private content: Content

  constructor(
    readonly folder: string,
    /** Encrypts what the page keeps in its own storage. */
    readonly secrets: SecretBox,
  ) {
    this.blobs = new Blobs(folder, this.files)
    this.backups = new Backups(folder, this.files)
    this.path = this.backups.configPath
    this.secretFields = new SecretFields(secrets)

    this.backups.restoreIfNeeded()
    const file = readRecord(this.path)
    this.content = this.secretFields.open(file)
    this.hadPlainSecret = hasPlainSecret(file)
  }

  /** The value under the key; an entry that can't be decrypted counts as absent, and so does null. */
  get(key: string): unknown {
    const value = Object.hasOwn(this.content, key) ? this.content[key] : undefined
    return isSealed(value) ? undefined : (value ?? undefined)
  }

  getAll(): Readonly<Content> {
    return Object.fromEntries(Object.entries(this.content).filter(([, value]) => !isSealed(value)))
  }

  /** Resolves when the value is on disk. It can be read at once. */
  set(key: string, value: unknown): Promise<void> {
    return this.assign({ [key]: value })
  }

  /** Puts in each entry; keys that it does not name keep their values. */
  assign(entries: Readonly<Content>): Promise<void> {
    return this.change({ ...this.content, ...entries })
  }

  delete(key: string): Promise<void> {
    const { [key]: _, ...rest } = this.content
    return this.change(rest)
  }

  /** Calls the listener after each change, with the whole content before and after; gives a way to stop. */
  onChange(listener: Listener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Resolves when all that was given to the store and its blobs is on disk. */
  settled(): Promise<void> {
    return this.files.settled()
  }

  async removeUnfinishedFiles(): Promise<void> {
    try {
      for (const folder of [this.folder, this.blobs.folder]) await this.files.removeUnfinished(folder)
    } catch (error) {
      log.warn('Failed to remove unfinished files:', error)
    }
  }

  /** Earlier versions wrote secrets in clear text, into the copies too. */
  async encryptOldFiles(): Promise<void> {
    if (!this.hadPlainSecret) return
    try {
      for (const { filepath } of this.backups.getBackups()) {
        const copy = readRecord(filepath)
        if (!hasPlainSecret(copy)) continue
        await this.files.write(filepath, () => toText(new SecretFields(this.secrets).seal(copy)))
      }
      await this.save()
    } catch (error) {
      log.error('Failed to encrypt old settings:', error)
    }
  }

  private change(content: Content): Promise<void> {
    const previous = this.content
    this.content = content
    const saved = this.save()
    for (const listener of this.listeners) listener(content, previous)
    return saved
  }

  private async save(): Promise<void> {
    try {
      await this.files.write(this.path, () => toText(this.secretFields.seal(this.content)))
    } catch (error) {
      log.error('Failed to write config.json:', error)
      throw error
    }
  }
}

const toText = (content: Content) => JSON.stringify(content, null, 2)

/** The file's record; without one, or with unreadable text, an empty one. */
function readRecord(path: string): Content {
  try {
    return parseRecord(readFileSync(path, 'utf8')) ?? {}
  } catch {
    return {}
  }
}
