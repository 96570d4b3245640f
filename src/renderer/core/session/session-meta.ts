// The chat's entry in the chat list, and which writes may touch what.
import { isEqual } from 'es-toolkit'
import type { Session, SessionMeta, SessionMetaRecord } from '../../../shared/session/session'

/** What the list shows of a chat. */
export const sessionMetaKeys = [
  'id',
  'name',
  'starred',
  'hidden',
  'archivedAt',
  'assistantAvatarKey',
  'picUrl',
  'backgroundImage',
  'type',
] as const satisfies readonly (keyof Session)[]

/** Written only together with the messages. */
export const sessionMessageDataKeys = [
  'messages',
  'threads',
  'messageForksHash',
  'compactionPoints',
] as const satisfies readonly (keyof Session)[]

type SessionMessageDataKey = (typeof sessionMessageDataKeys)[number]

/**
 * A field that the chat holds without a value is copied as such: the list store merges field by field, so it clears
 * the stored one, while a missing field leaves it alone.
 */
export function projectSessionMeta(session: Session): SessionMeta {
  const { id, name } = session
  const own = sessionMetaKeys.filter(key => Object.hasOwn(session, key)).map(key => [key, session[key]])
  return { ...Object.fromEntries(own), id, name }
}

/** Also clears the mark of a chat that was archived without being loaded. */
export function projectSessionMetaUpdate(session: Session): SessionMeta {
  return { ...projectSessionMeta(session), recoveryArchived: undefined }
}

/** Whether the list shows something else of the chat. */
export function isRecordBehind(record: SessionMetaRecord, meta: SessionMeta): boolean {
  const fields: Readonly<Record<string, unknown>> = record
  return Object.entries(meta).some(([name, value]) => !isEqual(fields[name], value))
}

export function createSessionMetaRecord(session: Session, sortOrder: number, createdAt: number): SessionMetaRecord {
  return { ...projectSessionMeta(session), sortOrder, createdAt }
}

export function hasSessionMetaFields(patch: Partial<Session>): boolean {
  return sessionMetaKeys.some(key => Object.hasOwn(patch, key))
}

/** What an update of the metadata alone may see. */
export function getSessionMetadataSnapshot(session: Session): Omit<Session, SessionMessageDataKey> {
  const { messages, threads, messageForksHash, compactionPoints, ...metadata } = session
  return metadata
}

export function assertNoMessageDataUpdate(patch: object): void {
  const key = sessionMessageDataKeys.find(name => Object.hasOwn(patch, name))
  if (key) {
    throw new Error(`updateSession cannot update "${key}". Use updateSessionWithMessages for message data.`)
  }
}
