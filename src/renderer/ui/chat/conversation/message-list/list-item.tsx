import { memo, useCallback } from 'react'
import type { Message as MessageRecord } from '../../../../../shared/session/message'
import type { MessageFork, SessionType, ThreadHistoryItem } from '../../../../../shared/session/session'
import type { CurrentThreadTarget } from '../../../../core/session/current-thread'
import type { SessionLockState } from '../../../../core/session/lock-state'
import type { SessionMode } from '../../../../engine/actions/session-mode'
import { removeMessage } from '../../../../engine/conversation/remove-message'
import { FoundWordsContext } from '../../../render/components/found-words'
import { ErrorBoundary, type ErrorFallbackProps } from '../../../render/frame/error-boundary'
import { Message } from '../../message/message'
import { ForkGroup } from '../forks/fork-group'
import { ForkMarkerMessage } from '../forks/fork-marker-message'
import { SummaryMessage } from '../forks/summary-message'
import { ThreadLabel } from '../threads/thread-label'
import { FailedMessage } from './failed-message'

/** Where people would have to unfold it, a system prompt is hardly worth reading. */
const SYSTEM_PROMPT_THRESHOLD = 150

interface ListMessageProps {
  msg: MessageRecord
  /** The thread that begins with it, where the chat has several. */
  thread?: ThreadHistoryItem
  currentThreadTarget: CurrentThreadTarget
  /** The branches that follow it, where there is more than one. */
  fork?: MessageFork
  sessionId: string
  sessionType: SessionType
  sessionLocks: SessionLockState
  sessionMode: SessionMode
  isHidden: boolean
  /** The last reply of the chat shows at once what can be done with it. */
  isLastReply: boolean
  isLatestSummary: boolean
  isHighlighted: boolean
  /** A search has led to the message by them. */
  foundWords?: string
}

/** A message in the form that suits it, and below it the branches that start there. */
export const ListMessage = memo((props: ListMessageProps) => {
  const { msg, thread, currentThreadTarget, fork, sessionId, sessionType, sessionLocks, sessionMode, isHidden } = props
  const Failure = useCallback((failure: ErrorFallbackProps) => <FailedMessage msg={msg} {...failure} />, [msg])
  return (
    <>
      {thread && <ThreadLabel thread={thread} currentThreadTarget={currentThreadTarget} sessionMode={sessionMode} />}
      {/* The list counts on every row having a height. */}
      {isHidden ? (
        <div className="h-px" />
      ) : (
        <ErrorBoundary name="message-item" fallback={Failure}>
          <FoundWordsContext value={props.foundWords}>
            <ShownMessage {...props} />
          </FoundWordsContext>
        </ErrorBoundary>
      )}
      {fork && (
        <ForkGroup
          sessionId={sessionId}
          sessionType={sessionType}
          msgId={msg.id}
          forks={fork}
          sessionLocks={sessionLocks}
          sessionMode={sessionMode}
        />
      )}
    </>
  )
})
ListMessage.displayName = 'ListMessage'

function ShownMessage(props: ListMessageProps) {
  const { msg, sessionId, sessionType, sessionLocks, sessionMode } = props
  const isPictureChat = sessionType === 'picture'
  if (msg.isForkMarker) return <ForkMarkerMessage sourceSessionId={msg.forkedFromSessionId} />
  if (msg.isSummary) {
    return (
      <SummaryMessage
        msg={msg}
        sessionId={sessionId}
        sessionMode={sessionMode}
        isLatestSummary={props.isLatestSummary && !isPictureChat}
        highlighted={props.isHighlighted}
        onDelete={isPictureChat ? undefined : () => removeMessage(sessionId, msg.id)}
      />
    )
  }
  return (
    <Message
      id={msg.id}
      msg={msg}
      sessionId={sessionId}
      sessionType={sessionType}
      sessionLocks={sessionLocks}
      sessionMode={sessionMode}
      collapseThreshold={msg.role === 'system' ? SYSTEM_PROMPT_THRESHOLD : undefined}
      buttonGroup={props.isLastReply ? 'always' : 'auto'}
      readOnly={isPictureChat}
      allowGeneratingStop
    />
  )
}
