/*
 * Checks which thread actions a mode allows, and how the agent mode of a session is found, changed
 * and locked. The mode tests go through the real uiStore, so what one call stores is what the next
 * one reads. Changes to a given session are checked on the returned object instead, including
 * whether it is the same object as before.
 */
import { afterEach, expect, test } from 'vitest'
import type { WorkModeEntry } from '../../../shared/settings/session-settings'
import { readConversation } from '../../core/session/test-conversations'
import { uiStore } from '../../platform/ui-state/ui-store'
import { hasConversationStarted, isActionAvailableInMode, isThreadHistoryAvailable } from './session-mode'
import {
  getSessionAgentModeEntry,
  lockNewSessionAgentMode,
  resolveSetAgentMode,
  setNewSessionAgentMode,
} from './work-mode-entry'

// The tests share one store, and the first expectation for s1 needs a store without an entry for
// it.
afterEach(() => uiStore.getState().clearSessionAgentMode())

const locked: WorkModeEntry = { value: 'on', locked: true, lockReason: 'file_upload' }

test('threads can be started in chats only, and seen wherever there are some', () => {
  expect([isActionAvailableInMode('create-thread', 'chat'), isActionAvailableInMode('create-thread', 'work')]).toEqual([
    true,
    false,
  ])
  // The second conversation has its user message only in an older thread, which still counts as
  // started and keeps the history visible in work mode.
  const [empty, old] = [readConversation({ main: 'y1 a1' }), readConversation({ main: 'y1', threads: ['u1'] })]
  expect([isThreadHistoryAvailable(empty, 'work'), isThreadHistoryAvailable(old, 'work')]).toEqual([false, true])
  expect([hasConversationStarted(empty), hasConversationStarted(old)]).toEqual([false, true])
})

test("a session's own mode counts before what was chosen for it elsewhere", () => {
  expect(getSessionAgentModeEntry('s1')).toEqual({ value: 'auto', locked: false, lockReason: null })
  uiStore.setState({ sessionAgentModeMap: { s1: { ...locked, locked: false } } })
  // Settings without a mode fall through to the stored entry, which is on; the next line shows
  // that the session's own off wins over it.
  expect(getSessionAgentModeEntry('s1', { settings: {} }).value).toBe('on')
  expect(getSessionAgentModeEntry('s1', { settings: { agentMode: { ...locked, value: 'off' } } }).value).toBe('off')
})

test('a locked mode can be confirmed but not left', () => {
  expect(lockNewSessionAgentMode('file_upload')).toEqual(locked)
  expect(setNewSessionAgentMode('off')).toEqual(locked)
  // Choosing on passes the lock but keeps the lock and its reason.
  expect(setNewSessionAgentMode('on')).toEqual(locked)

  const session = { settings: { temperature: 1, agentMode: locked } }
  // Compares identity: a refused change returns the very session passed in, not an equal copy.
  expect(resolveSetAgentMode('s1', session, 'off').session).toBe(session)
  const free = { settings: { temperature: 1 } }
  // The mode is added beside the other settings, and the temperature stays.
  expect(resolveSetAgentMode('s1', free, 'on').session.settings).toEqual({
    temperature: 1,
    agentMode: { value: 'on', locked: false, lockReason: null },
  })
})
