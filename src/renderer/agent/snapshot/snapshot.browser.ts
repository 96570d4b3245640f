/*
 * Checks when a chat gets a snapshot of its prompt context, when the stored one is handed back as
 * it is, and what is read anew when something was switched. Storage is a map that each test can
 * change between two calls, so a test can tell a kept memory from a freshly read one. Each call
 * goes through one helper that fills in a plain chat with global memory, and tests override only
 * what matters to them.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createMessage, type Message } from '../../../shared/session/message'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { appendScenarioMarker } from '../../content/scenarios/scenario-marker'
import { platform } from '../../platform/desktop/platform'
import { storage } from '../../platform/storage'
import { GLOBAL_SCOPE } from '../memory/memories'
import type { MemoryState } from './memory-state'
import { resolveSessionPromptContextSnapshot, type SnapshotRequest } from './prompt-context-snapshot'

let stored: Map<string, unknown>

beforeEach(() => {
  stored = new Map<string, unknown>([['agent-memories', [{ id: 'm1', content: 'Likes tea', createdAt: 1 }]]])
  // Keys that are not in the map give the caller's own initial value, so only the memories are set
  // up here.
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  // A desktop system, which is why agents captured in these tests get tool contract version 2.
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
})

/**
 * The empty token equals a snapshot that has none, and it gives a plain chat no reason of its own
 * to take a snapshot.
 */
const memory: MemoryState = { scope: GLOBAL_SCOPE, isEnabled: true, token: '' }
const question = createMessage('user', 'Why?')
const answer = createMessage('assistant', 'Because')
const persist = vi.fn()

const resolve = (request: Partial<SnapshotRequest>) => {
  // Clears earlier calls, so an expectation on persist speaks only of the latest resolve.
  persist.mockClear()
  return resolveSessionPromptContextSnapshot({
    isAgent: false,
    memory,
    settings: {},
    messages: [],
    persist,
    ...request,
  })
}
const agent = (settings: SnapshotRequest['settings'], messages: Message[] = []) =>
  resolve({ isAgent: true, settings, messages })

test('a plain chat has a snapshot only where there is something to remember, or to forget', async () => {
  expect(await resolve({ messages: [question] })).toMatchObject({ scope: 'chat', memories: [{ id: 'm1' }] })
  // It began without: its prompt must not change on the way.
  expect(await resolve({ messages: [question, answer, question] })).toBeUndefined()
  // The copilot makes a snapshot necessary although the chat has begun. As the token is empty, the
  // memories stay out, and the time is that of the first message. The offset measured now is
  // dropped, since it belongs to another moment.
  const late = await resolve({ messages: [question, answer, question], copilotId: 'poet' })
  expect(late).toMatchObject({ memories: [], capturedAt: question.timestamp })
  expect(late).not.toHaveProperty('capturedUtcOffsetMinutes')
  // With no memory stored, a new chat needs no snapshot. Memory that is switched off needs one all
  // the same, to record that state.
  stored.clear()
  expect(await resolve({})).toBeUndefined()
  expect(await resolve({ memory: { ...memory, isEnabled: false } })).toMatchObject({ memoryEnabled: false })
})

test('an agent keeps its snapshot until its folders change, and its tools for good', async () => {
  const sessionPromptContextSnapshot = (await agent({
    workingDirectories: ['/a/', '/b'],
  })) as SessionPromptContextSnapshot
  expect(sessionPromptContextSnapshot).toMatchObject({ scope: 'agent', agentToolContractVersion: 2 })
  expect(sessionPromptContextSnapshot.workspaceInstructions).toContain('- /a\n- /b\n')
  expect(persist).toHaveBeenCalledWith(sessionPromptContextSnapshot)

  // Spelled differently, but the same folders once normalized: trailing slashes go and the second
  // /b is dropped. toBe asks for the very same object, so a fresh capture with equal content would
  // fail.
  const settings = { sessionPromptContextSnapshot, workingDirectories: ['/a', '/b/', '/b'] }
  expect(await agent(settings)).toBe(sessionPromptContextSnapshot)
  expect(persist).not.toHaveBeenCalled()

  // The order of folders counts, so /b before /a forces a new capture. That alone would give
  // version 2 on linux, but the stored 1 wins.
  const old = { ...sessionPromptContextSnapshot, agentToolContractVersion: 1 as const }
  const moved = await agent({ sessionPromptContextSnapshot: old, workingDirectories: ['/b', '/a'] })
  expect(moved).toMatchObject({ workspaceDirectories: ['/b', '/a'], agentToolContractVersion: 1 })
})

test('a chat that began with the old command tools keeps them', async () => {
  const call = { type: 'tool-call' as const, state: 'result' as const, toolCallId: '1', toolName: 'code_execution' }
  expect(await agent({}, [question, { ...answer, contentParts: [call] }])).toMatchObject({
    agentToolContractVersion: 1,
  })
  // A snapshot of scope chat is of no use to an agent and carries no tool version, so the agent
  // captures its own and gets 2.
  const chat = (await resolve({ messages: [question] })) as SessionPromptContextSnapshot
  expect(await agent({ sessionPromptContextSnapshot: chat })).toMatchObject({
    scope: 'agent',
    agentToolContractVersion: 2,
  })
})

test('a memory that people switched is read anew, and all else stays', async () => {
  const taken = (await agent({})) as SessionPromptContextSnapshot
  const request = { isAgent: true, settings: { sessionPromptContextSnapshot: taken } }
  // Changed after the capture: m2 can only show up if the memories are read again.
  stored.set('agent-memories', [{ id: 'm2', content: 'Lives in Oslo', createdAt: 1 }])
  // Token a differs from the stored empty one, so only the memory fields are replaced. toEqual on
  // the whole object shows that soul, folders and capture time stay.
  const off = await resolve({ ...request, memory: { ...memory, isEnabled: false, token: 'a' } })
  expect(off).toEqual({ ...taken, memories: [], memoryEnabled: false, memoryStateToken: 'a' })
  const on = await resolve({ ...request, memory: { ...memory, token: 'b' } })
  expect(on).toMatchObject({ memories: [{ id: 'm2' }], capturedAt: taken.capturedAt })
  expect(persist).toHaveBeenCalledWith(on)
})

test.each([
  ['a copilot', 'poet', 'Answer in verse.', 'Answer in verse.'],
  ['a scenario', undefined, appendScenarioMarker('Tell a story.', 'story'), expect.stringContaining('Tell a story.')],
  ['people themselves', undefined, 'Answer in verse.', undefined],
])('an agent and the prompt of %s', async (_, copilotId, prompt, persona) => {
  const taken = await resolve({ isAgent: true, copilotId, messages: [createMessage('system', prompt), question] })
  // For people's own prompt the field is left out, which toEqual treats like undefined.
  expect(taken?.copilotPersona).toEqual(persona)
})
