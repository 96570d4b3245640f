import './input-box.css'
import { type KeyboardEvent, memo, useState, useSyncExternalStore } from 'react'
import type { Message } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import { getSubmitAvailability, IDLE_SESSION_LOCK_STATE, type SessionLockState } from '../../../core/session/lock-state'
import { InputBoxID } from '../../../engine/actions/message-input'
import { getSessionLockNotice } from '../../../engine/generation/action-gate'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import type { GenerationStopStatus } from '../../../platform/generation-stop/stop-operations'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { constructUserMessage } from '../attachments/construct-user-message'
import { getDraft } from './drafts'
import { MessageInputEditor } from './message-input-editor'
import { SendButton } from './send-button'
import { isSendShortcutPressed } from './send-shortcuts'
import { resolveSendButtonMode, resolveSubmitAction } from './submit-action'

export interface SubmitPayload {
  constructedMessage: Message
  /** False only stores the message. */
  needGenerating: boolean
  /** To be called once the message is stored: until then the box keeps it. */
  onUserMessageReady: () => void
}

export interface InputBoxProps {
  /** "new" for a chat that does not exist yet. */
  sessionId: string
  sessionType?: SessionType
  model?: { provider: string; modelId: string }
  lockState?: SessionLockState
  onSelectModel: (provider: string, modelId: string) => void
  /** A failure is shown, and what was written stays. */
  onSubmit: (payload: SubmitPayload) => Promise<void>
  onStopGenerating?: () => void
  stopGenerationStatus?: GenerationStopStatus
}

const NOTICE_MILLISECONDS = 2500
const log = getLogger('input-box')

/** Where messages are written. Mount one for each chat: `key={sessionId}`. */
export const InputBox = memo((props: InputBoxProps) => {
  const { sessionId, sessionType = 'chat', model, lockState = IDLE_SESSION_LOCK_STATE, onSubmit } = props
  const { onStopGenerating, stopGenerationStatus = 'idle' } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isWide = useUIStore(ui => ui.widthFull)
  const [draft] = useState(() => getDraft(sessionId))
  const hasText = useSyncExternalStore(draft.subscribe, () => /\S/.test(draft.text))
  const isSubmitting = useSyncExternalStore(draft.subscribe, () => draft.isSubmitting)

  const availability = getSubmitAvailability(lockState)
  const { blockReason } = availability
  const generating = availability.control === 'stop'
  const sendDisabled =
    !hasText || (isSubmitting && !generating) || blockReason !== undefined || stopGenerationStatus !== 'idle'
  const situation = { generating, sessionType, queueLength: 0, queueEnabled: false, hasModel: model !== undefined }

  const submitDraft = async (needGenerating = true) => {
    const action = resolveSubmitAction({ ...situation, needGenerating, blockedForOtherReasons: sendDisabled })
    if (action !== 'send') {
      const reason = blockReason ?? (generating && needGenerating ? 'generating' : undefined)
      if (reason) toastActions.add(getSessionLockNotice(reason, t), NOTICE_MILLISECONDS)
      return
    }
    if (draft.isSubmitting) return
    const submission = draft.submit()
    try {
      const constructedMessage = constructUserMessage(undefined, submission.text, submission.pictureKeys)
      await onSubmit({ constructedMessage, needGenerating, onUserMessageReady: submission.complete })
    } catch (error) {
      log.error('Error submitting message:', error)
      const message = error instanceof Error ? error.message : ''
      toastActions.add(message || t('An error occurred while sending the message.'))
    } finally {
      submission.end()
    }
  }

  const handleInputKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return // The Enter that confirms a word would send half a sentence.
    const { shortcuts } = rendererApplication.settings.getSettings()
    if (isSendShortcutPressed(event, shortcuts.inputBoxSendMessage)) {
      event.preventDefault()
      void submitDraft()
    } else if (isSendShortcutPressed(event, shortcuts.inputBoxSendMessageWithoutResponse)) {
      event.preventDefault()
      void submitDraft(false)
    } else if (event.key === 'Escape') {
      event.currentTarget.blur()
    }
  }

  const placeholder = (() => {
    if (blockReason) return getSessionLockNotice(blockReason, t)
    return generating ? getSessionLockNotice('generating', t) : t('Type your question here...')
  })()
  const mode = resolveSendButtonMode({ ...situation, isEmpty: !hasText, sendDisabled })

  return (
    <div id={InputBoxID} className={`mx-auto w-full px-4 pb-2 ${isWide ? '' : 'max-w-4xl'}`}>
      <div className="input-card flex flex-col gap-2 p-3">
        <div className="flex items-end gap-2">
          <MessageInputEditor
            draft={draft}
            placeholder={placeholder}
            ariaLabel={t('Type your question here...')}
            isReadOnly={blockReason !== undefined}
            autoFocus={!isSmall}
            onKeyDown={handleInputKeyDown}
            onPaste={() => {}}
          />
          <SendButton
            mode={mode}
            disabled={sendDisabled}
            stopStatus={stopGenerationStatus}
            replyCount={lockState.generatingReplyCount}
            onClick={() => (mode === 'stop' ? onStopGenerating?.() : void submitDraft())}
          />
        </div>
      </div>
      <p className="pt-1.5 text-center text-xs text-tint-tertiary">{t('AI can be wrong. Verify key facts.')}</p>
    </div>
  )
})
InputBox.displayName = 'InputBox'
