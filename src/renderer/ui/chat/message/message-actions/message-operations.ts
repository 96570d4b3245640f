// What the buttons of a message do. Where the chat is busy, a notice says so and nothing happens.
import type { Message } from '../../../../../shared/session/message'
import { findLastRetryableToolCallPart } from '../../../../core/pauses/tool-call-parts'
import { removeMessage } from '../../../../engine/conversation/remove-message'
import { guardSessionAction } from '../../../../engine/conversation/session-guard'
import { stopMessageGeneration } from '../../../../engine/replies/stop/stop-replies'
import { messageStopOperationKey } from '../../../../engine/running/stop-operations'
import { regenerateInNewFork } from '../../../../engine/sending/regenerate'
import { retryFromLastToolCallAfterApiError } from '../../../../engine/sending/settle-tool-calls'
import { translate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { confirmDeletionIfNeeded } from '../prompt-cache/confirm-cache-break'
import { getCopiedText, getQuote } from './copied-text'
import '../../report/report-content'
import './retry-dialog'

/** The same as `replyAgain`, but a reply that used tools can also go on from the last one: people are asked. */
export async function retryReply(sessionId: string, message: Message): Promise<void> {
  const choice = findLastRetryableToolCallPart(message)
    ? await openDialog('retry-reply', { sessionId, hasFailed: Boolean(message.error || message.errorCode) })
    : 'whole-message'
  if (choice === 'last-step') await retryLastStep(sessionId, message)
  else if (choice) await replyAgain(sessionId, message)
}

/** Whatever its tools have done stays done. */
export async function retryLastStep(sessionId: string, message: Message): Promise<void> {
  const step = findLastRetryableToolCallPart(message)
  if (step) await retryFromLastToolCallAfterApiError(sessionId, message.id, step.toolCallId)
  else await replyAgain(sessionId, message)
}

/** Has a reply written anew; the old one stays as a branch. */
async function replyAgain(sessionId: string, message: Message): Promise<void> {
  if (!(await guardSessionAction(sessionId, 'regenerate'))) return
  if (message.generating) await stopAndWait(sessionId, message)
  await regenerateInNewFork(sessionId, message)
}

export async function deleteMessage(sessionId: string, message: Message): Promise<void> {
  if (!(await confirmDeletionIfNeeded(sessionId, message.id))) return
  if (message.generating) await stopAndWait(sessionId, message)
  await removeMessage(sessionId, message.id)
}

export function copyMessage(message: Message): Promise<void> {
  return copyText(getCopiedText(message))
}

export async function copyText(text: string): Promise<void> {
  await navigator.clipboard.writeText(text)
  toastActions.add(translate('copied to clipboard'), 2000)
}

/** The text that people see is what they report; a message without one goes by its id. */
export function reportMessage(message: Message): void {
  void openDialog('report-content', { contentId: getCopiedText(message) || message.id })
}

/** Puts the message into the input box, to be answered there. */
export function quoteMessage(message: Message): void {
  uiStore.getState().setQuote(getQuote(message))
}

/** Fails when the stop does; the message's stop button then offers to try again. */
function stopAndWait(sessionId: string, { id }: Message): Promise<void> {
  const { stops } = rendererApplication.generationRuntime
  return stops.startGenerationStop(messageStopOperationKey(sessionId, id), () => stopMessageGeneration(sessionId, id))
}
