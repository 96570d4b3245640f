// Sends what stands in the message box: at once, by way of the queue, or as soon as its files are ready.
import { useEffect, useRef } from 'react'
import type { Message } from '../../../../shared/session/message'
import type { SessionBlockReason } from '../../../core/session/lock-state'
import { getActionableError } from '../../../core/session/session-errors'
import { getSessionLockNotice } from '../../../engine/conversation/action-gate'
import { enqueueUserMessage, resumeQueueAndDrain } from '../../../engine/queue/deliver-messages'
import { seedExactDraftTokens } from '../../../engine/tokens/exact-draft'
import { useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { getLogger } from '../../../platform/logging/logger'
import type { Draft, Submission } from '../../../platform/ui-state/drafts'
import { toastActions } from '../../../platform/ui-state/toasts'
import { keepPageFor } from '../../../platform/work-under-way'
import { confirmUnindexedFiles, hasLongFiles } from '../message/attachments/confirm-unindexed'
import { constructUserMessage } from '../message/attachments/construct-user-message'
import { addToInputHistory } from './input-history'
import type { SubmitAction } from './submit-action'
import { useHeldMessage } from './use-held-message'

export interface SubmitPayload {
  constructedMessage: Message
  /** False only stores the message. */
  needGenerating: boolean
  /** To be called once the message is stored: until then the box keeps it. */
  onUserMessageReady: () => void
}

interface SendOptions {
  sessionId: string
  draft: Draft
  /** The chat is still being read. */
  isOnItsWay: boolean
  resolveAction(needGenerating: boolean): SubmitAction
  /** What people are told when nothing can be sent. */
  findObstacle(needGenerating: boolean): SessionBlockReason | undefined
  /** A failure is shown, and what was written stays. */
  onSubmit(payload: SubmitPayload): Promise<void>
  onStored(): void
}

const NOTICE_MILLISECONDS = 2500
const log = getLogger('input-box')

export function useSendDraft(options: SendOptions) {
  const { sessionId, draft, isOnItsWay, resolveAction, findObstacle, onSubmit, onStored } = options
  const t = useTranslate()
  const isAsking = useRef(false)
  const early = useRef<{ needGenerating: boolean; written: string }>(undefined)

  /** Sends all that is written, or only a text that it begins with. */
  const sendDraft = async (needGenerating = true, written?: string, isConfirmed = false) => {
    const action = resolveAction(needGenerating)
    if (action === 'block') {
      if (isOnItsWay) early.current = { needGenerating, written: draft.text }
      const reason = findObstacle(needGenerating)
      if (reason) toastActions.add(getSessionLockNotice(reason, t), NOTICE_MILLISECONDS)
      return
    }
    if (draft.isPreparing) return hold(needGenerating, written)
    if (!isConfirmed && hasLongFiles(draft.files)) {
      if (isAsking.current) return
      isAsking.current = true
      const isFine = await confirmUnindexedFiles(draft.files)
      isAsking.current = false
      if (isFine) hold(needGenerating, written, true) // The chat may have become busy since.
      return
    }
    if (action !== 'send') return queueDraft(action, written)
    if (!draft.isSubmitting) await submitDraft(needGenerating, written) // or a second press came before anything was drawn again
  }

  // What was sent before the chat was there goes out with it.
  useEffect(() => {
    const { current } = early
    if (isOnItsWay || !current) return
    early.current = undefined
    if (current.written && draft.text.startsWith(current.written))
      void sendDraft(current.needGenerating, current.written)
  })

  const submitDraft = async (needGenerating: boolean, written: string | undefined) => {
    const submission = draft.submit(written)
    const { text, complete, end } = submission
    const onUserMessageReady = () => {
      complete()
      addToInputHistory(text)
      onStored()
    }
    try {
      const constructedMessage = buildMessage(draft, submission)
      await keepPageFor(onSubmit({ constructedMessage, needGenerating, onUserMessageReady }))
      trackingEvent('send_message')
    } catch (error) {
      log.error('Error submitting message:', error)
      const reason = getActionableError(error)
      const message = reason instanceof Error ? t.any(reason.message) : ''
      toastActions.add(message || t('An error occurred while sending the message.'))
    } finally {
      end()
    }
  }

  const queueDraft = (action: 'queue' | 'queue-resume', written: string | undefined) => {
    const submission = draft.submit(written)
    const { text, complete, end } = submission
    const message = buildMessage(draft, submission)
    // A second press before anything was drawn again finds nothing to send.
    const hasContent = message.contentParts.length > 0 || message.files !== undefined
    const result = hasContent ? enqueueUserMessage(sessionId, message) : undefined
    if (result === 'queued') {
      complete()
      addToInputHistory(text)
      if (action === 'queue-resume') resumeQueueAndDrain(sessionId)
      trackingEvent('send_message')
    } else if (result) {
      toastActions.add(result === 'full' ? t('Message queue is full') : t('Failed to queue the message'))
    }
    end()
  }

  const { isHeld, hold } = useHeldMessage(draft, sendDraft)
  return { isHeld, sendDraft }
}

function buildMessage(draft: Draft, { draftMessageId, text, pictureKeys, preprocessedFiles }: Submission): Message {
  const message = constructUserMessage(draftMessageId, text, pictureKeys, preprocessedFiles)
  return seedExactDraftTokens(draft.holdsTextOfOthers ? { ...message, isToldByOthers: true } : message)
}
