import type { BackupFileEntry } from '../../../shared/backup/export-requests'
import {
  BACKUP_FORMAT,
  BACKUP_FORMAT_VERSION,
  type BackupExportItem,
  type BackupJsonEntry,
  type BackupManifest,
  BackupManifestSchema,
  type BackupResourceEntry,
  type BackupSessionEntry,
  type BackupWarning,
  validateBackupManifestGraph,
} from '../../../shared/backup/manifest'
import {
  BACKUP_COPILOTS_PATH,
  BACKUP_MANIFEST_PATH,
  BACKUP_SESSION_SETTINGS_PATH,
  BACKUP_SETTINGS_PATH,
  getSessionPath,
  MAX_BACKUP_JSON_ENTRY_BYTES,
  resourceFolder,
} from '../../../shared/backup/paths'
import {
  addResourceReferences,
  type CopilotPictures,
  collectGlobalResourceReferences,
  collectOrderedImageReferences,
  collectSessionResourceReferences,
  type ResourceReference,
  resolveResourceScope,
} from '../../../shared/backup/references'
import { isBackupSession, prepareSessionForBackup, visitSessionMessages } from '../../../shared/backup/session-messages'
import { ORDERED_IMAGES, SESSION_SETTINGS_KEYS } from '../../../shared/backup/stored-values'
import { asRecord } from '../../../shared/records'
import { createAbortError } from '../../../shared/requests/abort-error'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { type Session, type SessionMetaRecord, SessionMetaRecordSchema } from '../../../shared/session/session'
import { getImageTask } from '../../core/agent-texts/image-task'
import { projectSessionMeta } from '../../core/session/session-meta'
import type { IndexedDBImageGenerationStorage } from '../databases/image-generation-storage'
import type { IndexedDBSessionMetaStorage } from '../databases/session-meta-storage'
import type { StreamedFile } from '../exporter/web-exporter'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import type { BaseStorage } from '../storage/store-storage'
import type { ArchiveWriter } from './archive-writer'
import { cleanSettingsForBackup } from './clean-settings'
import { type BackupProgress, reportAtTimes } from './progress'
import { sizeOf, writeJson } from './write-json'

export interface ExportBackupOptions {
  exportItems: readonly BackupExportItem[]
  /** Keeps keys, passwords and sign-ins in the settings. */
  includeKeys: boolean
  exportedAt?: Date
  storage: Pick<BaseStorage, 'getAllKeys' | 'getItem'>
  metaStorage: Pick<IndexedDBSessionMetaStorage, 'getAllIncludingHidden'>
  pictureStorage: Pick<IndexedDBImageGenerationStorage, 'getById'>
  /** Reads a chat of any version, also a damaged one. */
  readSession(id: string): Promise<Session | null>
  /** Such a chat has stopped the page before, and would do so again. */
  isRecoveryRequired(sessionId: string): boolean
  application: { version: string; platform: string }
  /** Null when people choose no place for it. */
  createArchive(): Promise<ArchiveWriter | null>
  signal: AbortSignal
  onProgress?: (progress: BackupProgress) => void
}

export interface ExportedBackup extends StreamedFile {
  manifest: BackupManifest
}

/** Changes nothing that is stored, and leaves no file when it fails. */
export async function exportBackupArchive(options: ExportBackupOptions): Promise<ExportedBackup> {
  const { signal } = options
  const archive = await options.createArchive()
  if (!archive) throw createAbortError()
  // At once, also in the middle of a large file.
  const stop = () => void archive.discard()
  signal.addEventListener('abort', stop)
  try {
    signal.throwIfAborted()
    const manifest = await new BackupExport(options, archive).run()
    return { manifest, ...(await archive.finish()) }
  } catch (error) {
    await archive.discard()
    signal.throwIfAborted() // why it failed, if that was it
    throw error
  } finally {
    signal.removeEventListener('abort', stop)
  }
}

interface FoundResource extends Pick<BackupResourceEntry, 'id' | 'scope' | 'kind' | 'filename'> {
  entry: BackupFileEntry
  storageKeys: string[]
  sessionIds: Set<string>
}

class BackupExport {
  private readonly data: BackupManifest['data'] = {}
  private readonly warnings: BackupWarning[] = []
  private readonly sessions: { entry: Omit<BackupSessionEntry, 'resourceIds'>; storageKeys: string[] }[] = []
  private readonly references = new Map<string, ResourceReference[]>()
  private readonly resources: FoundResource[] = []
  private readonly orderedImages: ImageGeneration[] = []
  private readonly progress: (progress: BackupProgress) => void

  constructor(
    private readonly options: ExportBackupOptions,
    private readonly archive: ArchiveWriter,
  ) {
    this.progress = reportAtTimes(options.onProgress)
  }

  async run(): Promise<BackupManifest> {
    const { exportItems, storage } = this.options
    this.progress({ phase: 'preparing', current: 0, total: 1 })
    const storedKeys = await storage.getAllKeys()
    const configVersion = await storage.getItem<unknown>(StorageKey.ConfigVersion, null)
    if (exportItems.includes('setting')) await this.addSettings()
    if (exportItems.includes('copilot')) await this.addCopilots()
    if (exportItems.includes('conversations')) await this.addSessions(storedKeys)
    await this.addSessionSettings(new Set(storedKeys))
    await this.addResources()

    this.progress({ phase: 'packing', current: 0, total: 1 })
    const manifest = this.describe(configVersion)
    validateBackupManifestGraph(manifest)
    await this.addJson(BACKUP_MANIFEST_PATH, manifest)
    this.progress({ phase: 'packing', current: 1, total: 1 })
    return manifest
  }

  private async addSettings(): Promise<void> {
    const { storage, includeKeys } = this.options
    const settings = cleanSettingsForBackup(await storage.getItem<unknown>(StorageKey.Settings, null), includeKeys)
    if (!settings) return
    addResourceReferences(this.references, collectGlobalResourceReferences(asRecord(settings), null))
    this.data.settings = await this.addJson(BACKUP_SETTINGS_PATH, settings)
  }

  private async addCopilots(): Promise<void> {
    const copilots = await this.options.storage.getItem<unknown>(StorageKey.MyCopilots, null)
    if (!copilots) return
    const known: CopilotPictures[] = Array.isArray(copilots) ? copilots.filter(asRecord) : []
    addResourceReferences(this.references, collectGlobalResourceReferences(null, known))
    this.data.copilots = await this.addJson(BACKUP_COPILOTS_PATH, copilots)
  }

  private async addSessionSettings(storedKeys: ReadonlySet<string>): Promise<void> {
    const { exportItems, storage } = this.options
    const keys = Object.entries(SESSION_SETTINGS_KEYS).flatMap(([item, itsKeys]) =>
      exportItems.some(chosen => chosen === item) ? itsKeys : [],
    )
    const values: Record<string, unknown> = {}
    for (const key of keys.filter(name => storedKeys.has(name))) {
      const value = await storage.getItem<unknown>(key, null)
      if (value !== null) values[key] = value
    }
    if (this.orderedImages.length > 0) values[ORDERED_IMAGES] = this.orderedImages
    if (Object.keys(values).length === 0) return
    this.data.sessionSettings = await this.addJson(BACKUP_SESSION_SETTINGS_PATH, values)
  }

  private async addSessions(storedKeys: readonly string[]): Promise<void> {
    const records = new Map(
      (await this.options.metaStorage.getAllIncludingHidden()).map(record => [record.id, record] as const),
    )
    const prefix = StorageKeyGenerator.session('')
    const storedIds = storedKeys.flatMap(key => (key.startsWith(prefix) ? key.slice(prefix.length) : []))
    const ids = [...new Set([...records.keys(), ...storedIds])].filter(id => id !== '')
    for (const [index, id] of ids.entries()) {
      this.options.signal.throwIfAborted()
      const record = records.get(id)
      this.progress({ phase: 'sessions', current: index, total: ids.length, label: record?.name })
      await this.addSession(id, record)
    }
    this.progress({ phase: 'sessions', current: ids.length, total: ids.length })
  }

  /** One that can't be read is left out, with all that only it refers to. */
  private async addSession(id: string, record: SessionMetaRecord | undefined): Promise<void> {
    const prepared = await this.prepareSession(id, record).catch((error: unknown) => {
      this.options.signal.throwIfAborted()
      this.warnings.push({ code: 'session-read-failed', itemType: 'session', itemId: id, message: messageOf(error) })
      return null
    })
    if (!prepared) return
    const { path, json, meta, images, warnings } = prepared
    const references = [...prepared.references, ...images.flatMap(image => collectOrderedImageReferences(image, id))]
    const entry = { ...(await this.archive.addJson(path, json)), id, meta }
    this.warnings.push(...warnings)
    this.orderedImages.push(...images)
    addResourceReferences(this.references, references)
    this.sessions.push({ entry, storageKeys: references.map(({ storageKey }) => storageKey) })
  }

  private async prepareSession(id: string, record: SessionMetaRecord | undefined) {
    if (this.options.isRecoveryRequired(id)) throw new Error('This chat has stopped the program when it was opened')
    const stored = await this.options.readSession(id)
    if (!stored && !record) return null
    const session = stored && { ...stored, name: stored.name ?? record?.name }
    if (!isBackupSession(session)) throw new Error('Session is missing or invalid')
    const path = await getSessionPath(id)
    const json = await writeEntry(path, prepareSessionForBackup(session))
    const meta = SessionMetaRecordSchema.parse(deriveSessionMeta(session, record))
    return {
      path,
      json,
      meta,
      images: await this.readOrderedImages(session),
      ...collectSessionResourceReferences(session),
    }
  }

  /** Those that are still being made can't be followed from another computer. */
  private async readOrderedImages(session: Session): Promise<ImageGeneration[]> {
    const ids = new Set<string>()
    visitSessionMessages(session, ({ contentParts }) => {
      for (const part of contentParts) {
        const task = getImageTask(part)
        if (task) ids.add(task.recordId)
      }
    })
    const records = await Promise.all([...ids].map(id => this.options.pictureStorage.getById(id)))
    return records.filter(record => record !== null).filter(isEnded)
  }

  private async addResources(): Promise<void> {
    const total = this.references.size
    let current = 0
    for (const references of this.references.values()) {
      const [first] = references
      this.options.signal.throwIfAborted()
      const label = references.find(({ filename }) => filename)?.filename
      this.progress({ phase: 'resources', current, total, label })
      if (first) await this.addResource(first, references)
      current++
    }
    this.progress({ phase: 'resources', current: total, total })
  }

  private async addResource(first: ResourceReference, references: readonly ResourceReference[]): Promise<void> {
    const sessionIds = [...new Set(references.flatMap(({ sessionId }) => sessionId ?? []))]
    const scope = resolveResourceScope(references)
    const id = `resource-${String(this.resources.length + 1).padStart(6, '0')}`
    const { storageKey, kind, mimeType, filename } = first
    const path = (await resourceFolder(scope, sessionIds)) + id
    const reply = await this.archive.addFile({ storageKey, path, mimeType, filename })
    if ('problem' in reply) {
      this.warnings.push({
        code: 'resource-read-failed',
        itemType: 'resource',
        itemId: storageKey,
        message: reply.problem,
      })
      return
    }
    const { isKnown, ...entry } = reply
    const known = isKnown && this.resources.find(resource => resource.entry.path === entry.path)
    if (!known) {
      this.resources.push({
        id,
        entry,
        storageKeys: [storageKey],
        sessionIds: new Set(sessionIds),
        scope,
        kind,
        filename,
      })
      return
    }
    known.storageKeys.push(storageKey)
    for (const sessionId of sessionIds) known.sessionIds.add(sessionId)
    const isStillOfOne = known.scope === scope && (scope !== 'session' || known.sessionIds.size === 1)
    if (!isStillOfOne) known.scope = 'shared'
  }

  private describe(configVersion: unknown): BackupManifest {
    const { exportItems, exportedAt = new Date(), application } = this.options
    const resourceIds = new Map(this.resources.flatMap(({ id, storageKeys }) => storageKeys.map(key => [key, id])))
    return BackupManifestSchema.parse({
      format: BACKUP_FORMAT,
      formatVersion: BACKUP_FORMAT_VERSION,
      exportedAt: exportedAt.toISOString(),
      application: { name: 'Parlane', ...application },
      exportItems,
      sourceConfigVersion: typeof configVersion === 'number' ? configVersion : undefined,
      data: this.data,
      sessions: this.sessions.map(({ entry, storageKeys }) => ({
        ...entry,
        resourceIds: [...new Set(storageKeys.flatMap(key => resourceIds.get(key) ?? []))],
      })),
      resources: this.resources.map(({ entry, storageKeys, sessionIds, ...resource }) => ({
        ...entry,
        ...resource,
        originalStorageKeys: storageKeys,
        sessionIds: [...sessionIds],
      })),
      warnings: this.warnings,
      stats: {
        sessionCount: this.sessions.length,
        resourceCount: this.resources.length,
        deduplicatedResourceCount: resourceIds.size - this.resources.length,
        warningCount: this.warnings.length,
      },
    })
  }

  private async addJson(path: string, value: unknown): Promise<BackupJsonEntry> {
    return this.archive.addJson(path, await writeEntry(path, value))
  }
}

async function writeEntry(path: string, value: unknown): Promise<Uint8Array<ArrayBuffer>[]> {
  const json = await writeJson(value)
  if (sizeOf(json) > MAX_BACKUP_JSON_ENTRY_BYTES) throw new Error(`Backup JSON entry is too large: ${path}`)
  return json
}

/** The entry of the chat list. A chat that was put away without being loaded does not know it itself. */
function deriveSessionMeta(session: Session, record: SessionMetaRecord | undefined): SessionMetaRecord {
  const now = Date.now()
  const { sortOrder = now, createdAt = now, archivedAt, recoveryArchived } = record ?? {}
  return {
    ...projectSessionMeta(session),
    sortOrder,
    createdAt,
    ...(recoveryArchived && { hidden: true, archivedAt, recoveryArchived }),
  }
}

const isEnded = ({ status }: ImageGeneration) => status === 'done' || status === 'error'

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
