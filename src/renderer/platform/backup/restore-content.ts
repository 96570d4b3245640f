// What a backup brings takes the place of what is stored, each chat and each copilot that of the one with its id. What has
// come since the backup stays.
import { mapValues, pick } from 'es-toolkit'
import { isBackupSession } from '../../../shared/backup/session-messages'
import { SESSION_SETTINGS_KEYS } from '../../../shared/backup/stored-values'
import { isRecord } from '../../../shared/records'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import {
  type ImportedMemoryState,
  type MemoryRecords,
  resolveImportedMemoryState,
  translateImportedSessionMemoryState,
} from '../../core/backup/imported-memory-state'
import { withLaterEntries } from '../../core/backup/later-entries'
import {
  type FindKey,
  restoreCopilotResourceKeys,
  restoreSessionMetaResourceKeys,
  restoreSessionResourceKeys,
  restoreSettingsResourceKeys,
  withoutSearchedFiles,
} from '../../core/backup/restored-keys'
import { holdsPermissions, keepOwnPermissions } from '../../core/backup/restored-permissions'
import { restoreSettings } from '../../core/backup/restored-settings'
import { isOwnBackup, keepOwnWord, listNames, markChat, markTexts } from '../../core/backup/texts-of-others'
import { platform } from '../desktop/platform'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import type { BaseStorage } from '../storage/store-storage'
import { cleanSettingsForBackup } from './clean-settings'
import { inPortions } from './portions'
import type { BackupProgress } from './progress'
import { type RestoredStores, restoreOrUndo } from './restore-journal'

/** Each waits for the disk, so more of them are written at a time, but no more than memory holds with ease. */
const CHATS_AT_ONCE = { count: 50, bytes: 4_000_000 }

const VALUE_KEYS = Object.values(SESSION_SETTINGS_KEYS).flat()

export interface BackupContent {
  /** Absent where the backup has none, as are the next two. */
  settings?: Record<string, unknown> | undefined
  copilots?: readonly unknown[] | undefined
  /** By their keys. */
  values?: Readonly<Record<string, unknown>> | undefined
  chats: readonly RestoredChat[]
  /** For the history of images. */
  pictures?: readonly ImageGeneration[]
  files: RestoredFiles
}

export interface RestoredChat {
  /** About how many bytes it takes. */
  size: number
  /** Its entry in the list. */
  meta: SessionMetaRecord
  read(): Promise<Session>
}

export interface RestoredFiles {
  /** Where each file is after the restore. */
  findKey: FindKey
  /** Of those that are written, none of which is there yet. */
  newKeys: readonly string[]
  count: number
  /** Tells of each step how many have been written, and what comes next. */
  write(tell: (done: number, label?: string) => void): Promise<void>
}

/** A server of tools that the backup would have started, or addresses to which people's words may go now. */
export interface RestoreWarning {
  code: 'server-switched-off' | 'new-address'
  itemId: string
}

/** Whatever stops it, all is as it was before. */
export async function restoreContent(
  stores: RestoredStores,
  content: BackupContent,
  report: (progress: BackupProgress) => void,
  signal: AbortSignal | undefined,
): Promise<RestoreWarning[]> {
  const { storage, metaStorage, pictureStorage } = stores
  const { chats, pictures = [], files } = content
  const { findKey } = files
  const current = await readCurrent(storage)
  const copilots = content.copilots?.filter(isRecord).map(copilot => restoreCopilotResourceKeys(copilot, findKey))
  const brought = { ...pick(content.values ?? {}, VALUE_KEYS), ...(copilots && { [StorageKey.MyCopilots]: copilots }) }
  const isOwn = await isOfPeople(content, current, stores)
  const merged = mapValues(brought, (value, key) => {
    const today = current.values[key]
    return withLaterEntries(key, isOwn ? value : markTexts(value, today), today)
  })
  const settings = content.settings && !isOwn ? keepOwnWord(content.settings, current.settings) : content.settings
  const { state, records } = resolveImportedMemoryState({ settings, values: merged }, current)

  const values = new Map(Object.entries(records.values))
  const today = { settings: current.settings, withoutSecrets: cleanSettingsForBackup(current.settings, false) }
  const restored = records.settings && restoreSettings(records.settings, today)

  const total = files.count + chats.length
  const tell = (done: number, label?: string) => {
    signal?.throwIfAborted()
    report({ phase: 'restoring', current: done, total, label })
  }
  const places = {
    keys: [...chats.map(({ meta }) => StorageKeyGenerator.session(meta.id)), ...values.keys()],
    sessionIds: chats.map(({ meta }) => meta.id),
    blobKeys: files.newKeys,
    pictureIds: pictures.map(({ id }) => id),
    ...(restored && { settings: restoreSettingsResourceKeys(restored.settings, findKey) }),
  }
  await restoreOrUndo(stores, places, async () => {
    tell(0)
    await files.write(tell)
    let done = files.count
    for (const some of inPortions(chats, CHATS_AT_ONCE)) {
      tell(done, some[0]?.meta.name)
      const restoring = some.map(async ({ meta, read }) => {
        const chat = await read()
        await restoreChat(storage, meta.id, isOwn ? chat : markChat(chat), findKey, state)
      })
      // All have ended before anything is put back.
      for (const outcome of await Promise.allSettled(restoring)) if (outcome.status === 'rejected') throw outcome.reason
      done += some.length
    }
    // As a whole: what a chat has got since, such as its place in the archive, must not stay.
    await metaStorage.createMany(chats.map(({ meta }) => restoreSessionMetaResourceKeys(meta, findKey)))
    for (const picture of pictures) await pictureStorage.create(picture)
    for (const [key, value] of values) await storage.setItemNow(key, value)
    signal?.throwIfAborted()
  })
  report({ phase: 'restoring', current: total, total })
  const { switchedOffServers = [], newAddresses = [] } = restored ?? {}
  return [
    // In one line, as people read only the first ones.
    ...(newAddresses.length > 0 ? [{ code: 'new-address' as const, itemId: newAddresses.join(', ') }] : []),
    ...switchedOffServers.map(itemId => ({ code: 'server-switched-off' as const, itemId })),
  ]
}

async function readCurrent(storage: BaseStorage) {
  const read = (key: string) => storage.getItem<unknown>(key, null)
  const keys = [StorageKey.MyCopilots, ...VALUE_KEYS]
  const values = await Promise.all(keys.map(async key => [key, await read(key)] as const))
  return { settings: await read(StorageKey.Settings), values: Object.fromEntries(values) }
}

/** Everybody has the chats that the program comes with, so those tell nothing. */
async function isOfPeople(content: BackupContent, today: MemoryRecords, { metaStorage }: RestoredStores) {
  const { builtInTemplateSessionIds } = await import('../../content/demo-sessions/demo-sessions')
  const listIds = (chats: readonly { id: string }[]) =>
    chats.map(({ id }) => id).filter(id => !builtInTemplateSessionIds.has(id))
  const ofBackup = listIds(content.chats.map(({ meta }) => meta))
  const ofToday = listIds(await metaStorage.getAllIncludingHidden())
  return isOwnBackup([...ofBackup, ...listNames(content)], [...ofToday, ...listNames(today)])
}

async function restoreChat(
  storage: BaseStorage,
  id: string,
  session: Session,
  findKey: FindKey,
  memory: ImportedMemoryState,
): Promise<void> {
  const key = StorageKeyGenerator.session(id)
  const withFiles = restoreSessionResourceKeys(session, findKey)
  const readable = platform.isDesktopLike ? withFiles : withoutSearchedFiles(withFiles)
  const restored = translateImportedSessionMemoryState(readable, memory)
  const { settings } = restored
  if (!settings || !holdsPermissions(settings)) return storage.setItemNow(key, restored)
  const today = await storage.getItem<unknown>(key, null)
  const ofToday = (isBackupSession(today) && today.settings) || {}
  await storage.setItemNow(key, { ...restored, settings: keepOwnPermissions(settings, ofToday) })
}
