import { chunk, omit } from 'es-toolkit'
import type { BackupJsonEntry, BackupManifest, BackupWarning } from '../../../shared/backup/manifest'
import type { CopilotPictures } from '../../../shared/backup/references'
import type { BlobCopy } from '../../../shared/backup/restored-blobs'
import { isBackupSession } from '../../../shared/backup/session-messages'
import { SESSION_SETTINGS_KEYS } from '../../../shared/backup/stored-values'
import { isRecord } from '../../../shared/records'
import type { Session } from '../../../shared/session/session'
import { resolveCommandApprovalMode } from '../../../shared/settings/session-settings'
import {
  COPILOT_MEMORY_KEYS,
  resolveImportedMemoryState,
  translateImportedSessionMemoryState,
} from '../../core/backup/imported-memory-state'
import {
  type FindKey,
  restoreCopilotResourceKeys,
  restoreSessionMetaResourceKeys,
  restoreSessionResourceKeys,
  restoreSettingsResourceKeys,
} from '../../core/backup/restored-keys'
import { restoreSettings } from '../../core/backup/restored-settings'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import type { BaseStorage } from '../storage/store-storage'
import type { BackupSource } from './backup-source'
import { cleanSettingsForBackup } from './clean-settings'
import { type BackupProgress, reportAtTimes } from './progress'
import { type RestoredStores, restoreOrUndo } from './restore-journal'

export interface ImportOptions {
  signal?: AbortSignal
  onProgress?(progress: BackupProgress): void
}

export interface ImportResult {
  manifest: BackupManifest
  warnings: BackupWarning[]
  /** Servers of tools that the backup would have started. They are off now, until people switch them on. */
  switchedOffServers: string[]
}

/** So many files, or so many bytes of them, are written between two looks at the signal. */
const FILES_AT_ONCE = 50
const BYTES_AT_ONCE = 16_000_000

/**
 * Puts a backup among what is stored: a chat takes the place of the one with its id, settings and copilots that of
 * today's, and everything else stays. Whatever stops it, all is as it was before.
 */
export async function importBackupArchive(
  source: BackupSource,
  stores: RestoredStores,
  { signal, onProgress }: ImportOptions = {},
): Promise<ImportResult> {
  const { manifest } = source
  const report = reportAtTimes(onProgress)
  const { data, sessions, resources } = manifest
  await checkAll(source, signal, report)

  report({ phase: 'validating', current: 0, total: 1 })
  const records = {
    settings: await readEntry(source, data.settings, isRecord, 'Invalid settings entry'),
    copilots: await readEntry(source, data.copilots, isList, 'Invalid copilots entry'),
    values: await readEntry(source, data.sessionSettings, isRecord, 'Invalid session settings entry'),
  }
  const { storage } = stores
  const current = await readCurrent(storage)
  const memory = resolveImportedMemoryState(records, current)
  const { copies, findKey } = await planBlobs(source, storage, signal)
  const written = new Map(copies.map(copy => [copy.resourceId, copy]))
  await source.requireRoom(estimateRoom(manifest, written))
  report({ phase: 'validating', current: 1, total: 1 })

  const values = new Map(
    Object.values(SESSION_SETTINGS_KEYS)
      .flat()
      .filter(key => memory.records.values && Object.hasOwn(memory.records.values, key))
      .map(key => [key, memory.records.values?.[key]]),
  )
  if (records.copilots) {
    values.set(
      StorageKey.MyCopilots,
      records.copilots.map(copilot =>
        isRecord(copilot) ? restoreCopilotResourceKeys(copilot as CopilotPictures, findKey) : copilot,
      ),
    )
  }
  const today = { settings: current.settings, withoutSecrets: cleanSettingsForBackup(current.settings, false) }
  const settings = memory.records.settings && restoreSettings(memory.records.settings, today)

  const total = copies.length + sessions.length
  let done = 0
  const places = {
    keys: [...sessions.map(({ id }) => StorageKeyGenerator.session(id)), ...values.keys()],
    sessionIds: sessions.map(({ id }) => id),
    blobKeys: copies.flatMap(({ keys }) => keys),
    ...(settings && {
      settings: restoreSettingsResourceKeys(settings.settings, findKey) as { memoryStateToken: string },
    }),
  }
  await restoreOrUndo(stores, places, async () => {
    for (const some of inPortions(copies, resources)) {
      signal?.throwIfAborted()
      const label = resources.find(({ id }) => id === some[0]?.resourceId)?.filename
      report({ phase: 'restoring', current: done, total, label })
      await source.writeBlobs(some)
      done += some.length
    }
    for (const { id, path, meta } of sessions) {
      signal?.throwIfAborted()
      report({ phase: 'restoring', current: done, total, label: meta.name })
      const session = await source.read(path)
      if (!isBackupSession(session) || session.id !== id) throw new Error(`Session id does not match manifest: ${path}`)
      const restored = translateImportedSessionMemoryState(restoreSessionResourceKeys(session, findKey), memory.state)
      const key = StorageKeyGenerator.session(id)
      await storage.setItemNow(key, await withoutForeignAccess(restored, () => storage.getItem<unknown>(key, null)))
      done++
    }
    // As a whole: what a chat has got since, such as its place in the archive, must not stay.
    await stores.metaStorage.createMany(sessions.map(({ meta }) => restoreSessionMetaResourceKeys(meta, findKey)))
    for (const [key, value] of values) await storage.setItemNow(key, value)
    signal?.throwIfAborted()
  })
  report({ phase: 'restoring', current: total, total })
  return { manifest, warnings: manifest.warnings, switchedOffServers: settings?.switchedOffServers ?? [] }
}

/** A chat in which commands run unasked may be somebody else's: it asks, unless people have allowed that here. */
async function withoutForeignAccess(session: Session, readToday: () => Promise<unknown>): Promise<Session> {
  if (!hasFullAccess(session)) return session
  const today = await readToday()
  if (isBackupSession(today) && hasFullAccess(today)) return session
  return { ...session, settings: omit(session.settings ?? {}, ['commandApprovalMode', 'agentFullAccess']) }
}

const hasFullAccess = ({ settings = {} }: Session) => resolveCommandApprovalMode(settings) === 'full_access'

async function checkAll(
  source: BackupSource,
  signal: AbortSignal | undefined,
  report: (progress: BackupProgress) => void,
) {
  const total = source.size
  report({ phase: 'reading', current: 0, total })
  for (let place = await source.check(); place; place = await source.check()) {
    signal?.throwIfAborted()
    report({ phase: 'reading', current: Math.min(place.bytes, total), total, label: place.path })
  }
  report({ phase: 'reading', current: total, total })
}

async function readEntry<Value>(
  source: BackupSource,
  entry: BackupJsonEntry | undefined,
  isValid: (value: unknown) => value is Value,
  problem: string,
): Promise<Value | undefined> {
  if (!entry) return undefined
  const value = await source.read(entry.path)
  if (!isValid(value)) throw new Error(problem)
  return value
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)

async function readCurrent(storage: BaseStorage) {
  const [settings, ...memories] = await Promise.all(
    [StorageKey.Settings, ...COPILOT_MEMORY_KEYS].map(key => storage.getItem<unknown>(key, null)),
  )
  return { settings, values: Object.fromEntries(COPILOT_MEMORY_KEYS.map((key, index) => [key, memories[index]])) }
}

/** A file that is stored already is not written again, and one with another content keeps its name. */
async function planBlobs(source: BackupSource, storage: BaseStorage, signal: AbortSignal | undefined) {
  const places = new Map<string, string>()
  const copies: BlobCopy[] = []
  for (const some of chunk(source.manifest.resources, FILES_AT_ONCE)) {
    signal?.throwIfAborted()
    const states = await source.compareBlobs(some.map(({ id }) => id))
    for (const [index, { id, originalStorageKeys }] of some.entries()) {
      const keys: string[] = []
      for (const [place, key] of originalStorageKeys.entries()) {
        const state = states[index]?.[place]
        const target = state === 'taken' ? findAvailableCollisionKey(key) : key
        places.set(key, target)
        if (state !== 'same') keys.push(target)
      }
      if (keys.length > 0) copies.push({ resourceId: id, keys })
    }
  }
  // A file that could not be put into the backup may still be here.
  const stored = new Set(await storage.getBlobKeys())
  const findKey: FindKey = key => places.get(key) ?? (stored.has(key) ? key : undefined)
  return { copies, findKey }
}

/** As the program names files, by what they are. */
function findAvailableCollisionKey(key: string): string {
  const prefix = ['picture:', 'file:', 'link:', 'parseFile-', 'parseUrl-'].find(start => key.startsWith(start))
  return `${prefix ?? 'resource:'}imported:${crypto.randomUUID()}`
}

function estimateRoom({ sessions, resources }: BackupManifest, written: ReadonlyMap<string, BlobCopy>): number {
  // Pictures are stored as text, which takes a third more; of a chat that gives way there is a copy.
  const ofFiles = resources.map(({ id, size }) => (size * 4 * (written.get(id)?.keys.length ?? 0)) / 3)
  return [...ofFiles, ...sessions.map(({ size }) => 2 * size)].reduce((sum, size) => sum + size, 0)
}

function* inPortions(copies: readonly BlobCopy[], resources: BackupManifest['resources']): Generator<BlobCopy[]> {
  const sizes = new Map(resources.map(({ id, size }) => [id, size]))
  let portion: BlobCopy[] = []
  let bytes = 0
  for (const copy of copies) {
    portion.push(copy)
    bytes += (sizes.get(copy.resourceId) ?? 0) * copy.keys.length
    if (portion.length < FILES_AT_ONCE && bytes < BYTES_AT_ONCE) continue
    yield portion
    portion = []
    bytes = 0
  }
  if (portion.length > 0) yield portion
}
