// What people do with chats in the list.
import { getDefaultStore } from 'jotai'
import type { Session, SessionMetaRecord } from '../../../shared/session/session'
import { clearConversation } from '../../core/session/threads'
import { rendererApplication } from '../../platform/application'
import { areSessionsInSamePinGroup, sortSessionRecords } from '../../platform/session-cache/session-records'
import { currentSessionIdAtom } from '../../platform/ui-state/current-session'
import { getCurrentPath, navigate } from '../../platform/ui-state/navigation'
import { releaseFilesAfter } from '../attachments/long-files'
import { abortSessionGenerations } from '../sessions/abort-session-generations'
import { copySession } from '../sessions/copy-session'
import { findPlaceBetween, SORT_ORDER_STEP } from '../sessions/session-order'
import { clearSessionActivity } from './session-activity'
import { switchCurrentSession } from './switch-session'

export function deleteSession(sessionId: string): Promise<void> {
  return stopAndDelete([sessionId], () => rendererApplication.sessions.deleteSession(sessionId))
}

export function deleteSessions(sessionIds: readonly string[]): Promise<void> {
  return stopAndDelete(sessionIds, () => rendererApplication.sessions.deleteSessions(sessionIds))
}

export async function deleteAllArchivedSessions(): Promise<void> {
  const archived = await rendererApplication.sessions.listArchivedSessionsMeta()
  if (archived.length > 0) await deleteSessions(archived.map(({ id }) => id))
}

/** A chat with many files takes a while. */
const beingCopied = new Set<string>()

/** The copy stands right below, and is then on screen, unless people have gone elsewhere. A second click makes no other. */
export async function copyAndSwitchSession(sessionId: string): Promise<void> {
  if (beingCopied.has(sessionId)) return
  beingCopied.add(sessionId)
  try {
    const path = getCurrentPath()
    const copy = await copySession({ id: sessionId }, { appendForkMarker: true })
    if (getCurrentPath() === path) switchCurrentSession(copy.id)
  } finally {
    beingCopied.delete(sessionId)
  }
}

/** Takes every message out of the chat but its instructions; gives what is left, or nothing without such a chat. */
export async function clear(sessionId: string): Promise<Session | undefined> {
  const { sessions, sessionQueryBridge } = rendererApplication
  if (!(await sessionQueryBridge.getSession(sessionId))) return undefined
  const clearMessages = (session: Session) => {
    abortSessionGenerations(sessionId, session, 'session-cleared')
    return clearConversation(session)
  }
  const cleared = await releaseFilesAfter(sessionId, () => sessions.updateSessionWithMessages(sessionId, clearMessages))
  clearSessionActivity(sessionId)
  return cleared
}

/** Archives all but the first ones of the list, and gives the ids of those that it archived. */
export async function archiveSessionList(keptCount: number): Promise<string[]> {
  const { sessions } = rendererApplication
  const ids = (await sessions.listAllSessionsMeta()).slice(keptCount).map(({ id }) => id)
  if (ids.length === 0) return ids
  await sessions.archiveSessions(ids)
  const currentId = getDefaultStore().get(currentSessionIdAtom)
  if (currentId !== null && ids.includes(currentId)) navigate('/', { replace: true })
  return ids
}

/** Moves a chat by its places in the list. It stays among the pinned ones, or among the others. */
export async function reorderSessions(sourceIndex: number, targetIndex: number): Promise<void> {
  const { sessions, sessionQueryBridge } = rendererApplication
  const moved = (await sessionQueryBridge.listSessionsMeta())[sourceIndex]
  if (!moved || sourceIndex === targetIndex) return
  const sortOrder = await findSortOrder(moved, targetIndex)
  // On screen first: what was dropped must not jump back while it is stored.
  sessionQueryBridge.invalidateVisibleListRefresh()
  sessionQueryBridge.updateSessionListData(records =>
    sortSessionRecords(records.map(record => (record.id === moved.id ? { ...record, sortOrder } : record))),
  )
  try {
    await sessions.repository.meta.update(moved.id, { sortOrder })
  } catch (error) {
    await sessionQueryBridge.refreshVisibleSessionList()
    throw error
  }
}

async function findSortOrder(moved: SessionMetaRecord, targetIndex: number): Promise<number> {
  const { sessions, sessionQueryBridge } = rendererApplication
  // The whole list, since behind the last chat on screen there may be more.
  const others = (await sessions.listAllSessionsMeta()).filter(({ id }) => id !== moved.id)
  const group = others.toSpliced(targetIndex, 0, moved).filter(record => areSessionsInSamePinGroup(record, moved))
  const index = group.indexOf(moved)
  const place = findPlace(group[index - 1]?.sortOrder, group[index + 1]?.sortOrder)
  if (place !== undefined) return place
  await sessions.numberSessionsAnew()
  await sessionQueryBridge.refreshVisibleSessionList()
  return findSortOrder(moved, targetIndex)
}

/** Undefined when there is no room between the two. */
function findPlace(above: number | undefined, below: number | undefined): number | undefined {
  if (above === undefined) return below === undefined ? Date.now() : below + SORT_ORDER_STEP
  return below === undefined ? above - SORT_ORDER_STEP : findPlaceBetween(above, below)
}

/** Replies are told to stop at once, as the chat goes only when all that it still writes is stored. */
function stopAndDelete(sessionIds: readonly string[], remove: () => Promise<void>): Promise<void> {
  const { sessionQueryBridge } = rendererApplication
  for (const id of sessionIds) {
    abortSessionGenerations(id, sessionQueryBridge.getCachedSession(id), 'session-deleted')
  }
  return remove()
}
