/*
 * Runs the copilot list and the ownership of memories against a Map in place of the storage, so
 * that tests can look at what was really written. The modules keep their lists in memory after the
 * first read, and changes made by one test are still there in the next. Much of it is about order:
 * switches and saves are started without waiting, and what is asked afterwards must already see
 * them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { storage } from '../../platform/storage'
import { addMemoryForScope, listMemoriesForScope } from '../memory/memories'
import {
  disableCopilotMemory,
  enableCopilotMemory,
  getCopilotMemorySelection,
  getPausedCallMemoryScope,
} from './copilot-memory'
import { addOrUpdateMyCopilot, removeMyCopilot } from './my-copilots'

const old = { id: 'old', name: 'Cook', prompt: 'x'.repeat(50_000), tags: ['food'], createdAt: 1 }

/** The lists are read once for all tests, so each has copilots of its own. */
const stored = new Map<string, unknown>([
  ['copilot-memory-owners', [{ id: 'cook', name: 'Cook' }]],
  ['myCopilots', [old, { id: 'half' }, 'damaged']],
])

beforeEach(() => {
  // An unknown key yields the caller's initial value, as on a first start. Both spies share the
  // Map, which is not emptied between tests.
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
})

const listOf = (key: string) => stored.get(key) as { id: string }[]

test('a chat asked right after a switch remembers where the switch says', async () => {
  const poet = { id: 'poet', name: 'Poet' }
  // Not awaited on purpose: the selection below goes through the same lock, so it is worked out
  // only after the switch has been stored.
  void enableCopilotMemory(poet)
  const on = await getCopilotMemorySelection('poet')
  expect(on.scope).toMatchObject({ type: 'copilot', copilotId: 'poet' })
  expect(await getCopilotMemorySelection('cook')).toMatchObject({ scope: { copilotId: 'cook' } })

  void enableCopilotMemory({ ...poet, name: 'Bard' }) // It has one: nothing but its name changes.
  // Equal in its token too: a token is renewed only when ownership really changes, so chats keep
  // the memories in their prompt after a mere renaming.
  expect(await getCopilotMemorySelection('poet')).toEqual(on)
  expect(listOf('copilot-memory-owners')).toContainEqual({ ...poet, name: 'Bard' })

  void disableCopilotMemory('poet')
  const off = await getCopilotMemorySelection('poet')
  expect(off.scope).toEqual({ type: 'global' })
  expect(off.memoryStateToken).not.toBe(on.memoryStateToken)
  expect(await getCopilotMemorySelection(undefined)).toEqual({ scope: { type: 'global' }, memoryStateToken: '' })
})

test('a removed copilot takes its memory along', async () => {
  const guide = { id: 'guide', name: 'Guide' }
  await addOrUpdateMyCopilot({ ...guide, prompt: 'Lead' })
  await enableCopilotMemory(guide)
  const { scope } = await getCopilotMemorySelection('guide')
  await addMemoryForScope(scope, 'Hates stairs')
  expect(await listMemoriesForScope(scope)).toHaveLength(1)

  await removeMyCopilot('guide')
  expect(listOf('myCopilots').map(({ id }) => id)).not.toContain('guide')
  expect(listOf('copilot-memory-owners').map(({ id }) => id)).not.toContain('guide')
  // The copilot's whole entry has to be gone; an empty list left under its id would fail here.
  expect(stored.get('copilot-memories')).toEqual({})
})

test('a saved copilot keeps its place, its age and what this version doesn’t know', async () => {
  await addOrUpdateMyCopilot({ id: 'new', name: 'New', prompt: 'Verse' })
  await addOrUpdateMyCopilot({ id: 'old', name: 'Chef', prompt: 'Boil' })
  // The new one comes first, while "old" keeps its tags and its createdAt of 1 because the update
  // is spread over the known entry. "half" survives with an empty name and prompt, and "damaged"
  // is dropped for want of an id. The exact list also relies on the test before having removed its
  // guide, and on "kept" being added only later.
  expect(stored.get('myCopilots')).toEqual([
    expect.objectContaining({ id: 'new', createdAt: expect.any(Number) }),
    { ...old, name: 'Chef', prompt: 'Boil', updatedAt: expect.any(Number) },
    { id: 'half', name: '', prompt: '' },
  ])
})

test('a copilot that could not be stored is in no list, and holds up no other one', async () => {
  vi.mocked(storage.setItemNow).mockRejectedValueOnce(new Error('The disk is full'))
  // Both are started before either is awaited, so the second waits in line behind the one that
  // fails. Had the list in memory taken in "lost" before it was stored, the write for "kept" would
  // have carried it along.
  const [lost, kept] = ['lost', 'kept'].map(id => addOrUpdateMyCopilot({ id, name: id, prompt: 'Help' }))
  await expect(lost).rejects.toThrow('The disk is full')
  await kept
  const ids = listOf('myCopilots').map(({ id }) => id)
  expect([ids.includes('lost'), ids.includes('kept')]).toEqual([false, true])
})

test('a call that waited goes on remembering where its chat reads from', async () => {
  const snapshot = (memoryCopilotId?: string) => ({ memoryCopilotId }) as SessionPromptContextSnapshot
  // The snapshot wins over the chat's copilot: "old" owns no memory in the list and is used all
  // the same, and a snapshot without a copilot means the global memory although "cook" has its
  // own. Only without a snapshot does the present switch decide.
  expect(await getPausedCallMemoryScope(snapshot('old'), 'cook')).toMatchObject({ copilotId: 'old' })
  expect(await getPausedCallMemoryScope(snapshot(), 'cook')).toEqual({ type: 'global' })
  expect(await getPausedCallMemoryScope(undefined, 'cook')).toMatchObject({ copilotId: 'cook' })
})
