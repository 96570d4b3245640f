/*
 * Draws one message of a conversation, from avatar to action buttons. A record with a
 * backgroundTask goes to a separate notification; any other passes to SpokenMessage, which reads
 * the display settings, asks useLongMessageCollapse whether to fold the text, and lays out body,
 * attachments, footer and actions in one column. The folded state decides between a one-line
 * preview and the full MessageContent, while errors, finish tips and statuses are drawn in both
 * cases. The read-only flag travels down to the content and withholds retry, the settings link and
 * the action buttons.
 */
import { Anchor } from '@mantine/core'
import { IconInfoCircle } from '@tabler/icons-react'
import { memo, useRef } from 'react'
import { useShallow } from 'zustand/shallow'
import type { Message as MessageRecord, MessageRole } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import type { Settings } from '../../../../shared/settings/settings'
import { IDLE_SESSION_LOCK_STATE, type SessionLockState } from '../../../core/session/lock-state'
import { getMessageText } from '../../../core/session/message-text'
import type { SessionMode } from '../../../engine/actions/session-mode'
import { RichText } from '../../../locales/rich-text'
import { useTranslate } from '../../../locales/translate'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useFoundWords } from '../../render/components/found-words'
import { TestId } from '../../test-ids'
import { MessageAttachmentGrid } from './attachments/message-attachment-grid'
import { Loading } from './loading-dots'
import { useLongMessageCollapse } from './long-message'
import { MessageActions } from './message-actions/message-actions'
import { retryLastStep } from './message-actions/message-operations'
import { openChatSettings } from './message-actions/open-chat-settings'
import { ReplyStop } from './message-actions/reply-stop'
import { runAction } from './message-actions/run-action'
import { MessageErrTips } from './message-error/message-error'
import { BackgroundTaskNotificationUI } from './timeline-layout/background-task-notification'
import { MessageStatuses } from './timeline-layout/message-status'
import { COLLAPSED_PREVIEW_MAX_LENGTH, getMessagePreviewText } from './timeline-layout/preview-text'
import './message.css'
import { PictureRow } from './attachments/message-picture'
import { MessageAvatar } from './message-avatar'
import { MessageContent } from './message-content'
import { getMessageFinishTip } from './message-finish-tip'
import { MessageFooter } from './message-footer'
import { useAutoPreview } from './use-auto-preview'

export interface MessageProps {
  /** Of the element. */
  id: string
  /**
   * Change it by replacing the object: the memo below compares by identity, so a record altered in
   * place would not by itself cause a redraw.
   */
  msg: MessageRecord
  sessionId: string
  sessionType?: SessionType
  className?: string
  /** A message with more characters starts folded. */
  collapseThreshold?: number
  /** When to show what can be done with the message: under the pointer, always, or never. */
  buttonGroup?: 'auto' | 'always' | 'none'
  sessionLocks?: SessionLockState
  sessionMode?: SessionMode
  readOnly?: boolean
  /** Offers to stop this reply while others are being written as well. */
  allowGeneratingStop?: boolean
}

/** One message with all that belongs to it. Drawn again only when one of its properties is another object. */
export const Message = memo((props: MessageProps) => {
  // This wrapper calls no hooks, so it may return early; they sit in SpokenMessage, where they run
  // in the same order on each drawing. Of the other properties, a background task gets just
  // className.
  const { backgroundTask } = props.msg
  if (backgroundTask) return <BackgroundTaskNotificationUI task={backgroundTask} className={props.className} />
  return <SpokenMessage {...props} />
})
// The arrow function handed to memo has no name of its own, so React's tools would otherwise show
// the component as anonymous.
Message.displayName = 'Message'

/**
 * Translation keys for the aria-label of the article, looked up by the role of the message.
 */
const roleNames = {
  user: 'User',
  assistant: 'Assistant',
  system: 'Instruction (System Prompt)',
  tool: 'Tool use',
} as const

function SpokenMessage({
  id,
  msg,
  sessionId,
  sessionType = 'chat',
  className = '',
  collapseThreshold,
  buttonGroup = 'auto',
  sessionLocks = IDLE_SESSION_LOCK_STATE,
  sessionMode = 'chat',
  readOnly = false,
  allowGeneratingStop = false,
}: MessageProps) {
  const t = useTranslate()
  // One ref serves both hooks below and the article; it is null until the article is mounted, so
  // neither hook can read the element during the first drawing.
  const element = useRef<HTMLElement>(null)
  const foundWords = useFoundWords(element)
  useAutoPreview(element, msg)
  // The selector builds a new array on each call. useShallow compares the two entries instead of
  // the array, without which the store would seem changed at each read and React would draw again
  // without end.
  const [showAvatar, layout] = useSettingsStore(useShallow(state => [state.showAvatar, state.messageLayout]))
  // The two flags are needed apart: a foldable message that is open shows Collapse below its
  // content, a folded one shows Expand beside the preview.
  const { isCollapsible, isCollapsed, setCollapsed } = useLongMessageCollapse(msg, sessionType, collapseThreshold)
  const isReply = msg.role === 'assistant'
  const isBubbleLayout = layout === 'bubble'
  // Retry is handed over for replies outside read-only views; a user message gets the same notice
  // with onRetry undefined.
  const error = (
    <MessageErrTips
      msg={msg}
      isBubbleLayout={isBubbleLayout}
      onRetry={isReply && !readOnly ? runAction(() => retryLastStep(sessionId, msg)) : undefined}
    />
  )
  // Writing "|| undefined" makes React leave the attribute out, where false would appear as the
  // text "false" and still match a selector such as [data-failed]. The loading dots need both
  // generating and an empty contentParts, so they go with the first part. The action buttons wait
  // until generating has ended, while ReplyStop follows allowGeneratingStop.
  return (
    <article
      ref={element}
      id={id}
      aria-label={t(roleNames[msg.role])}
      aria-busy={msg.generating || undefined}
      data-testid={TestId.message.item}
      data-message-role={msg.role}
      data-layout={layout}
      data-side={shouldRightAlignMessage(layout, msg.role) ? 'end' : 'start'}
      data-failed={Boolean(msg.error) || undefined}
      data-found={foundWords !== undefined || undefined}
      className={`message ${className}`.trim()}
    >
      {showAvatar && <MessageAvatar msg={msg} sessionId={sessionId} />}
      <div className="message-column">
        <div className="message-body" hidden={hasOnlyAttachments(msg)}>
          {isCollapsed ? (
            <p className="flex gap-2">
              <span className="truncate">{getMessagePreviewText(msg, COLLAPSED_PREVIEW_MAX_LENGTH)}</span>
              <TextButton onClick={() => setCollapsed(false)}>{t('Expand')}</TextButton>
            </p>
          ) : (
            <MessageContent
              msg={msg}
              sessionId={sessionId}
              sessionType={sessionType}
              sessionMode={sessionMode}
              readOnly={readOnly}
            />
          )}
          {sessionType === 'picture' && (
            <PictureRow parts={msg.contentParts.filter(part => part.type === 'image')} compact={false} />
          )}
          {error}
          {isCollapsible && !isCollapsed && (
            <p className="text-end">
              <TextButton onClick={() => setCollapsed(true)}>{t('Collapse')}</TextButton>
            </p>
          )}
          {msg.generating && msg.contentParts.length === 0 && <Loading />}
          <FinishTip msg={msg} sessionId={readOnly ? undefined : sessionId} />
          <MessageStatuses statuses={msg.status?.filter(({ type }) => type !== 'preparing_tool_call')} />
        </div>
        <MessageAttachmentGrid
          files={msg.files}
          links={msg.links}
          align={shouldRightAlignMessage(layout, msg.role) ? 'end' : 'start'}
        />
        <MessageFooter msg={msg} sessionType={sessionType} />
        {!readOnly && buttonGroup !== 'none' && !msg.generating && (
          <MessageActions
            sessionId={sessionId}
            msg={msg}
            sessionLocks={sessionLocks}
            sessionMode={sessionMode}
            alwaysVisible={buttonGroup === 'always'}
          />
        )}
        {isReply && allowGeneratingStop && (
          <ReplyStop sessionId={sessionId} msg={msg} sessionType={sessionType} sessionLocks={sessionLocks} />
        )}
      </div>
    </article>
  )
}

/**
 * Feeds both data-side and the attachment grid, so the two agree. Layout 'bubble' with role 'user'
 * gives 'end'; 'bubble' with 'assistant' gives 'start', as does any other layout.
 */
function shouldRightAlignMessage(layout: Settings['messageLayout'], role: MessageRole): boolean {
  return layout === 'bubble' && role === 'user'
}

/** An empty bubble above them would say nothing. */
function hasOnlyAttachments(msg: MessageRecord): boolean {
  // A missing list and an empty one both count as no attachments, since undefined and 0 are falsy.
  const hasAttachments = Boolean(msg.files?.length || msg.links?.length)
  // Text made of blanks counts as none: two spaces with a file hide the body, "ok" with a file
  // does not. An error keeps the body visible, because the error notice is drawn inside it.
  return hasAttachments && msg.role === 'user' && !msg.error && !/\S/.test(getMessageText(msg))
}

/** Why a reply ended early, and where people change that. */
function FinishTip({ msg, sessionId }: { msg: MessageRecord; sessionId?: string }) {
  // Without a tip nothing is drawn. The link needs the finish reason 'length' and a sessionId;
  // SpokenMessage passes undefined in read-only views, which leaves the tip without its link.
  const t = useTranslate()
  const tip = getMessageFinishTip(msg, t)
  return (
    tip && (
      <div className="flex items-start gap-1.5 text-xs text-tint-tertiary">
        <IconInfoCircle size={15} className="shrink-0" />
        <p>
          {tip}
          {msg.finishReason === 'length' && sessionId && (
            <>
              {' '}
              <RichText
                text="You can also adjust Max Output Tokens in <settings>Conversation Settings</settings>."
                elements={{
                  settings: (
                    <Anchor
                      inherit
                      component="button"
                      type="button"
                      onClick={runAction(() => openChatSettings(sessionId))}
                    />
                  ),
                }}
              />
            </>
          )}
        </p>
      </div>
    )
  )
}

/**
 * The explicit type keeps a click from submitting a surrounding form, as a bare button would.
 */
function TextButton({ onClick, children }: { onClick(): void; children: string }) {
  return (
    <button type="button" className="shrink-0 text-sm text-tint-brand underline" onClick={onClick}>
      {children}
    </button>
  )
}
