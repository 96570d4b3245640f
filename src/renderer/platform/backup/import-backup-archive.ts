import type { BackupJsonEntry, BackupManifest, BackupWarning } from '../../../shared/backup/manifest'
import type { BlobCopy } from '../../../shared/backup/restored-blobs'
import { isBackupSession } from '../../../shared/backup/session-messages'
import { ORDERED_IMAGES } from '../../../shared/backup/stored-values'
import { isRecord } from '../../../shared/records'
import { type ImageGeneration, ImageGenerationSchema } from '../../../shared/session/image-generation'
import type { Session } from '../../../shared/session/session'
import { type FindKey, restoreImageResourceKeys } from '../../core/backup/restored-keys'
import type { BaseStorage } from '../storage/store-storage'
import type { BackupSource } from './backup-source'
import { inPortions } from './portions'
import { type BackupProgress, reportAtTimes } from './progress'
import { type RestoredFiles, type RestoreWarning, restoreContent } from './restore-content'
import type { RestoredStores } from './restore-journal'

export interface ImportOptions {
  signal?: AbortSignal
  onProgress?(progress: BackupProgress): void
}

/** What people should know once their backup is restored. */
export interface ImportWarning {
  code: BackupWarning['code'] | RestoreWarning['code']
  /** The name, where people know it by one. */
  itemId?: string | undefined
}

/** Between two looks at the signal. */
const FILES_AT_ONCE = { count: 50, bytes: 64_000_000 }

interface FileCopy extends BlobCopy {
  /** On disk. */
  size: number
  filename: string | undefined
}

/** Reads all of the backup before anything is written. Whatever stops it, all is as it was before. */
export async function importBackupArchive(
  source: BackupSource,
  stores: RestoredStores,
  { signal, onProgress }: ImportOptions = {},
): Promise<ImportWarning[]> {
  const report = reportAtTimes(onProgress)
  const { data, sessions, warnings } = source.manifest
  await checkAll(source, report, signal)

  report({ phase: 'validating', current: 0, total: 1 })
  const values = await readEntry(source, data.sessionSettings, isRecord, 'Invalid session settings entry')
  const files = await planFiles(source, stores.storage, signal)
  const content = {
    settings: await readEntry(source, data.settings, isRecord, 'Invalid settings entry'),
    copilots: await readEntry(source, data.copilots, isList, 'Invalid copilots entry'),
    values,
    chats: sessions.map(({ id, path, size, meta }) => ({ size, meta, read: () => readSession(source, id, path) })),
    pictures: await listNewImages(values?.[ORDERED_IMAGES], stores.pictureStorage, files.findKey),
    files,
  }
  report({ phase: 'validating', current: 1, total: 1 })
  return [...(await restoreContent(stores, content, report, signal)), ...warnings]
}

async function checkAll(
  source: BackupSource,
  report: (progress: BackupProgress) => void,
  signal: AbortSignal | undefined,
): Promise<void> {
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

/** A task that somebody names in a backup is not asked for: that would take people's own key. */
async function listNewImages(
  stored: unknown,
  pictureStorage: RestoredStores['pictureStorage'],
  findKey: FindKey,
): Promise<ImageGeneration[]> {
  const images = new Map<string, ImageGeneration>()
  for (const value of isList(stored) ? stored : []) {
    const { data: image } = ImageGenerationSchema.omit({ taskId: true }).safeParse(value)
    if (image && !(await pictureStorage.getById(image.id)))
      images.set(image.id, restoreImageResourceKeys(image, findKey))
  }
  return [...images.values()]
}

const isList = (value: unknown): value is unknown[] => Array.isArray(value)

async function readSession(source: BackupSource, id: string, path: string): Promise<Session> {
  const session = await source.read(path)
  if (!isBackupSession(session) || session.id !== id) throw new Error(`Session id does not match manifest: ${path}`)
  return session
}

/** A file that is stored already is not written again, and one with another content keeps its name. */
async function planFiles(
  source: BackupSource,
  storage: BaseStorage,
  signal: AbortSignal | undefined,
): Promise<RestoredFiles> {
  const places = new Map<string, string>()
  const copies: FileCopy[] = []
  for (const resources of inPortions(source.manifest.resources, FILES_AT_ONCE)) {
    signal?.throwIfAborted()
    const states = await source.compareBlobs(resources.map(({ id }) => id))
    for (const [index, { id, originalStorageKeys, size, encoding, filename }] of resources.entries()) {
      const keys: string[] = []
      for (const [place, key] of originalStorageKeys.entries()) {
        const state = states[index]?.[place]
        const target = state === 'taken' ? findAvailableCollisionKey(key) : key
        places.set(key, target)
        if (state !== 'same') keys.push(target)
      }
      const onDisk = size * keys.length * (encoding === 'utf8' ? 1 : 4 / 3)
      if (keys.length > 0) copies.push({ resourceId: id, keys, size: onDisk, filename })
    }
  }
  await source.requireRoom(copies.reduce((sum, { size }) => sum + size, sizeOfChats(source.manifest)))

  // A file that could not be put into the backup may still be here.
  const stored = new Set(await storage.getBlobKeys())
  return {
    findKey: key => places.get(key) ?? (stored.has(key) ? key : undefined),
    newKeys: copies.flatMap(({ keys }) => keys),
    count: copies.length,
    async write(tell) {
      let done = 0
      for (const some of inPortions(copies, FILES_AT_ONCE)) {
        tell(done, some[0]?.filename)
        await source.writeBlobs(some.map(({ resourceId, keys }) => ({ resourceId, keys })))
        done += some.length
      }
    },
  }
}

/** Named as the program names files, by what they are. */
function findAvailableCollisionKey(key: string): string {
  const prefix = ['picture:', 'file:', 'link:', 'parseFile-', 'parseUrl-'].find(start => key.startsWith(start))
  return `${prefix ?? 'resource:'}imported:${crypto.randomUUID()}`
}

/** Of a chat that gives way there is a copy meanwhile. */
const sizeOfChats = ({ sessions }: BackupManifest) => sessions.reduce((sum, { size }) => sum + 2 * size, 0)
