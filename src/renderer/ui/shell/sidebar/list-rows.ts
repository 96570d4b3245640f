/*
 * Turns the flat list of chats into the rows the sidebar draws, headings included, and keeps the
 * given order within each group.
 */
import type { SessionMetaRecord } from '../../../../shared/session/session'
import type { TextKey } from '../../../locales/text-keys'

export type ListRow =
  { kind: 'section'; id: string; label: TextKey } | { kind: 'session'; id: string; session: SessionMetaRecord }

/** The pinned chats stand first. Headings say which are which, where there are any. */
export function toListRows(sessions: readonly SessionMetaRecord[]): ListRow[] {
  const pinned = sessions.filter(({ starred }) => starred)
  // Without a pinned chat there is nothing to tell apart, so an empty list stays empty and gets no
  // heading.
  if (pinned.length === 0) return sessions.map(toRow)
  const others = sessions.filter(({ starred }) => !starred)
  return [
    { kind: 'section', id: 'section:pinned', label: 'Pinned' },
    ...pinned.map(toRow),
    ...(others.length > 0 ? [{ kind: 'section', id: 'section:chats', label: 'Chats' } as const] : []),
    ...others.map(toRow),
  ]
}

const toRow = (session: SessionMetaRecord): ListRow => ({ kind: 'session', id: session.id, session })
