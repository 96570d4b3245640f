// Backups of earlier versions: one JSON text with all that was stored, by its keys, and without the files.
import { isRecord } from '../../../shared/records'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import {
  type Session,
  type SessionMeta,
  type SessionMetaRecord,
  SessionMetaRecordSchema,
} from '../../../shared/session/session'
import { createSessionMetaRecordsFromLegacyList } from '../../core/session/legacy-session-list'
import { projectSessionMeta } from '../../core/session/session-meta'
import { migrateOnData } from '../migration/migrate-on-data'
import { StorageKey, StorageKeyGenerator } from '../storage/storage-keys'
import type { ImportOptions, ImportWarning } from './import-backup-archive'
import { reportAtTimes } from './progress'
import { type RestoredChat, restoreContent } from './restore-content'
import type { RestoredStores } from './restore-journal'

const SESSION_PREFIX = StorageKeyGenerator.session('')

/** Brings the backup to today's form in memory, and then restores it like any other. */
export async function importLegacyJsonBackup(
  file: File,
  stores: RestoredStores,
  { signal, onProgress }: ImportOptions = {},
): Promise<ImportWarning[]> {
  const report = reportAtTimes(onProgress)
  report({ phase: 'reading', current: 0, total: file.size })
  const data = parse(await file.text())
  if (!isRecord(data)) throw new Error('Unsupported legacy backup data format')
  report({ phase: 'reading', current: file.size, total: file.size })

  const values = new Map(Object.entries(data))
  const list: SessionMetaRecord[] = []
  const pictures: ImageGeneration[] = []
  const set = (key: string, value: unknown) => void values.set(key, value)
  const setAll = async (entries: Readonly<Record<string, unknown>>) => {
    for (const [key, value] of Object.entries(entries)) set(key, value)
  }
  await migrateOnData(
    {
      getData: async (key, initial) => (values.get(key) as typeof initial | undefined) ?? initial,
      setData: async (key, value) => set(key, value),
      setAll,
      addChats: setAll,
      addToChatList: async records => void list.push(...records),
      addImages: async records => void pictures.push(...records),
    },
    false,
  )
  signal?.throwIfAborted()

  const sessions = [...values].flatMap(([key, value]) => {
    const id = key.startsWith(SESSION_PREFIX) && key.slice(SESSION_PREFIX.length)
    return id && isRecord(value) ? [{ ...value, id } as unknown as Session] : []
  })
  const settings = values.get(StorageKey.Settings)
  const copilots = values.get(StorageKey.MyCopilots)
  const known = await Promise.all(pictures.map(({ id }) => stores.pictureStorage.getById(id)))
  const content = {
    settings: isRecord(settings) ? settings : undefined,
    copilots: Array.isArray(copilots) ? copilots : undefined,
    values: Object.fromEntries(values),
    chats: findPlaces(sessions, list, values.get(StorageKey.ChatSessionsList)),
    pictures: pictures.filter((_, index) => !known[index]),
    // They are still here if this is where the backup was made.
    files: { findKey: (key: string) => key, newKeys: [], count: 0, write: async () => {} },
  }
  return restoreContent(stores, content, report, signal)
}

/** What is wrong with a text that is no JSON says nothing to people who have picked another file. */
function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Error('Unsupported or damaged backup', { cause: error })
  }
}

/** In the order of the old list; a chat that it has lost comes above all others. */
function findPlaces(
  sessions: readonly Session[],
  list: readonly SessionMetaRecord[],
  oldList: unknown,
): RestoredChat[] {
  const entries = Array.isArray(oldList) ? oldList.filter(isRecord) : []
  const fromOldList = createSessionMetaRecordsFromLegacyList(entries as unknown as SessionMeta[]).map(
    (record, index) => ({
      ...record,
      ...entries[index],
    }),
  )
  const records = new Map(
    [...fromOldList, ...list].map(record => [record.id, SessionMetaRecordSchema.safeParse(record).data]),
  )
  const lost = sessions.filter(({ id }) => !records.get(id))
  for (const record of createSessionMetaRecordsFromLegacyList(lost.map(projectSessionMeta)))
    records.set(record.id, record)
  return sessions.flatMap(session => {
    const meta = records.get(session.id)
    return meta ? [{ size: 0, meta, read: async () => session }] : []
  })
}
