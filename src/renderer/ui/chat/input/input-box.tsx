/*
 * Puts together the box where messages are written, with its attachments, its controls and the
 * notices above it. What is written lives in the draft: typing, quotes, skills and files change it
 * there, and each render works out from the draft and lockState whether sending is possible and
 * what the button does. Keys and button both end in sendDraft, which gets the rules for queueing
 * and refusing from here and passes the message to onSubmit. While a reply waits for a decision,
 * the action bar stands in front and the card stays mounted out of sight.
 */
import './input-box.css'
import { Button } from '@mantine/core'
import { type ClipboardEvent, type KeyboardEvent, memo, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { SessionType } from '../../../../shared/session/session'
import { getSubmitAvailability, IDLE_SESSION_LOCK_STATE, type SessionLockState } from '../../../core/session/lock-state'
import { isActionAvailableInMode, resolveSessionMode } from '../../../engine/actions/session-mode'
import { startNewThread } from '../../../engine/actions/threads'
import { useSessionAgentMode } from '../../../engine/actions/work-mode'
import { getSessionLockNotice } from '../../../engine/conversation/action-gate'
import { getQueue, messageQueueStore } from '../../../engine/queue/message-queue'
import type { ReplyStopStatus } from '../../../engine/running/stop-operations'
import type { ChosenModel } from '../../../engine/sessions/new-chat-model'
import { translate, useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import type { Draft } from '../../../platform/ui-state/drafts'
import {
  focusMessageInput,
  focusMessageInputIfLost,
  InputBoxID,
  setMessageInputCursorToEnd,
} from '../../../platform/ui-state/message-input'
import { navigate } from '../../../platform/ui-state/navigation'
import { toastActions } from '../../../platform/ui-state/toasts'
import { NEW_SESSION, useUIStore } from '../../../platform/ui-state/ui-store'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { CompactionStatusNotice } from '../conversation/compaction/compaction-status-notice'
import { ConversationControls } from '../conversation/threads/conversation-controls'
import { useUndoableThreadStart } from '../conversation/threads/use-undoable-thread-start'
import { focusPendingActionBar, PendingActionBar } from '../message/approval/pending-action-bar'
import { addDraftFiles } from '../message/attachments/add-draft-files'
import { AttachMenu } from '../message/attachments/attach-menu'
import { DraftAttachments } from '../message/attachments/draft-attachments'
import { useAttachmentDrop } from '../message/attachments/use-attachment-drop'
import { confirmModelSwitchIfNeeded } from '../message/prompt-cache/confirm-cache-break'
import { ThinkingEffortControl } from '../message/reasoning/thinking-effort-control'
import { appendQuote } from './append-quote'
import { walkThroughHistory } from './input-history'
import { MessageInputEditor } from './message-input-editor'
import type { ModelDisabledCheck } from './model-picker/model-options'
import { ModelPicker } from './model-picker/model-picker'
import { ModelPickerTrigger } from './model-picker/model-picker-trigger'
import { QueuedMessagePanel } from './queue/queued-message-panel'
import { SendButton } from './send-button'
import { isSendShortcutPressed } from './send-shortcuts'
import { SkillSuggestions, type SuggestionKeyHandler } from './skill-suggestions'
import { insertSlashSkill } from './slash-skill'
import { resolveSendButtonMode, resolveSubmitAction } from './submit-action'
import { TokenUsage } from './tokens/token-usage'
import { useMessageDraft } from './use-message-draft'
import { type SubmitPayload, useSendDraft } from './use-send-draft'
import { WebSearchSkippedNotice } from './web-search-skipped-notice'
import { AgentStatusBar } from './work-mode/agent-status-bar'
import { useModelToolCapability } from './work-mode/model-tool-capability'
import { offerFolders } from './work-mode/offer-folders'
import { getWorkModeStatus, lacksAgentTools } from './work-mode/work-mode-status'
import { WorkModeSwitch } from './work-mode/work-mode-switch'

export interface InputBoxProps {
  /** "new" for a chat that does not exist yet. */
  sessionId: string
  /**
   * Taken as 'chat' when left out. A 'picture' session shows a notice in place of the box.
   */
  sessionType?: SessionType
  /** That a chat which does not exist yet will begin with. */
  draftCopilot?: { id: string; name: string }
  model?: ChosenModel
  /**
   * Left out, the controls behave as in an idle chat. For a chat that already exists, useSendDraft
   * is then told isOnItsWay.
   */
  lockState?: SessionLockState
  onSelectModel: (provider: string, modelId: string) => void
  /** A failure is shown, and what was written stays. */
  onSubmit: (payload: SubmitPayload) => Promise<void>
  onStopGenerating?: () => void
  /**
   * Anything but 'idle' refuses sending, and 'failed' also brings up the alert with its Retry
   * button.
   */
  stopGenerationStatus?: ReplyStopStatus
  onViewCompactionSummary?: (messageId: string) => void
}

/** Where messages are written. Mount one for each chat: `key={sessionId}`. */
export const InputBox = memo((props: InputBoxProps) =>
  props.sessionType === 'picture' ? <ReadOnlyNotice /> : <MessageBox {...props} />,
)
// memo gets an arrow function without a name, so React's tools would have none to show.
InputBox.displayName = 'InputBox'

/**
 * A component of its own, because hooks can not be skipped: this way none of them runs for a
 * picture session.
 */
function MessageBox(props: InputBoxProps) {
  const { sessionId, sessionType = 'chat', model, lockState = IDLE_SESSION_LOCK_STATE } = props
  const { onSelectModel, onSubmit, onStopGenerating, stopGenerationStatus = 'idle' } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isWide = useUIStore(ui => ui.widthFull)
  const { draft, hasText, pictures, files, isPreparing, isSubmitting } = useMessageDraft(sessionId)
  useQuotes(draft)
  // SkillSuggestions puts its key handler in here. The field keeps the focus while suggestions are
  // open, so the keys arrive here first and are offered to them.
  const handleSuggestionKey = useRef<SuggestionKeyHandler>(null)

  const thread = useUndoableThreadStart(
    () => startNewThread(sessionId),
    error =>
      toastActions.add(
        t('{{label}}: {{value}}', {
          label: t('Failed'),
          value: error instanceof Error ? t.any(error.message) : String(error),
        }),
      ),
  )

  const { control, blockReason } = getSubmitAvailability(lockState)
  const generating = control === 'stop'
  // A running reply shows that the message has arrived, so its submission ends now and not when
  // the promise of onSubmit settles. Without this, whoever stops the reply could not send again
  // until then: as soon as generating is false, isSubmitting disables sending.
  useEffect(() => {
    if (generating) draft.endSubmission()
  }, [generating, draft])
  // Files that are still being prepared count as content, so that a message made of nothing else
  // can be asked for already.
  const isEmpty = !hasText && pictures.length === 0 && files.length === 0 && !isPreparing
  // One failed file is enough to refuse. A submission under way does not count while a reply is
  // generating, since a message may then be queued. isPreparing is missing here on purpose of the
  // flow: such a message is held by useSendDraft, not refused.
  const sendDisabled =
    isEmpty ||
    files.some(({ status }) => status === 'error') ||
    (isSubmitting && !generating) ||
    blockReason !== undefined ||
    stopGenerationStatus !== 'idle'
  // Only the number is selected, so a change inside a queued message does not render the whole box
  // again.
  const queueLength = useStore(messageQueueStore, state => getQueue(sessionId, state).length)
  const agentMode = useSessionAgentMode(sessionId)
  const sessionMode = resolveSessionMode(agentMode.value)
  const { modelSupportsAgentMode, modelSupportToolUseForFile } = useModelToolCapability(model)
  const workMode = getWorkModeStatus(agentMode, modelSupportsAgentMode)
  const queueEnabled = isActionAvailableInMode('queue-message', sessionMode)
  // Shared by resolveSubmitAction and resolveSendButtonMode, so that the keys and the button judge
  // by the same facts.
  const situation = { queueLength, queueEnabled, generating, sessionType, hasModel: model !== undefined }

  // A running reply is an obstacle only where messages can not be queued. Also chooses the
  // placeholder.
  const busyWith = blockReason ?? (generating && !queueEnabled ? 'generating' : undefined)
  const { isHeld, sendDraft } = useSendDraft({
    sessionId,
    draft,
    isOnItsWay: sessionId !== NEW_SESSION && props.lockState === undefined,
    resolveAction: needGenerating =>
      resolveSubmitAction({ ...situation, needGenerating, blockedForOtherReasons: sendDisabled }),
    // A message that asks for no reply does not have to wait for the running one. With a reply
    // generating, no queue and no blockReason, the send key meets 'generating', while the key for
    // sending without a response meets nothing.
    findObstacle: needGenerating => (needGenerating ? busyWith : blockReason),
    onSubmit,
    onStored: thread.dismissUndo,
  })

  // What a model asks for stands in place of the card. Whoever was writing writes on, out of sight: no letter is lost,
  // and none of the keys that people are pressing just then decides anything.
  const isDeciding = sessionId !== NEW_SESSION && lockState.awaitingPauseDecision
  // The work is done in the cleanup, which React runs when isDeciding ends, and also when isSmall
  // changes or the box goes away. Nothing happens when a decision begins. Small screens are left
  // out, as the focus would open their keyboard.
  useEffect(() => {
    if (!isDeciding || isSmall) return undefined
    return focusMessageInputIfLost // The card is back.
  }, [isDeciding, isSmall])

  // The order matters. An open list of suggestions may use up Enter or the arrows before they send
  // or walk through the history. During a decision the card is out of sight, so suggestions and
  // history are left out, while sending and Escape still work.
  const handleInputKeyDown = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.nativeEvent.isComposing) return // The Enter that confirms a word would send half a sentence.
    if (!isDeciding && handleSuggestionKey.current?.(event)) return
    const { shortcuts } = rendererApplication.settings.getSettings()
    // Checked first, so sending with a response wins if both shortcuts should match the same keys.
    const isSend = isSendShortcutPressed(event, shortcuts.inputBoxSendMessage)
    if (isSend || isSendShortcutPressed(event, shortcuts.inputBoxSendMessageWithoutResponse)) {
      event.preventDefault()
      // A key held down sends once. Its repeats are still cancelled above, or they would put line
      // breaks into the field.
      if (!event.repeat) void sendDraft(isSend)
    } else if (event.key === 'Escape') {
      event.currentTarget.blur()
    } else if (!isDeciding) {
      walkThroughHistory(event, draft)
    } else if (event.key === 'Tab' && !event.shiftKey) {
      focusPendingActionBar() // From where Tab goes on to its first button.
    }
  }

  // Given to pasting, dropping and the attach menu alike, so that the three accept the same files.
  const intake = { agentMode: workMode.isActive }
  // The focus goes to the field even when the list is empty, and without waiting for the files to
  // be prepared.
  const takeFiles = (files: File[]) => {
    if (files.length > 0) void addDraftFiles(draft, files, intake)
    focusMessageInput()
  }
  const pasteFiles = (event: ClipboardEvent) => {
    const text = event.clipboardData.getData('text/plain')
    const longText = isPastedAsFile(text) ? [createTextFile(text)] : []
    const files = [...getCopiedFiles(event.clipboardData), ...longText]
    // Nothing is cancelled here, so the browser pastes short text by itself.
    if (files.length === 0) return
    // Cancelled when there is no text, or when the text has become a file and would otherwise
    // arrive twice. Short text next to a file is still pasted by the browser, while the file is
    // attached.
    if (!text || longText.length > 0) event.preventDefault()
    takeFiles(files)
  }
  const chooseModel = async (provider: string, modelId: string) => {
    // Picking the current model again changes nothing, and so asks nothing.
    if (provider === model?.provider && modelId === model.modelId) return
    // Whoever declines keeps the model: onSelectModel is not called.
    if (await confirmModelSwitchIfNeeded(sessionId)) onSelectModel(provider, modelId)
  }
  const insertSkill = (name: string) => {
    // Goes through changeText, so that it works on the text as it is at that moment and not as it
    // was at the last render.
    draft.changeText(text => insertSlashSkill(text, name))
    focusMessageInput()
    setMessageInputCursorToEnd()
  }
  const drop = useAttachmentDrop({
    ...intake,
    onFiles: takeFiles,
    // Folders are not attached to the draft like files but offered to the chat itself.
    onFolders: folders => void offerFolders(sessionId, folders, workMode.isActive),
  })

  const mode = resolveSendButtonMode({ ...situation, isEmpty, sendDisabled })
  const invitation =
    generating && queueEnabled ? t('Type a message, press Enter to queue it') : t('Type your question here...')
  return (
    <div id={InputBoxID} className="input-box conversation-width pb-2" data-full-width={isWide || undefined}>
      <CompactionStatusNotice sessionId={sessionId} onViewSummary={props.onViewCompactionSummary} />
      {sessionId !== NEW_SESSION && <WebSearchSkippedNotice sessionId={sessionId} />}
      {sessionId !== NEW_SESSION && <QueuedMessagePanel sessionId={sessionId} />}
      <p role="status" className="sr-only">
        {isDeciding && getSessionLockNotice('awaiting-pause-decision', t)}
      </p>
      {isDeciding && (
        <ErrorBoundary name="pending-action-bar">
          {stopGenerationStatus === 'failed' && <StopFailed onRetry={onStopGenerating} />}
          <PendingActionBar
            sessionId={sessionId}
            stopControl={
              lockState.generatingReplyCount > 0 && (
                <SendButton
                  mode="stop"
                  disabled={false}
                  isHeld={false}
                  stopStatus={stopGenerationStatus}
                  replyCount={lockState.generatingReplyCount}
                  onClick={() => onStopGenerating?.()}
                />
              )
            }
          />
        </ErrorBoundary>
      )}
      <div
        className="input-card"
        data-away={isDeciding || undefined}
        data-drop={drop.isOver || undefined}
        {...drop.handlers}
      >
        <SkillSuggestions draft={draft} onChoose={insertSkill} onKeyDown={handleSuggestionKey} />
        {workMode.isActive && <AgentStatusBar sessionId={sessionId} model={model} />}
        {stopGenerationStatus === 'failed' && <StopFailed onRetry={onStopGenerating} />}
        <div className="flex items-end gap-2 px-3 pt-3">
          <MessageInputEditor
            draft={draft}
            placeholder={busyWith ? getSessionLockNotice(busyWith, t) : invitation}
            ariaLabel={t('Type your question here...')}
            isReadOnly={blockReason === 'compaction'}
            autoFocus={!isSmall}
            onKeyDown={handleInputKeyDown}
            onPaste={pasteFiles}
          />
          {!isDeciding && (
            <SendButton
              mode={mode}
              disabled={sendDisabled}
              isHeld={isHeld}
              stopStatus={stopGenerationStatus}
              replyCount={lockState.generatingReplyCount}
              onClick={() => {
                // The mode of the last render decides, so a click does what the button shows: it
                // stops or it sends, not both.
                if (mode === 'stop') onStopGenerating?.()
                else void sendDraft()
                if (!isSmall) focusMessageInput() // There it would open a keyboard over the chat.
              }}
            />
          )}
        </div>
        <DraftAttachments draft={draft} canSearch={modelSupportToolUseForFile} />
        <div className="@container flex items-center justify-between gap-2 p-2">
          <div className="flex items-center gap-1">
            <AttachMenu {...intake} onFiles={takeFiles} />
            {model && <ThinkingEffortControl sessionId={sessionId} provider={model.provider} modelId={model.modelId} />}
            <WorkModeSwitch
              sessionId={sessionId}
              model={model}
              status={workMode}
              draftCopilot={props.draftCopilot}
              onSkillSelect={insertSkill}
            />
            <ConversationControls sessionId={sessionId} sessionMode={sessionMode} thread={thread} />
          </div>
          <div className="flex min-w-0 items-center gap-1">
            <TokenUsage sessionId={sessionId} draft={draft} model={model} />
            <ModelPicker
              position="top-end"
              transitionProps={{ transition: 'fade-up', duration: 200 }}
              selectedProviderId={model?.provider}
              selectedModelId={model?.modelId}
              onSelect={chooseModel}
              isCounted
              modelDisabledCheck={sessionMode === 'work' ? refuseWithoutTools : undefined}
              focusAfterChoice={focusMessageInput}
            >
              <ModelPickerTrigger model={model} />
            </ModelPicker>
          </div>
        </div>
      </div>
      <p className="pt-1.5 text-center text-xs text-tint-tertiary">{t('AI can be wrong. Verify key facts.')}</p>
    </div>
  )
}

/** Old chats about pictures can be read, and are not written on. */
function ReadOnlyNotice() {
  const t = useTranslate()
  return (
    <div id={InputBoxID} className="flex flex-col items-center gap-3 px-4 py-6 text-center text-tint-secondary">
      {t('This image session is read-only. Please use the new Image Creator for image generation.')}
      <Button onClick={() => navigate('/image-creator')}>{t('Go to Image Creator')}</Button>
    </div>
  )
}

/**
 * Shown in the card and also above the pending action, because the card is out of sight during a
 * decision. Retry asks for the stop once more. Sending stays disabled while the status is
 * 'failed'.
 */
function StopFailed({ onRetry }: { onRetry: (() => void) | undefined }) {
  const t = useTranslate()
  return (
    <div role="alert" className="flex items-center gap-2 px-3 pt-2 text-tint-error">
      <span className="flex-1">{t('The response could not be stopped safely. Retry to finish saving it.')}</span>
      <Button size="compact-sm" variant="light" color="parlane-error" onClick={onRetry}>
        {t('Retry')}
      </Button>
    </div>
  )
}

/**
 * Handed to the picker in work mode only. The text that comes back is the reason why a model can
 * not be chosen; undefined leaves it open to choice. It runs outside a component, hence translate
 * and not the hook.
 */
const refuseWithoutTools: ModelDisabledCheck = model =>
  lacksAgentTools(model) ? translate('This model does not support Agent Mode') : undefined

/** In characters. */
const LONGEST_PASTED_TEXT = 3000

/**
 * Spaces and line breaks at the ends do not count: 3000 characters between them stay text, 3001
 * become a file.
 */
const isPastedAsFile = (text: string) =>
  rendererApplication.settings.getSettings().pasteLongTextAsAFile && text.trim().length > LONGEST_PASTED_TEXT

/** Of spreadsheet cells and the like there is also a picture: people want what they read in them. */
function getCopiedFiles(copied: DataTransfer): File[] {
  // Empty when the plain text is blank or there is no HTML. Then nothing speaks for text, and a
  // picture that is copied alone is kept.
  const page = copied.getData('text/plain').trim() && copied.getData('text/html')
  // HTML with an <img> was copied from a page for its picture. With the text 'a', a '<table>'
  // drops the picture that comes along, and '<img src="a">' keeps it.
  const isText = page !== '' && !/<img\b/i.test(page)
  // Pictures alone are left out. Other files stay even when the text counts.
  return [...copied.files].filter(({ type }) => !(isText && type.startsWith('image/')))
}

/**
 * Takes the text as it was copied, untrimmed. The time in the name tells several pastes apart.
 */
const createTextFile = (text: string) => new File([text], `pasted_text_${Date.now()}.txt`, { type: 'text/plain' })

/** Takes over what somebody quotes from a message. */
function useQuotes(draft: Draft): void {
  const quote = useUIStore(ui => ui.quote)
  const setQuote = useUIStore(ui => ui.setQuote)
  useEffect(() => {
    if (!quote) return
    // Cleared before it is used, so that a quote is taken over once. The effect then runs again
    // with the empty quote and returns at once.
    setQuote('')
    draft.changeText(text => appendQuote(text, quote))
    focusMessageInput()
    // After the focus, so that people write on behind the quote.
    setMessageInputCursorToEnd()
  }, [quote, setQuote, draft])
}
