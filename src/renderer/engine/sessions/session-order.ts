// The places of chats in the list: each has a number, and larger ones stand higher.
import type { SessionMetaRecord } from '../../../shared/session/session'

export const SORT_ORDER_STEP = 1000

/** Halfway between two places; undefined when no number is left there, and the list must be numbered anew. */
export function findPlaceBetween(above: number, below: number): number | undefined {
  const place = (above + below) / 2
  return place < above && place > below ? place : undefined
}

/** The same order with room between all records again, and above them for what is created later. */
export function numberSessionsAnew(records: readonly SessionMetaRecord[], now: number): SessionMetaRecord[] {
  return records
    .toSorted((one, other) => other.sortOrder - one.sortOrder || (one.id < other.id ? 1 : -1))
    .map((record, index) => ({ ...record, sortOrder: now - SORT_ORDER_STEP * (index + 1) }))
}
