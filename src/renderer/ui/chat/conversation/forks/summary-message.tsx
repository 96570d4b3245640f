/*
 * Draws a summary as a divider pill that unfolds to its text. Whether it is open is local state,
 * set by clicks and by a highlight that arrives from outside. Only the latest summary offers
 * editing, and deleting as well where a handler is given; both stand inside the unfolded part, so
 * a folded summary has no actions.
 */
import { IconPencil, IconTrash } from '@tabler/icons-react'
import { memo, useRef, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { getMessageText } from '../../../../core/session/message-text'
import type { SessionMode } from '../../../../engine/actions/session-mode'
import { useTranslate } from '../../../../locales/translate'
import { FoldMark } from '../../../render/components/fold-mark'
import { useFoundWords } from '../../../render/components/found-words'
import { editMessage } from '../../message/message-actions/edit-message'
import { MessageActionIcon } from '../../message/message-actions/message-action-icon'
import { runAction } from '../../message/message-actions/run-action'
import { confirmPromptCacheBreakingAction } from '../../message/prompt-cache/confirm-cache-break'
import { MessageText } from '../../message/timeline/message-text'
import { PillDivider, pillClass } from './pill-divider'

interface SummaryMessageProps {
  msg: Message
  sessionId: string
  sessionMode?: SessionMode
  /** Earlier ones can only be read. */
  isLatestSummary: boolean
  /** Somebody was led here: it opens and lights up. */
  highlighted?: boolean
  /**
   * Without it there is no delete button, though the latest summary can still be edited.
   */
  onDelete?(messageId: string): Promise<void>
}

/** Stands for the messages above it when the model is asked. Folded to one line. */
export const SummaryMessage = memo((props: SummaryMessageProps) => {
  const t = useTranslate()
  const { msg, sessionId, sessionMode = 'chat', isLatestSummary, highlighted = false, onDelete } = props
  const element = useRef<HTMLElement>(null)
  useFoundWords(element)
  // A summary that is already highlighted when it is first drawn starts open, as the comparison
  // below sees no change then.
  const [isOpen, setOpen] = useState(highlighted)
  const [wasHighlighted, setWasHighlighted] = useState(highlighted)
  // The state is set while drawing, so React draws again before anything folded reaches the
  // screen. Remembering the last value makes this run once for each change: otherwise it would
  // repeat without end, and nobody could fold a summary that is still lit. When the light goes
  // out, the text stays open.
  if (highlighted !== wasHighlighted) {
    setWasHighlighted(highlighted)
    if (highlighted) setOpen(true)
  }
  // Nothing is deleted unless the question is answered with yes. The handler is awaited, so that
  // its failure reaches whoever runs this action.
  const remove = async () => {
    if (onDelete && (await confirmPromptCacheBreakingAction('delete-summary'))) await onDelete(msg.id)
  }
  return (
    <section
      ref={element}
      className={`group rounded-md transition-colors duration-500 ${highlighted ? 'bg-wash-brand' : ''}`.trim()}
    >
      <PillDivider>
        <button
          type="button"
          aria-expanded={isOpen}
          className={`${pillClass} hover:bg-background-hover`}
          onClick={() => setOpen(!isOpen)}
        >
          <FoldMark isOpen={isOpen} />
          <span className="truncate">{t('Earlier messages summarized')}</span>
        </button>
      </PillDivider>
      {isOpen && (
        <div className="px-3 pb-2 text-tint-secondary">
          <MessageText text={getMessageText(msg)} uniqueId={`summary-${msg.id}`} sessionId={sessionId} />
          {isLatestSummary && (
            <div className="flex justify-end opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
              <MessageActionIcon
                icon={IconPencil}
                tooltip={t('Edit')}
                onClick={runAction(() => editMessage(sessionId, msg, sessionMode))}
              />
              {onDelete && (
                <MessageActionIcon
                  icon={IconTrash}
                  iconClassName="text-tint-error"
                  tooltip={t('Delete')}
                  onClick={runAction(remove)}
                />
              )}
            </div>
          )}
        </div>
      )}
    </section>
  )
})
SummaryMessage.displayName = 'SummaryMessage'
