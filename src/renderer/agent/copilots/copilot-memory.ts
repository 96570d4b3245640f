// Which copilots remember for themselves. Chats with the others share the global memory.
import { useSyncExternalStore } from 'react'
import { z } from 'zod'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { createMemoryStateToken, parseCopilotMemoryStateTokens } from '../../core/settings/memory-state-token'
import { getLogger } from '../../platform/logging/logger'
import { copilotScope, GLOBAL_SCOPE, type MemoryScope } from '../memory/memories'
import { createMutationLock } from '../memory/mutation-lock'
import { StoredList } from './stored-list'

const MemoryOwnerSchema = z.object({ id: z.string(), name: z.string() })
export type MemoryOwner = z.infer<typeof MemoryOwnerSchema>

const owners = new StoredList<MemoryOwner>('copilot-memory-owners', stored =>
  Array.isArray(stored) ? stored.flatMap(owner => MemoryOwnerSchema.safeParse(owner).data ?? []) : [],
)
/** A new one for each switch: chats see from it that the memories in their prompt are no longer meant. */
const tokens = new StoredList('copilot-memory-state-tokens', parseCopilotMemoryStateTokens)

const inOrder = createMutationLock()
const log = getLogger('copilot-memory')

export interface MemorySelection {
  scope: MemoryScope
  memoryStateToken: string
}

/** What a chat with this copilot remembers, once all switching before has come to its end. */
export function getCopilotMemorySelection(copilotId: string | undefined): Promise<MemorySelection> {
  return inOrder(async () => {
    if (!copilotId) return { scope: GLOBAL_SCOPE, memoryStateToken: '' }
    const known = await tokens.read()
    const isOwner = has(await owners.read(), copilotId)
    return {
      scope: isOwner ? copilotScope(copilotId) : GLOBAL_SCOPE,
      memoryStateToken: known.find(({ id }) => id === copilotId)?.token ?? '',
    }
  })
}

/** A call that waited for the user goes on remembering where the prompt of its chat reads from. */
export async function getPausedCallMemoryScope(
  snapshot: SessionPromptContextSnapshot | undefined,
  copilotId: string | undefined,
): Promise<MemoryScope> {
  if (!snapshot) return (await getCopilotMemorySelection(copilotId)).scope
  return snapshot.memoryCopilotId ? copilotScope(snapshot.memoryCopilotId) : GLOBAL_SCOPE
}

/** Again for one that has it already only gives it the new name. */
export function enableCopilotMemory(owner: MemoryOwner): Promise<void> {
  return inOrder(async () => {
    if (!has(await owners.read(), owner.id)) await renewToken(owner.id)
    await owners.update(list => [...without(list, owner.id), owner])
  })
}

export function disableCopilotMemory(copilotId: string): Promise<void> {
  return inOrder(async () => {
    if (!has(await owners.read(), copilotId)) return
    await renewToken(copilotId)
    await owners.update(list => without(list, copilotId))
  })
}

const renewToken = (id: string) =>
  tokens.update(list => [...without(list, id), { id, token: createMemoryStateToken() }])

const has = (list: readonly { id: string }[], id: string) => list.some(entry => entry.id === id)

const without = <Entry extends { id: string }>(list: readonly Entry[], id: string) =>
  list.filter(entry => entry.id !== id)

/** The switches as screens show them: undefined until they are known. */
export function useCopilotMemory() {
  const known = useSyncExternalStore(owners.subscribe, owners.peek)
  return {
    owners: known,
    isEnabled: (copilotId: string) => known && has(known, copilotId),
    setEnabled: (owner: MemoryOwner, isEnabled: boolean) =>
      (isEnabled ? enableCopilotMemory(owner) : disableCopilotMemory(owner.id)).catch(error =>
        log.error('useCopilotMemory: failed to save memory ownership', error),
      ),
  }
}
