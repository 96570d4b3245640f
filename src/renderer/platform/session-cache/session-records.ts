import type { InfiniteData } from '@tanstack/react-query'
import type { SessionMetaPage, SessionMetaRecord } from '../../../shared/session/session'

/** A cached list: its pages in order, each with the cursor that it was read from. */
export type CachedSessionList = InfiniteData<SessionMetaPage, number>
export type SessionRecordsUpdate = (records: SessionMetaRecord[]) => SessionMetaRecord[]

/** The first record of each id. */
export function uniqueSessionRecords(records: readonly SessionMetaRecord[]): SessionMetaRecord[] {
  const ids = new Set<string>()
  return records.filter(({ id }) => !ids.has(id) && ids.add(id))
}

/** The order of the visible list, without hidden records. */
export function sortSessionRecords(records: readonly SessionMetaRecord[]): SessionMetaRecord[] {
  return records
    .filter(record => !record.hidden)
    .sort((one, other) => Number(isStarred(other)) - Number(isStarred(one)) || other.sortOrder - one.sortOrder)
}

/** The order in which the old stored list was shown: it held the oldest chat first. */
export function sortSessions<Item extends { hidden?: boolean; starred?: boolean }>(sessions: readonly Item[]): Item[] {
  const shown = sessions.filter(session => !session.hidden)
  return [...shown.filter(isStarred), ...shown.filter(session => !isStarred(session)).reverse()]
}

/** A chat is only moved among neighbours of its own group. */
export function areSessionsInSamePinGroup(one?: { starred?: boolean }, other?: { starred?: boolean }): boolean {
  return one !== undefined && other !== undefined && isStarred(one) === isStarred(other)
}

export function listRecords(list: CachedSessionList | undefined): SessionMetaRecord[] {
  return uniqueSessionRecords(list?.pages.flatMap(page => page.items) ?? [])
}

/** Makes one page of the changed records, and reckons what the change means for those that are not loaded yet. */
export function applySessionListUpdate(list: CachedSessionList, update: SessionRecordsUpdate): CachedSessionList {
  const last = list.pages.at(-1)
  if (!last) return list
  const before = listRecords(list)
  const items = uniqueSessionRecords(update(list.pages.flatMap(page => page.items)))
  const total = Math.max(items.length, (last.total ?? 0) + items.length - before.length)
  return singlePage({ items, nextCursor: items.length < total ? items.length : null, total })
}

export function singlePage(page: SessionMetaPage): CachedSessionList {
  return { pages: [page], pageParams: [0] }
}

const isStarred = (session: { starred?: boolean }) => session.starred === true
