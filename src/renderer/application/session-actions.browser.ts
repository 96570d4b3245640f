/*
 * Drives the actions on chats through an application built for tests, and checks what is stored,
 * what is listed and which addresses are opened. The actions reach the application and the
 * navigation through module state, so both are set afresh before each test. The Jotai default
 * store and localStorage are not reset here, so tests that depend on them set their own values.
 */
import { getDefaultStore } from 'jotai'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Message } from '../../shared/session/message'
import type { Session } from '../../shared/session/session'
import { readMessage } from '../core/session/test-conversations'
import {
  getSessionActivity,
  isSessionGenerating,
  markSessionReplyCompleted,
  sessionActivityStore,
} from '../engine/actions/session-activity'
import {
  archiveSessionList,
  copyAndSwitchSession,
  deleteAllArchivedSessions,
  deleteSession,
  reorderSessions,
} from '../engine/actions/session-list'
import { getRouteSessionId, switchCurrentSession, switchToIndex, switchToNext } from '../engine/actions/switch-session'
import { moveThreadToConversations } from '../engine/actions/threads'
import { isSessionWaiting, rememberWaitingSessions } from '../engine/actions/waiting-sessions'
import {
  lockSessionAgentMode,
  persistSessionPromptContextSnapshotGuarded,
  setSessionAgentMode,
} from '../engine/actions/work-mode'
import { sessionStopOperationKey } from '../engine/running/stop-operations'
import { changeSettingsAtOnce } from '../engine/sessions/change-settings'
import { searchSessions } from '../engine/sessions/search-sessions'
import { rendererApplication, setRendererApplication } from '../platform/application'
import { storage } from '../platform/storage'
import { currentSessionIdAtom } from '../platform/ui-state/current-session'
import { recallLatestEntries } from '../platform/ui-state/kept-twice'
import { focusMessageInput, messageInputID, shouldAutoFocusMessageInput } from '../platform/ui-state/message-input'
import { registerNavigation } from '../platform/ui-state/navigation'
import { uiStore } from '../platform/ui-state/ui-store'
import { registerSessionUiEffects } from './session-effects'
import { createTestApplication } from './test-application'

/**
 * Addresses in the order in which they were opened. A plain path is kept as a string, one with
 * options as a pair, such as ['/', { replace: true }] after archiving.
 */
const opened: unknown[] = []
let stopNavigation = () => {}

beforeEach(() => {
  setRendererApplication(createTestApplication())
  stopNavigation = registerNavigation((path, options) => void opened.push(options ? [path, options] : path))
})

afterEach(() => {
  rendererApplication.dispose()
  stopNavigation()
  opened.length = 0
  document.body.replaceChildren()
  location.hash = ''
})

/** The last one stands on top. */
async function createChats(...names: string[]) {
  const { sessions } = rendererApplication
  // The chats are created side by side, so creation does not settle their order. The loop does: a,
  // b and c get 0, 1000 and 2000, and c stands first.
  const chats = await Promise.all(names.map(name => sessions.createSession({ name, messages: [] })))
  for (const [index, { id }] of chats.entries()) await sessions.repository.meta.update(id, { sortOrder: index * 1000 })
  // The orders went straight to the repository's meta store, so the cached list has to be told to
  // read again.
  await sessions.publishListReset('visible')
  return chats
}

const shownNames = async () => {
  const { sessions, sessionQueryBridge } = rendererApplication
  const stored = (await sessions.listAllSessionsMeta()).map(({ name }) => name).join('')
  expect((await sessionQueryBridge.listSessionsMeta()).map(({ name }) => name).join('')).toBe(stored)
  return stored
}

test('a chat is deleted together with its replies and their stops', async () => {
  const { generationRuntime, sessions } = rendererApplication
  // These effects abort the running reply when the deletion is announced; the reason
  // 'session-deleted' expected below comes from them.
  const stopEffects = registerSessionUiEffects(rendererApplication)
  const waiting = { ...readMessage('a2'), generating: true, timestamp: Date.now() + 1000 }
  const { id } = await sessions.createSession({ name: 'Plans', messages: [readMessage('a1'), waiting] })
  const { abortController } = generationRuntime.start(id, 'a1')
  const { stops } = generationRuntime
  await stops.startGenerationStop(sessionStopOperationKey(id), () => Promise.reject(new Error('busy'))).catch(() => {})
  generationRuntime.beginSessionStop(id, 1)

  await deleteSession(id)
  expect(abortController.signal.reason).toBe('session-deleted')
  expect(stops.getGenerationStopStatus(sessionStopOperationKey(id))).toBe('idle')
  expect(generationRuntime.start(id, 'a2').abortController.signal.aborted).toBe(false)
  expect(await sessions.getSession(id)).toBeNull()
  stopEffects()
})

test('chats are moved within their group, however often into the same gap', async () => {
  const [, , , d] = await createChats('a', 'b', 'c', 'd')
  expect(await shownNames()).toBe('dcba')
  // Indexes count in the list as shown: 3 is a, the last of dcba, and it lands at 1, right behind
  // d.
  await reorderSessions(3, 1)
  expect(await shownNames()).toBe('dacb')
  await reorderSessions(0, 3)
  expect(await shownNames()).toBe('acbd')
  await reorderSessions(9, 0)
  await reorderSessions(2, 0)
  expect(await shownNames()).toBe('bacd')
  // Each round swaps the second and third chat, so an odd number of rounds ends like a single one:
  // bacd becomes bcad. Orders found by plain halving would be used up on the way, since a gap of
  // 1000 between values in the thousands allows only some fifty halvings in a double.
  for (let index = 0; index < 61; index++) await reorderSessions(2, 1)
  expect(await shownNames()).toBe('bcad')

  await rendererApplication.sessions.updateSession(d!.id, { starred: true })
  expect(await shownNames()).toBe('dbca')
  // d is starred and alone in its group, so a, sent to index 0, stops right below it.
  await reorderSessions(3, 0)
  expect(await shownNames()).toBe('dabc')
})

test('a second click makes no second copy, and whoever has gone elsewhere meanwhile stays there', async () => {
  const [chat] = await createChats('a')
  const id = chat?.id ?? ''
  await Promise.all([copyAndSwitchSession(id), copyAndSwitchSession(id)])
  expect(await shownNames()).toBe('aa')
  expect(opened).toHaveLength(1)
  const copied = copyAndSwitchSession(id)
  // The address changes while the copy is under way: the third chat is still stored, but the count
  // of opened addresses stays at one.
  location.hash = '#/about'
  await copied
  expect(await shownNames()).toBe('aaa')
  expect(opened).toHaveLength(1)
})

test('what older versions have kept beside a chat becomes part of it, and goes along into copies and threads that leave it', async () => {
  const [chat] = await createChats('a')
  const id = chat?.id ?? ''
  const notes = { id: 7, name: 'Notes' }
  uiStore.setState({ sessionWebBrowsingMap: { [id]: false }, sessionKnowledgeBaseMap: { [id]: notes } })
  const { sessionQueryBridge, sessionWrites } = rendererApplication
  // Drops both what is held for writing and what the queries have cached, so that the settings are
  // read anew and not taken from memory.
  const readAgain = async (chatId: string) => {
    sessionWrites.discardHeldSession(chatId)
    sessionQueryBridge.discardSessionCache(chatId)
    return (await sessionQueryBridge.getSession(chatId))?.settings
  }
  expect(await readAgain(id)).toMatchObject({ webBrowsing: false, knowledgeBase: notes })
  await copyAndSwitchSession(id)
  // The null is a choice too: it has to win over the notes kept beside the chat, or a knowledge
  // base that was taken away would come back with the next reading.
  await changeSettingsAtOnce(id, { webBrowsing: true, knowledgeBase: null })
  expect(await readAgain(id)).toMatchObject({ webBrowsing: true, knowledgeBase: null })
  const copyId = getDefaultStore().get(currentSessionIdAtom) ?? ''
  expect(copyId).not.toBe(id)
  expect(await readAgain(copyId)).toMatchObject({ webBrowsing: false, knowledgeBase: notes })
  await moveThreadToConversations(copyId, copyId)
  const threadId = getDefaultStore().get(currentSessionIdAtom) ?? ''
  expect(threadId).not.toBe(copyId)
  expect(await readAgain(threadId)).toMatchObject({ webBrowsing: false, knowledgeBase: notes })
})

test('going through the list starts again at its end', async () => {
  const [a, b, c] = await createChats('a', 'b', 'c')
  // An unknown chat has no place in the list, so the first step goes to the top. The list reads c,
  // b, a: three steps reach a, the fourth wraps to c, and the reversed one wraps back to a.
  switchCurrentSession('gone')
  const visited = []
  for (const isReversed of [false, false, false, false, true]) {
    await switchToNext(isReversed)
    visited.push(getDefaultStore().get(currentSessionIdAtom))
  }
  expect(visited).toEqual([c, b, a, c, a].map(chat => chat?.id))
  await switchToIndex(3)
  expect(opened.at(-1)).toBe(`/session/${a?.id}`)
})

test('archiving the list leaves the first ones, and the chat on screen when it goes', async () => {
  const [a, , c] = await createChats('a', 'b', 'c')
  switchCurrentSession(c!.id)
  // The first two of c, b, a stay. Only a goes, and c is on screen, so the one address on record
  // is still that of the switch to c.
  await archiveSessionList(2)
  expect([await shownNames(), opened.length]).toEqual(['cb', 1])
  await archiveSessionList(0)
  expect(opened.at(-1)).toEqual(['/', { replace: true }])
  await deleteAllArchivedSessions()
  await deleteAllArchivedSessions()
  expect(await rendererApplication.sessions.getSession(a!.id)).toBeNull()
})

test('messages are found in the order of the list, but not in archived chats, until there are enough', async () => {
  const { sessions } = rendererApplication
  // These 49 hits and the one in chat 68 make 50, where the search stops. Chat 0 at the bottom of
  // the list is therefore missing from the first result.
  const many = Array.from({ length: 49 }, (_, index) => readMessage(`a tide ${index}`))
  const chats = await createChats(...Array.from({ length: 70 }, (_, index) => `${index}`))
  const write = (index: number, ...messages: Message[]) => sessions.updateMessages(chats[index]!.id, messages)
  await write(68, readMessage('a ebb'), readMessage('a TIDE'))
  await write(67, readMessage('a tide'))
  await sessions.archiveSession(chats[67]!.id)
  await write(30, ...many)
  await write(0, readMessage('a tide'))

  const search = async (query: string, id?: string, options?: Parameters<typeof searchSessions>[3]) => {
    const found: string[] = []
    const add = (results: Session[]) => {
      for (const { name, messages } of results) found.push(`${name}: ${messages.length}`)
    }
    await searchSessions(query, id, add, options)
    return found
  }
  expect(await search('Tide')).toEqual(['68: 1', '30: 49'])
  expect(await search('tide', chats[0]?.id)).toEqual(['0: 1'])
  expect(await search('tid.')).toEqual([])

  // What is left out fills no place, and a search that was ended finds nothing more.
  const isWanted = (_: Message, { name }: Session) => name !== '30'
  expect(await search('tide', undefined, { isWanted })).toEqual(['68: 1', '0: 1'])
  expect(await search('tide', undefined, { signal: AbortSignal.abort() })).toEqual([])

  // The search returns the place where it stopped. Going on from there finds chat 0 alone;
  // starting over at 0 would find 68 and 30 again and fail the test.
  const next = await searchSessions('tide', undefined, () => {})
  expect(await search('tide', undefined, { from: next ?? 0 })).toEqual(['0: 1'])
})

test('a chat changes into work while nothing was said, and later only when the program needs it', async () => {
  const { sessions } = rendererApplication
  const stored = async (id: string) => (await sessions.repository.getSession(id))?.settings
  const { id } = await sessions.createSession({ name: 'New', messages: [] })
  expect((await setSessionAgentMode(id, 'on')).value).toBe('on')
  expect((await setSessionAgentMode(id, 'auto')).value).toBe('auto')

  await sessions.insertMessage(id, readMessage('u1'))
  // Once the chat has a message, a call without a source can no longer turn work on, and auto
  // stays; turning it off is still possible.
  expect((await setSessionAgentMode(id, 'on')).value).toBe('auto')
  expect((await setSessionAgentMode(id, 'off')).value).toBe('off')
  expect((await setSessionAgentMode(id, 'on', { source: 'system' })).value).toBe('on')
  // The lock outranks even the source 'system', which could turn work on just before: the refused
  // change gives back the locked value.
  const locked = await lockSessionAgentMode(id, 'load_skill')
  expect(await setSessionAgentMode(id, 'off', { source: 'system' })).toEqual(locked)
  expect((await stored(id))?.agentMode).toEqual(locked)
})

test('what a conversation was begun with is not replaced by what an earlier reply had read', async () => {
  const { sessions } = rendererApplication
  const { id } = await sessions.createSession({ name: 'New', messages: [] })
  const store = async (capturedAt: number, expected?: number) => {
    // This write is only begun here. The empty update after it queues up behind it, so once that
    // is done the stored snapshot can be read.
    persistSessionPromptContextSnapshotGuarded(id, { capturedAt } as never, expected)
    await sessions.updateSession(id, {}) // Writes of a chat wait for each other.
    return (await sessions.repository.getSession(id))?.settings?.sessionPromptContextSnapshot?.capturedAt
  }
  // The first snapshot fills an empty place. The second names no expected time and leaves 1
  // standing. The third names 1, which matches what is stored, and so puts 3 there.
  expect([await store(1), await store(2), await store(3, 1)]).toEqual([1, 1, 3])
})

test('a reply that nobody has seen is marked', () => {
  const activity = (id: string) => getSessionActivity(sessionActivityStore.getState(), id, isSessionGenerating(id))
  getDefaultStore().set(currentSessionIdAtom, 'shown')
  markSessionReplyCompleted('shown', readMessage('a1'))
  markSessionReplyCompleted('failed', { ...readMessage('a1'), finishReason: 'tool-call-paused' })
  markSessionReplyCompleted('other', readMessage('a1'))
  // 'shown' is on screen and 'failed' has paused at a tool call, so only 'other' is left as
  // completed and unseen.
  expect(['shown', 'failed', 'other'].map(activity)).toEqual(['idle', 'idle', 'completed'])

  const { generationRuntime } = rendererApplication
  generationRuntime.start('other', 'a2')
  expect(activity('other')).toBe('generating')
  generationRuntime.setPhase('other', 'a2', 'paused')
  expect(activity('other')).toBe('completed')
  expect(isSessionWaiting('other')).toBe(true)
})

test('a request waits for people as long as its branch is shown', async () => {
  const { sessions, generationRuntime } = rendererApplication
  const { id } = await sessions.createSession({ name: 'Branches', messages: [readMessage('a1')] })
  await rendererApplication.sessionQueryBridge.getSession(id)
  for (const messageId of ['a1', 'left']) {
    generationRuntime.clear(id)
    generationRuntime.start(id, messageId)
    generationRuntime.setPhase(id, messageId, 'paused')
    // 'a1' is a message of the chat and 'left' is not, so the same pause counts as waiting in the
    // first round only.
    expect(isSessionWaiting(id)).toBe(messageId === 'a1')
  }
})

test('a request of an earlier run that people have settled does not come back when its chat leaves the memory', async () => {
  const { sessions, sessionQueryBridge, generationRuntime } = rendererApplication
  const { id } = await sessions.createSession({ name: 'Settled', messages: [readMessage('a1')] })
  sessionQueryBridge.discardSessionCache(id)
  localStorage.setItem('waiting-sessions', JSON.stringify([id]))
  rememberWaitingSessions()
  expect(isSessionWaiting(id)).toBe(true)
  await sessionQueryBridge.getSession(id)
  // A reply in another chat makes the runtime change while this chat is loaded, and clearing it
  // does so again after this chat was dropped. Neither may bring the remembered entry back.
  generationRuntime.start('other', 'a2')
  sessionQueryBridge.discardSessionCache(id)
  generationRuntime.clear('other')
  expect(isSessionWaiting(id)).toBe(false)
})

test('a request that people have settled right before a crash is not asked for afterwards', async () => {
  const { sessionQueryBridge, generationRuntime } = rendererApplication
  localStorage.removeItem('waiting-sessions')
  rememberWaitingSessions()
  generationRuntime.start('asks', 'a1')
  generationRuntime.setPhase('asks', 'a1', 'paused')
  // A copy of localStorage while the request still stands. Putting it back later plays the crash:
  // what the flush wrote survives, while localStorage has missed the last change.
  const onDisk = { ...localStorage }
  generationRuntime.clear('asks')
  await storage.flush()
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await recallLatestEntries()
  rememberWaitingSessions()
  sessionQueryBridge.discardSessionCache('asks')
  expect(isSessionWaiting('asks')).toBe(false)
})

// The id is decoded and ends at the question mark, and an empty one counts as none. A lone percent
// sign cannot be decoded and is returned as it stands instead of throwing.
test.each([
  ['#/session/a%20b/x?settings=/mcp', 'a b'],
  ['#/session/', null],
  ['#/session/%', '%'],
  ['#/about', null],
])('the address "%s" names the chat %s', (hash, id) => {
  location.hash = hash
  expect(getRouteSessionId()).toBe(id)
})

test('the message input takes the focus only from what nobody writes in', () => {
  // The hidden dialog must not count as open, or the button could not give up the focus either.
  document.body.innerHTML = `<textarea id="${messageInputID}"></textarea><input><button>Go</button>
    <div aria-hidden="true"><div role="dialog">Closed</div></div>`
  const [input, button] = [document.querySelector('input'), document.querySelector('button')]
  const canFocus = [button, input].map(element => {
    element?.focus()
    return shouldAutoFocusMessageInput()
  })
  expect(canFocus).toEqual([true, false])
  focusMessageInput()
  expect(shouldAutoFocusMessageInput()).toBe(true)
  // Browsers reflect the property `role` to the attribute, so this element is a dialog, and one
  // that is not hidden.
  document.body.append(Object.assign(document.createElement('div'), { role: 'dialog' }))
  expect(shouldAutoFocusMessageInput()).toBe(false)
})
