// Restoring a backup changes several databases, and the program may end at any moment. So what takes the place of
// something is written down first, and whoever finds such a journal puts everything back.
//
//     copying    old values get a copy each; nothing else has changed
//     writing    files, chats, their list and other values: undone by this page, or by the next start
//     written    the settings are put in, in one step: undone without them, and restored with them
//
// Settings hold keys, which no copy has: they are the last to be written, and a token in them tells that they were.
import { z } from 'zod'
import { isRecord } from '../../../shared/records'
import type { SessionMetaRecord } from '../../../shared/session/session'
import { runInChunks } from '../../core/session/run-in-chunks'
import type { IndexedDBImageGenerationStorage } from '../databases/image-generation-storage'
import type { IndexedDBSessionMetaStorage } from '../databases/session-meta-storage'
import { getLogger } from '../logging/logger'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import type { BaseStorage } from '../storage/store-storage'

const log = getLogger('restore')

const DELETED_AT_ONCE = 100

export interface RestoredStores {
  /** While a backup is restored, the only one that may write. */
  storage: BaseStorage
  metaStorage: IndexedDBSessionMetaStorage
  pictureStorage: IndexedDBImageGenerationStorage
}

/** All that is going to be written. */
export interface RestoredPlaces {
  /** Of values, without the settings. */
  keys: readonly string[]
  /** Of chats in the list. */
  sessionIds: readonly string[]
  /** New ones: nothing that is stored is written over. */
  blobKeys: readonly string[]
  /** New ones in the history of images. */
  pictureIds?: readonly string[]
  /** They are put in last, and have a `memoryStateToken` of their own. */
  settings?: Readonly<Record<string, unknown>>
}

const JournalSchema = z.object({
  state: z.enum(['copying', 'writing', 'written']),
  /** With a copy beside them; the others were not there. */
  changedKeys: z.array(z.string()),
  addedKeys: z.array(z.string()),
  changedRecords: z.array(z.looseObject({ id: z.string() })),
  addedRecordIds: z.array(z.string()),
  blobKeys: z.array(z.string()),
  pictureIds: z.array(z.string()),
  /** Absent where no settings are to be put in. */
  settingsToken: z.string().optional(),
})
type Journal = z.infer<typeof JournalSchema>

/** What was restored could not be taken back now. The next start does it, and nothing may be written before. */
export class RestoreNotUndoneError extends Error {
  override readonly name = 'RestoreNotUndoneError'
}

/** Runs `write`, and puts in the settings after it. When any of it fails, everything is as it was before. */
export async function restoreOrUndo(
  stores: RestoredStores,
  places: RestoredPlaces,
  write: () => Promise<void>,
): Promise<void> {
  const { storage } = stores
  const { settings } = places
  const settingsBefore = settings && (await storage.getItem<unknown>(StorageKey.Settings, null))
  let journal = beginJournal(places)
  const note = (step: Partial<Journal>) => {
    journal = { ...journal, ...step }
    return storage.setItemNow(StorageKey.RestoreJournal, journal)
  }
  try {
    await note({})
    await note({ state: 'writing', ...(await keepOldValues(stores, places)) })
    await write()
    await note({ state: 'written' })
    if (settings) await storage.setItemNow(StorageKey.Settings, settings)
  } catch (error) {
    try {
      // The main process keeps settings in memory also when it could not write them.
      if (settings && journal.state === 'written') await storage.setItemNow(StorageKey.Settings, settingsBefore)
      await undo(stores, journal)
    } catch (reason) {
      log.error('A failed restore could not be undone:', reason)
      throw new RestoreNotUndoneError('The next start undoes a failed restore', { cause: error })
    }
    throw error
  }
  await removeJournal(storage, journal).catch(error => log.warn('The next start removes what a restore left:', error))
}

/** At the start, before anything is read: ends what the last page could not. True when it has put something back. */
export async function undoUnfinishedRestore(stores: RestoredStores): Promise<boolean> {
  const stored = await stores.storage.getItem<unknown>(StorageKey.RestoreJournal, null)
  if (stored === null) return false
  const { data: journal, error } = JournalSchema.safeParse(stored)
  // Nobody could ever open the program again if it ended here.
  if (!journal) {
    log.error('The journal of the last restore can’t be read:', error)
    return false
  }
  if (await isRestored(stores.storage, journal)) {
    await removeJournal(stores.storage, journal)
    return false
  }
  log.info('The last restore did not come to its end. Everything is put back.')
  await undo(stores, journal)
  return true
}

async function isRestored(storage: BaseStorage, { state, settingsToken }: Journal): Promise<boolean> {
  if (state !== 'written') return false
  const settings = settingsToken === undefined ? null : await storage.getItem<unknown>(StorageKey.Settings, null)
  return settingsToken === undefined || (isRecord(settings) && settings.memoryStateToken === settingsToken)
}

const beginJournal = ({ keys, blobKeys, pictureIds = [], settings }: RestoredPlaces): Journal => ({
  state: 'copying',
  changedKeys: [...keys],
  addedKeys: [],
  changedRecords: [],
  addedRecordIds: [],
  blobKeys: [...blobKeys],
  pictureIds: [...pictureIds],
  ...(settings && { settingsToken: String(settings.memoryStateToken) }),
})

async function keepOldValues({ storage, metaStorage }: RestoredStores, { keys, sessionIds }: RestoredPlaces) {
  const changedKeys = await storage.copyAll(keys.map(key => [key, StorageKeyGenerator.beforeRestore(key)]))
  const isChanged = new Set(changedKeys)
  const records = new Map((await metaStorage.getAllIncludingHidden()).map(record => [record.id, record]))
  return {
    changedKeys,
    addedKeys: keys.filter(key => !isChanged.has(key)),
    changedRecords: sessionIds.flatMap(id => records.get(id) ?? []),
    addedRecordIds: sessionIds.filter(id => !records.has(id)),
  }
}

/** May be repeated, whatever has been put back already. What frees room comes first, as the disk may be full. */
async function undo(stores: RestoredStores, journal: Journal): Promise<void> {
  const { storage, metaStorage, pictureStorage } = stores
  if (journal.state !== 'copying') {
    await runInChunks(journal.blobKeys, DELETED_AT_ONCE, key => storage.delBlob(key))
    for (const id of journal.pictureIds) await pictureStorage.delete(id)
    await storage.removeAll(journal.addedKeys)
    await storage.copyAll(journal.changedKeys.map(key => [StorageKeyGenerator.beforeRestore(key), key]))
    await metaStorage.deleteMany(journal.addedRecordIds)
    await metaStorage.createMany(journal.changedRecords as unknown as SessionMetaRecord[])
  }
  await removeJournal(storage, journal)
}

const removeJournal = (storage: BaseStorage, { changedKeys }: Journal) =>
  storage.removeAll([StorageKey.RestoreJournal, ...changedKeys.map(key => StorageKeyGenerator.beforeRestore(key))])
