/*
 * Checks the moves between the shown thread and the earlier ones of a chat: starting, switching,
 * removing, renaming, clearing and listing. The tests start from one chat without earlier threads,
 * which the functions copy and leave as it was, so it can serve as the expected value after a
 * round trip.
 */
import { expect, test } from 'vitest'
import type { Session } from '../../../shared/session/session'
import { getMessageText } from './message-text'
import { readMessage } from './test-conversations'
import {
  clearConversation,
  getCurrentThreadHistoryHash,
  isUntouchedThread,
  removeThread,
  renameThread,
  startThread,
  switchThread,
} from './threads'

const snapshot = { version: 1, soul: 'kind', memories: [], capturedAt: 5 } as never
const compactionPoints = [{ summaryMessageId: 's1', boundaryMessageId: 'a1', createdAt: 0 }]
const session: Session = {
  id: 'chat',
  name: 'Trip',
  threadName: 'Packing',
  messages: ['y1', 'u1', 'a1', 's1'].map(readMessage),
  compactionPoints,
  settings: { topP: 0.5, sessionPromptContextSnapshot: snapshot },
}

test('a new thread has the old instructions and nothing else; going back brings all of it back', () => {
  const started = startThread(session)
  // The id is not compared, because starting a thread builds a new system message from the old
  // text.
  expect(started.messages.map(({ role, ...message }) => [role, getMessageText(message)])).toEqual([['system', 'y1']])
  expect(started).toMatchObject({ name: 'Trip', threadName: '', settings: { topP: 0.5 } })
  expect([started.compactionPoints, started.settings?.sessionPromptContextSnapshot]).toEqual([undefined, undefined])
  expect(isUntouchedThread(started)).toBe(true)
  expect(isUntouchedThread({ ...started, messages: [...started.messages, readMessage('u2')] })).toBe(false)
  // The chat's own id means the shown thread. Removing it takes the latest earlier one back out of
  // the list, which leaves an empty array.
  expect(removeThread(started, 'chat')).toEqual({ ...session, threads: [] })

  // The id is random, so it has to be read from the list.
  const back = switchThread(started, started.threads?.[0]?.id ?? '')
  expect(back).toMatchObject(session)
  // The other thread had no name yet.
  expect(back.threads?.map(({ name }) => name)).toEqual(['Trip'])
})

test('the last thread leaves its instructions, and so does a chat that is cleared', () => {
  const emptied = { messages: [readMessage('y1')], threadName: '', compactionPoints: undefined }
  // Here the system message itself is kept, id included.
  expect(removeThread(session, 'chat')).toMatchObject(emptied)
  expect(clearConversation(startThread(session))).toMatchObject({ threads: undefined, threadName: '' })
  // Without a system message there is nothing to keep.
  expect(clearConversation({ ...session, messages: [readMessage('u1')] }).messages).toEqual([])
})

test('threads are told apart where there are several', () => {
  expect(getCurrentThreadHistoryHash(session)).toEqual({})
  expect(renameThread(session, 'chat', 'New')).toBe(session)
  const earlier = { id: 'one', name: 'One', createdAt: 0, messages: [readMessage('u0')] }
  // A thread without messages has no first id to be listed under, so it is missing below.
  const threads = [earlier, { ...earlier, id: 'empty', messages: [] }]
  const renamed = renameThread(renameThread({ ...session, threads }, 'chat', 'New'), 'one', 'First')
  expect(Object.entries(getCurrentThreadHistoryHash(renamed))).toMatchObject([
    ['u0', { id: 'one', name: 'First', createdAt: 0, firstMessageId: 'u0', messageCount: 1 }],
    ['y1', { id: 'chat', name: 'New', firstMessageId: 'y1', messageCount: 4 }],
  ])
  // Time 0 falls in January 1970 or, west of Greenwich, still in December 1969.
  expect(getCurrentThreadHistoryHash(renamed, 'fr').u0?.createdAtLabel).toMatch(/janv\.|déc\./)
})
