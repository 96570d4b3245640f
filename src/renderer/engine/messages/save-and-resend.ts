import { copyMessage, type Message } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import { findMessage } from '../../core/session/lookup'
import { getMessageText } from '../../core/session/message-text'
import { translate } from '../../locales/translate'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { toastActions } from '../../platform/ui-state/toasts'
import { withSessionGenerationLock } from '../generation/session-lock'
import { createNewFork, createSaveAndResendFork } from './branches'
import { modifyMessage } from './change-messages'
import { generateReplyBelowWithoutSessionLock, type RegenerateOptions } from './regenerate-unlocked'
import { guardSessionAction } from './session-guard'
import { countAnew } from './streaming-persistence'

const log = getLogger('session-messages')

const LONG_NOTICE_MILLISECONDS = 60_000

/**
 * Sends an edited message again; the conversation as it was stays as a branch. The edit is never lost: where it can't
 * be sent, it is saved in place, and where that fails too, the user can copy it.
 */
export function saveAndResendMessage(
  sessionId: string,
  edited: Message,
  { runGenerateMore = generateReplyBelowWithoutSessionLock }: RegenerateOptions = {},
): Promise<void> {
  return withSessionGenerationLock(sessionId, async () => {
    const anchorId = await storeEdit(sessionId, edited)
    if (anchorId) await runGenerateMore(sessionId, anchorId)
  })
}

/** The message that the new reply goes below; nothing when there shall be none. */
async function storeEdit(sessionId: string, edited: Message): Promise<string | undefined> {
  try {
    const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
    const stored = session && findMessage(session, edited.id)
    if (!stored || !supportsSessionGeneration(session.type)) return undefined

    const options = { messageGenerating: stored.generating }
    if (!(await guardSessionAction(sessionId, 'save-and-resend', options))) {
      await saveEditWithoutResend(sessionId, edited)
      return undefined
    }
    const copy = { ...copyMessage(edited), ...countAnew(edited), timestamp: Date.now() }
    if (await createSaveAndResendFork(sessionId, edited.id, copy)) return copy.id
    // No branch can start before the first message, so it is overwritten.
    await modifyMessage(sessionId, edited, { refreshCounting: true })
    await createNewFork(sessionId, edited.id)
    return edited.id
  } catch (error) {
    log.warn('The edited message could not be sent again:', error)
    await saveEditWithoutResend(sessionId, edited)
    return undefined
  }
}

async function saveEditWithoutResend(sessionId: string, edited: Message): Promise<void> {
  try {
    await modifyMessage(sessionId, edited, { refreshCounting: true })
  } catch (error) {
    console.warn('Failed to save the edited message after Save & Resend was aborted:', error)
    const text = getMessageText(edited, false)
    // The dialog has closed, and the text is nowhere else.
    toastActions.add(translate('Your changes could not be saved.'), LONG_NOTICE_MILLISECONDS, {
      label: translate('Copy'),
      onClick: () => void navigator.clipboard.writeText(text),
    })
  }
}
