import type { SessionMeta, SessionMetaRecord } from '../../../shared/session/session'

/** The distance between neighbours, so that a chat can be put between two others. */
const STEP = 1000

/** Gives the entries of an old chat list the places that they had on the screen. */
export function createSessionMetaRecordsFromLegacyList(
  entries: readonly SessionMeta[],
  now = Date.now(),
): SessionMetaRecord[] {
  // Old lists held the oldest chat first, but starred ones in the order in which they were shown.
  const shown = entries.filter(entry => !entry.hidden)
  const inShownOrder = [...shown.filter(entry => entry.starred), ...shown.filter(entry => !entry.starred).reverse()]
  const places = new Map(inShownOrder.map((entry, place) => [entry, place]))
  return entries.map((entry, index) => ({
    ...entry,
    sortOrder: now - STEP * (places.get(entry) ?? inShownOrder.length + index),
    createdAt: now - STEP * index,
  }))
}
