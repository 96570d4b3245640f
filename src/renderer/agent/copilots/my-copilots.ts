import { sortBy } from 'es-toolkit'
import { useMemo, useSyncExternalStore } from 'react'
import { z } from 'zod'
import { StorageKey } from '../../platform/storage/storage-keys'
import { retireCopilotMemories } from '../memory/memories'
import { type Copilot, CopilotSchema } from './copilot'
import { disableCopilotMemory } from './copilot-memory'
import { StoredList } from './stored-list'

/** Whatever still has an id stays in the list: the next change would delete it for good. */
const StoredCopilotSchema = CopilotSchema.extend({ prompt: z.string().catch('') })

const copilots = new StoredList<Copilot>(StorageKey.MyCopilots, stored =>
  Array.isArray(stored) ? stored.flatMap(copilot => StoredCopilotSchema.safeParse(copilot).data ?? []) : [],
)

/** A new one comes first, a known one keeps its place and what is not named here. */
export function addOrUpdateMyCopilot(copilot: Copilot): Promise<void> {
  const now = Date.now()
  return copilots.update(list =>
    list.some(({ id }) => id === copilot.id)
      ? list.map(known => (known.id === copilot.id ? { ...known, ...copilot, updatedAt: now } : known))
      : [{ ...copilot, createdAt: now, updatedAt: now }, ...list],
  )
}

/** With all that it remembers. */
export async function removeMyCopilot(copilotId: string): Promise<void> {
  await copilots.update(list => list.filter(({ id }) => id !== copilotId))
  await disableCopilotMemory(copilotId)
  await retireCopilotMemories(copilotId)
}

/** The user's own copilots, starred ones first; undefined until they are known. */
export function useMyCopilots() {
  const known = useSyncExternalStore(copilots.subscribe, copilots.peek)
  return {
    copilots: useMemo(() => known && sortBy(known, [({ starred }) => !starred]), [known]),
    /** Both reject when it could not be stored: whoever asked still holds what people have written. */
    addOrUpdate: addOrUpdateMyCopilot,
    remove: removeMyCopilot,
  }
}
