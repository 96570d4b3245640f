import { copyMessage, type Message } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import { findMessage } from '../../core/session/lookup'
import { countAnew, getMessageText } from '../../core/session/message-text'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { tellUnsavedText } from '../../platform/ui-state/toasts'
import { createNewFork, createSaveAndResendFork } from '../conversation/branches'
import { modifyMessage } from '../conversation/change-messages'
import { guardSessionAction } from '../conversation/session-guard'
import { generateReplyUnlocked } from './regenerate-unlocked'
import { withSessionGenerationLock } from './session-lock'

const log = getLogger('session-messages')

/**
 * Sends an edited message again; the conversation as it was stays as a branch. The edit is never lost: where it can't
 * be sent, it is saved in place, and where that fails too, the user can copy it.
 */
export function saveAndResendMessage(sessionId: string, edited: Message): Promise<void> {
  return withSessionGenerationLock(sessionId, async () => {
    let isStored = false
    const store = async (reply: Message) => {
      await storeEdit(sessionId, edited, reply)
      isStored = true
      return isStored
    }
    try {
      const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
      const stored = session && findMessage(session, edited.id)
      if (!stored || !supportsSessionGeneration(session.type)) return
      const options = { messageGenerating: stored.generating }
      const isAllowed = await guardSessionAction(sessionId, 'save-and-resend', options)
      if (isAllowed) await generateReplyUnlocked(sessionId, store)
    } catch (error) {
      if (isStored) throw error
      log.warn('The edited message could not be sent again:', error)
    }
    if (!isStored) await saveEditWithoutResend(sessionId, edited)
  })
}

async function storeEdit(sessionId: string, edited: Message, reply: Message): Promise<void> {
  const message = { ...edited, ...countAnew(edited), timestamp: Date.now() }
  const isBeside = await createSaveAndResendFork(sessionId, edited.id, [copyMessage(message), reply])
  // No branch can start before the first message, so it is overwritten.
  if (!isBeside) await createNewFork(sessionId, edited.id, { anchor: message, reply })
}

async function saveEditWithoutResend(sessionId: string, edited: Message): Promise<void> {
  try {
    await modifyMessage(sessionId, edited, { refreshCounting: true })
  } catch (error) {
    log.warn('Failed to save the edited message after Save & Resend was aborted:', error)
    tellUnsavedText(getMessageText(edited, false))
  }
}
