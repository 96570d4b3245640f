// A list of the backup takes the place of today's, but nobody loses what has come since.
import { isRecord } from '../../../shared/records'

const LISTS = ['myCopilots', 'agent-memories', 'copilot-memory-owners']
const LISTS_BY_COPILOT = 'copilot-memories'

/** The value of the backup with all that today's has in addition. */
export function withLaterEntries(key: string, restored: unknown, today: unknown): unknown {
  if (LISTS.includes(key)) return addLater(restored, today)
  if (key !== LISTS_BY_COPILOT || !isRecord(restored) || !isRecord(today)) return restored
  const lists = Object.entries(restored).map(([id, list]) => [id, addLater(list, today[id])])
  return { ...today, ...Object.fromEntries(lists) }
}

function addLater(restored: unknown, today: unknown): unknown {
  if (!Array.isArray(restored) || !Array.isArray(today)) return restored
  const ids = new Set(restored.filter(isRecord).map(({ id }) => id))
  return [...restored, ...today.filter(entry => isRecord(entry) && !ids.has(entry.id))]
}
