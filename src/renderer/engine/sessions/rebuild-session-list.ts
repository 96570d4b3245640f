import { isEqual } from 'es-toolkit'
import type { Session, SessionMeta, SessionMetaRecord } from '../../../shared/session/session'
import { projectSessionMeta } from '../../core/session/session-meta'
import { SORT_ORDER_STEP } from './session-order'

/** What a rebuilt list needs of a chat, so that not all of them have to be in memory. */
export interface FoundSession {
  meta: SessionMeta
  /** Of its first message; 0 when it has none. */
  time: number
}

export function describeFoundSession(session: Session): FoundSession {
  return { meta: projectSessionMeta(session), time: session.messages[0]?.timestamp ?? 0 }
}

interface Rebuild {
  found: readonly FoundSession[]
  /** Chats that are there but could not be read: they keep their records. */
  unreadableIds: ReadonlySet<string>
  /** The records as they were before the chats were read. */
  before: readonly SessionMetaRecord[]
  now: number
}

/** Makes the list anew from the chats. Whatever changed in it since reading began stays changed. */
export function rebuildSessionList(
  current: readonly SessionMetaRecord[],
  { found, unreadableIds, before, now }: Rebuild,
): SessionMetaRecord[] {
  const earlier = new Map(before.map(record => [record.id, record]))
  const kept = current.filter(record => unreadableIds.has(record.id) || !isEqual(record, earlier.get(record.id)))
  const keptIds = new Set(kept.map(record => record.id))
  const currentIds = new Set(current.map(record => record.id))

  const rebuilt = found
    .toSorted((one, other) => one.time - other.time)
    .map(({ meta, time }, index): SessionMetaRecord => {
      const place = time || now - (found.length - index) * SORT_ORDER_STEP
      return { ...meta, ...getRecoveryArchive(meta, earlier.get(meta.id)), sortOrder: place, createdAt: place }
    })
    .filter(({ id }) => {
      const wasDeleted = earlier.has(id) && !currentIds.has(id)
      return !wasDeleted && !keptIds.has(id)
    })
  return [...kept, ...rebuilt]
}

/** An archive that only the list knows of: the chat was not loaded for it. */
function getRecoveryArchive(meta: SessionMeta, record: SessionMetaRecord | undefined): Partial<SessionMeta> {
  if (!record?.recoveryArchived || meta.archivedAt !== undefined) return {}
  return { hidden: true, archivedAt: record.archivedAt, recoveryArchived: true }
}
