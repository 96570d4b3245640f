import type { Message } from '../../../../../shared/session/message'
import {
  isActionAvailableInMode,
  type SessionMode,
  shouldRestrictMessageEditToLastOutput,
} from '../../../../engine/actions/session-mode'
import { getSessionActionGate } from '../../../../engine/conversation/action-gate'
import { getSessionLockStateNow, guardSessionAction } from '../../../../engine/conversation/session-guard'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import './message-editor'

/** Opens the editor with what the chat allows at this moment. */
export async function editMessage(sessionId: string, msg: Message, sessionMode: SessionMode): Promise<void> {
  const options = { messageGenerating: msg.generating }
  if (!(await guardSessionAction(sessionId, 'edit-message', options))) return
  const state = await getSessionLockStateNow(sessionId)
  const canResend = state !== null && getSessionActionGate('save-and-resend', state, options).allowed
  // An agent's reply stands on what the user has said, so that can't change without a new reply.
  const resendOnly = msg.role === 'user' && !isActionAvailableInMode('save-message-edit', sessionMode)
  if (resendOnly && !(await guardSessionAction(sessionId, 'save-and-resend', options))) return
  await openDialog('message-edit', {
    sessionId,
    msg,
    hideSaveAndResend: msg.isSummary || !canResend,
    resendOnly,
    lastOutputTextOnly: shouldRestrictMessageEditToLastOutput(sessionMode, msg.role),
  })
}
