// The steps that give each chat a value of its own, and the list of chats a database.
import type { Session, SessionMeta } from '../../../../shared/session/session'
import { createSessionMetaRecordsFromLegacyList } from '../../../core/session/legacy-session-list'
import { projectSessionMeta } from '../../../core/session/session-meta'
import { getLogger } from '../../logging/logger'
import { StorageKey, StorageKeyGenerator } from '../../storage/storage-keys'
import type { MigrationData } from './migration-step'

const log = getLogger('migration')

/** One value held all chats. It stays. */
export async function migrate_7_to_8(data: MigrationData): Promise<boolean> {
  const sessions = await data.getData<Session[]>(StorageKey.ChatSessions, [])
  log.info(`migrate_7_to_8, sessions: ${sessions.length}`)
  // Without older chats no list is written, so one that is already there is not replaced by an
  // empty one.
  if (sessions.length === 0) return false
  // The chats come before the list that names them. The old value is only read, so a run
  // interrupted between the two writes can start over, and addChats leaves alone what it stored
  // the first time.
  await data.addChats(Object.fromEntries(sessions.map(session => [StorageKeyGenerator.session(session.id), session])))
  await data.setData(StorageKey.ChatSessionsList, sessions.map(projectSessionMeta))
  log.info('migrate_7_to_8, done')
  return true
}

/**
 * Hands the entries of the stored list to the list of chats as records. The old list stays as it
 * is, so a second run begins with the same entries.
 */
export async function migrate_14_to_15(data: MigrationData): Promise<boolean> {
  const entries = await data.getData<SessionMeta[]>(StorageKey.ChatSessionsList, [])
  log.info(`migrate_14_to_15, total sessions: ${entries.length}`)
  if (entries.length === 0) return false
  await data.addToChatList(createSessionMetaRecordsFromLegacyList(entries))
  log.info(`migrate_14_to_15, migrated ${entries.length} session meta records to DB`)
  return false
}
