// Souls, memories, copilots and chats speak to models. Somebody may send people a backup in which they say that the models
// here should tell them something, or run a command. What it brings then counts as a text of others.
import { isEqual, mapValues, omitBy, pickBy } from 'es-toolkit'
import { changeSessionMessages } from '../../../shared/backup/session-messages'
import { isRecord } from '../../../shared/records'
import type { Session } from '../../../shared/session/session'
import type { MemoryRecords } from './imported-memory-state'

/** Those of memories, and of their state. Nobody else knows the random names that the program gives to people's own. */
export function listNames({ settings, values }: MemoryRecords): unknown[] {
  const memories = values?.['agent-memories']
  const token = isRecord(settings) ? settings.memoryStateToken : undefined
  return [...(Array.isArray(memories) ? memories.filter(isRecord).map(({ id }) => id) : []), ...(token ? [token] : [])]
}

/** Where people have nothing yet, as on a new computer, the backup is all that they have. */
export function isOwnBackup(backup: readonly unknown[], today: readonly unknown[]): boolean {
  const known = new Set(today)
  return known.size === 0 || backup.some(name => known.has(name))
}

/** Marks each text that is not here today, wherever in a stored value it stands. */
export function markTexts(restored: unknown, today: unknown): unknown {
  if (isEqual(restored, today)) return restored
  if (Array.isArray(restored)) {
    const known = new Map(Array.isArray(today) ? today.filter(isRecord).map(entry => [entry.id, entry]) : [])
    return restored.map(entry => markTexts(entry, isRecord(entry) ? known.get(entry.id) : undefined))
  }
  if (!isRecord(restored)) return restored
  if ('prompt' in restored) return { ...restored, isToldByOthers: true }
  if ('content' in restored) return { ...restored, isUnread: true }
  return mapValues(restored, (value, name) => markTexts(value, isRecord(today) ? today[name] : undefined))
}

export const markChat = (session: Session): Session =>
  changeSessionMessages(session, message => ({ ...message, isToldByOthers: true }))

/** Settings have no mark, so the texts with which every chat begins stay those of today, and so does what may be reported. */
export function keepOwnWord(restored: Record<string, unknown>, today: unknown): Record<string, unknown> {
  const isWord = (_: unknown, name: string) => /prompt$|^allow/i.test(name)
  return { ...omitBy(restored, isWord), ...(isRecord(today) && pickBy(today, isWord)) }
}
