// Finds the store of an older version, and moves what is in it to today's places.
import { omitBy, pickBy } from 'es-toolkit'
import { createSessionMetaRecordsFromLegacyList } from '../../core/session/legacy-session-list'
import { runInChunks } from '../../core/session/run-in-chunks'
import { projectSessionMeta } from '../../core/session/session-meta'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import { storage } from '../storage'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import { CurrentVersion } from './current-version'
import { withMigrationErrorContext } from './migration-errors'
import { getOldVersionStorages, type OldVersionStorage } from './old-version-storages'

/** From this version on, chats are no longer in the settings file. */
const FIRST_VERSION_OF_PAGE = 12
/** Older ones left no number, and all else in the same form. */
const FIRST_NUMBERED_VERSION = 1
const NOTES = 'migrated'
const CHATS_AT_ONCE = 100
/** The main process needs them where they are. */
const STAY_IN_FILE: ReadonlySet<string> = new Set([
  StorageKey.Settings,
  StorageKey.Configs,
  StorageKey.ConfigVersion,
  StorageKey.KeptSettings,
  'windowState',
  'lastShownAboutDialogVersion',
  NOTES,
])

const log = getLogger('migration')

export async function migrateStorage(): Promise<void> {
  const version = Number(await storage.getItem(StorageKey.ConfigVersion, null))
  log.info(`migrateStorage: current storage config version: ${version}`)
  if (version >= CurrentVersion) return

  const old = await findStorageToMove(version)
  if (old) {
    const context = { configVersion: version, targetConfigVersion: CurrentVersion }
    await withMigrationErrorContext(context, () => doMigrateStorage(old))
  } else if (version === 0) {
    log.info('migrateStorage: no old storage found, and config version is 0, initializing data')
    await storage.setItemNow(StorageKey.ConfigVersion, CurrentVersion)
    await initSessionsIfNeeded()
  }
}

async function findStorageToMove(version: number): Promise<OldVersionStorage | undefined> {
  const storages = getOldVersionStorages(platform)
  const [oldVersion, newest] = await findNewestStorage(storages)
  if (newest)
    return (platform.isDesktopLike ? version < FIRST_VERSION_OF_PAGE : version < oldVersion) ? newest : undefined
  // The very first versions wrote none.
  for (const old of storages) if (await old.getStoreValue(StorageKey.ChatSessions)) return old
  return undefined
}

/** The highest version that one of them has, and the first that has it; 0 when none has any. */
export async function findNewestStorage(
  storages: readonly OldVersionStorage[],
): Promise<[version: number, storage: OldVersionStorage | undefined]> {
  let newest: [number, OldVersionStorage | undefined] = [0, undefined]
  for (const old of storages) {
    const version = Number(await old.getStoreValue(StorageKey.ConfigVersion))
    if (version > newest[0]) newest = [version, old]
  }
  return newest
}

/** All of it arrives before anything leaves the old place, so that an interrupted move can begin anew. */
export async function doMigrateStorage(old: OldVersionStorage): Promise<void> {
  const way = `${old.getStorageType()} to ${storage.getStorageType()}`
  log.info(`migrateStorage: old version storage found, migrating data from ${way}`)
  const { configVersion = FIRST_NUMBERED_VERSION, ...values } = await old.getAllStoreValues()
  const moved = platform.isDesktopLike ? omitBy(values, (_, key) => STAY_IN_FILE.has(key)) : values
  const isChat = (_: unknown, key: string) => key.startsWith(StorageKeyGenerator.session(''))
  await storage.setAll(omitBy(moved, isChat))
  await storeMissing(pickBy(moved, isChat))
  // Or a start after an interrupted move would take this for a new profile.
  await storage.setItemNow(StorageKey.ConfigVersion, configVersion)
  // Chats that people delete must not stay there. All together, as each writes the whole settings file.
  await Promise.all(Object.keys(moved).map(key => old.delStoreValue(key)))
  const notes = await old.getStoreValue(NOTES)
  // Swedes write 2026-01-31.
  const note = `migrated from ${way} on ${new Date().toLocaleDateString('sv')}`
  await old.setStoreValue(NOTES, notes ? `${notes}\n${note}` : note)
}

/**
 * Those that are there stay: a copy of the settings file that takes the place of a damaged one may be from before the
 * move, and people have gone on writing since.
 */
export async function storeMissing(chats: Readonly<Record<string, unknown>>): Promise<void> {
  await runInChunks(Object.entries(chats), CHATS_AT_ONCE, async ([key, chat]) => {
    if ((await storage.getItem(key, null)) === null) await storage.setItemNow(key, chat)
  })
}

/** Stores the demo chats where there is no other, whether the list of chats knows of it or not. */
export async function initSessionsIfNeeded(): Promise<void> {
  const list = platform.getSessionMetaStorage()
  if ((await list.getAllTotal()) > 0) return
  if ((await storage.getAllKeys()).some(key => key.startsWith(StorageKeyGenerator.session('')))) return

  const locale = await platform.getLocale().catch(() => 'en')
  const { defaultSessionsForCN, defaultSessionsForEN } = await import('../../content/demo-sessions/demo-sessions')
  const sessions = locale.startsWith('zh') ? defaultSessionsForCN : defaultSessionsForEN
  await storage.setAll(Object.fromEntries(sessions.map(session => [StorageKeyGenerator.session(session.id), session])))
  await list.createMany(createSessionMetaRecordsFromLegacyList(sessions.map(projectSessionMeta)))
}
