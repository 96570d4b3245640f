// What a chat is busy with, and which actions have to wait for that.
import type { Session } from '../../../shared/session/session'
import { hasPendingPauseInteraction } from '../../core/pauses/pending-interactions'
import {
  countCancellableGeneratingAssistantMessages,
  EMPTY_ACTIVE_GENERATION_MESSAGE_IDS,
  getGeneratingControlMessages,
} from '../../core/session/generation-control'
import {
  ALLOWED,
  blocked,
  isGenerationLocked,
  type SessionActionGate,
  type SessionBlockReason,
  type SessionLockState,
} from '../../core/session/lock-state'
import type { Translate } from '../../locales/translate'

/**
 * The table of reasons below is a Record over this union, so a new action does not compile until
 * it has its own list there.
 */
export type SessionAction =
  | 'regenerate'
  | 'edit-message'
  | 'save-and-resend'
  | 'delete-summary'
  | 'switch-fork'
  | 'delete-fork'
  | 'submit-message'

/**
 * Whatever is left out counts as the permissive case: no message being written, and chat mode. A
 * caller that knows better has to say so, or edit-message is allowed.
 */
export interface SessionActionGateOptions {
  /** The message that the action is about is being written. */
  messageGenerating?: boolean
  /**
   * Only switch-fork reads it: while replies lock generation, work mode has to wait and chat mode
   * may go on.
   */
  sessionMode?: 'chat' | 'work'
}

/**
 * The stored session alone can't tell a running reply from one that was left behind, so the caller
 * passes the ids that are active now. Without them no reply counts as active.
 */
export function deriveSessionLockState(
  session: Session,
  {
    activeGenerationMessageIds = EMPTY_ACTIVE_GENERATION_MESSAGE_IDS,
    compactionRunning = false,
  }: { activeGenerationMessageIds?: ReadonlySet<string>; compactionRunning?: boolean } = {},
): SessionLockState {
  // The same list gives two answers: its length tells whether any reply is marked, the count only
  // how many can be cancelled. With two marked replies and one active id that is true and 1.
  const messages = getGeneratingControlMessages(session, activeGenerationMessageIds)
  return {
    generatingReplyCount: countCancellableGeneratingAssistantMessages(messages, activeGenerationMessageIds),
    anyReplyGenerating: messages.length > 0,
    compactionRunning,
    awaitingPauseDecision: hasPendingPauseInteraction(session.messages),
  }
}

export function getSessionActionGate(
  action: SessionAction,
  state: SessionLockState,
  { messageGenerating = false, sessionMode = 'chat' }: SessionActionGateOptions = {},
): SessionActionGate {
  // The order within a list is the order of precedence, and false stands for an obstacle that does
  // not apply.
  const reasons: Record<SessionAction, (SessionBlockReason | false)[]> = {
    regenerate: [isGenerationLocked(state) && 'generating'],
    'edit-message': [messageGenerating && 'message-streaming'],
    'save-and-resend': [messageGenerating && 'message-streaming', isGenerationLocked(state) && 'generating'],
    'delete-summary': [isGenerationLocked(state) && 'generating'],
    'switch-fork': [
      isGenerationLocked(state) && sessionMode !== 'chat' && 'generating',
      state.compactionRunning && 'compaction',
    ],
    'delete-fork': [isGenerationLocked(state) && 'generating', state.compactionRunning && 'compaction'],
    'submit-message': [
      state.anyReplyGenerating && 'generating',
      state.compactionRunning && 'compaction',
      state.awaitingPauseDecision && 'awaiting-pause-decision',
    ],
  }
  // The first obstacle wins: submit-message with compaction running and a pause undecided reports
  // 'compaction'. Where every entry is false, find gives undefined and the action is allowed.
  const reason = reasons[action].find(found => found !== false)
  return reason ? blocked(reason) : ALLOWED
}

/** What the user reads when an action has to wait. */
export function getSessionLockNotice(reason: SessionBlockReason | 'read-only', translate: Translate): string {
  // 'read-only' never comes from the gate; the session guard adds it for chats whose type does not
  // support generation.
  switch (reason) {
    case 'generating':
    case 'message-streaming':
      return translate('Wait for the current replies to finish')
    case 'compaction':
      return translate('Wait for compaction to finish')
    case 'awaiting-pause-decision':
      return translate('Respond in the action bar at the bottom.')
    case 'read-only':
      return translate('This session is read-only')
  }
}
