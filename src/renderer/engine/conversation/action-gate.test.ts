/*
 * Checks which action has to wait for what, and how that busy state is read from a chat. Each row
 * of the table lays a few fields over the idle state, so whatever it does not name is at rest, and
 * compares the whole gate. The last test starts one step earlier, with stored messages and the ids
 * of running replies.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { IDLE_SESSION_LOCK_STATE, type SessionLockState } from '../../core/session/lock-state'
import { deriveSessionLockState, getSessionActionGate, type SessionAction } from './action-gate'

const locked = { generatingReplyCount: 1, anyReplyGenerating: true }
/**
 * A reply still marked as generating with none to cancel: the flag is set while the count stays 0.
 * It holds up submit-message but not regenerate.
 */
const left = { anyReplyGenerating: true }
const compacting = { compactionRunning: true }

// The last two rows share one state: switch-fork falls back to chat mode, passes over the replies
// and meets compaction, while delete-fork meets the replies first.
test.each<[SessionAction, Partial<SessionLockState>, Parameters<typeof getSessionActionGate>[2], string | undefined]>([
  ['submit-message', left, {}, 'generating'],
  ['submit-message', compacting, {}, 'compaction'],
  ['submit-message', { awaitingPauseDecision: true }, {}, 'awaiting-pause-decision'],
  ['regenerate', left, {}, undefined],
  ['regenerate', locked, {}, 'generating'],
  ['edit-message', locked, {}, undefined],
  ['save-and-resend', locked, { messageGenerating: true }, 'message-streaming'],
  ['save-and-resend', locked, {}, 'generating'],
  ['switch-fork', locked, { sessionMode: 'chat' }, undefined],
  ['switch-fork', locked, { sessionMode: 'work' }, 'generating'],
  ['switch-fork', { ...locked, ...compacting }, {}, 'compaction'],
  ['delete-fork', { ...locked, ...compacting }, {}, 'generating'],
])('%s while %j', (action, state, options, reason) => {
  const gate = getSessionActionGate(action, { ...IDLE_SESSION_LOCK_STATE, ...state }, options)
  expect(gate).toEqual(reason ? { allowed: false, reason } : { allowed: true })
})

test('a reply that nobody writes any more can not be stopped, yet holds up the next message', () => {
  const reply = (id: string, ...contentParts: MessageContentPart[]): Message => ({
    id,
    role: 'assistant',
    generating: true,
    contentParts,
  })
  const session: Session = { id: 'chat', name: '', messages: [reply('left'), reply('running')] }
  // Both replies are marked as generating but only one id is active, so the count is 1.
  const state = deriveSessionLockState(session, { activeGenerationMessageIds: new Set(['running']) })
  expect(state).toEqual({ ...IDLE_SESSION_LOCK_STATE, generatingReplyCount: 1, anyReplyGenerating: true })
})
