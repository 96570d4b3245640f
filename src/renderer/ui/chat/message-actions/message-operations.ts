// What the buttons of a message do. Where the chat is busy, a notice says so and nothing happens.
import type { Message } from '../../../../shared/session/message'
import { regenerateInNewFork } from '../../../engine/messages/regenerate'
import { removeMessage } from '../../../engine/messages/remove-message'
import { guardSessionAction } from '../../../engine/messages/session-guard'
import { stopMessageGeneration } from '../../../engine/messages/stop-replies'
import { translate } from '../../../locales/translate'
import { messageStopOperationKey, startGenerationStop } from '../../../platform/generation-stop/stop-operations'
import { toastActions } from '../../../platform/ui-state/toasts'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { getCopiedText, getQuote } from './copied-text'

/**
 * Has a reply written anew; the old one stays as a branch. Until single steps can be tried again, this is also what a
 * reply offers that failed after some of them.
 */
export async function replyAgain(sessionId: string, message: Message): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'regenerate'))) return
  if (message.generating) await stopAndWait(sessionId, message)
  await regenerateInNewFork(sessionId, message)
}

export async function deleteMessage(sessionId: string, message: Message): Promise<void> {
  if (message.generating) await stopAndWait(sessionId, message)
  await removeMessage(sessionId, message.id)
}

export async function copyMessage(message: Message): Promise<void> {
  await navigator.clipboard.writeText(getCopiedText(message))
  toastActions.add(translate('copied to clipboard'), 2000)
}

/** Puts the message into the input box, to be answered there. */
export function quoteMessage(message: Message): void {
  uiStore.getState().setQuote(getQuote(message))
}

/** Fails when the stop does; the message's stop button then offers to try again. */
function stopAndWait(sessionId: string, { id }: Message): Promise<void> {
  return startGenerationStop(messageStopOperationKey(sessionId, id), () => stopMessageGeneration(sessionId, id))
}
