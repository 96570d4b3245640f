/*
 * Draws the divider that marks a chat as forked. With a source id the pill is a button that
 * navigates to that chat, and without one, or with an empty one, it is plain text.
 */
import { IconGitFork } from '@tabler/icons-react'
import { memo } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { navigate } from '../../../../platform/ui-state/navigation'
import { PillDivider, pillClass } from './pill-divider'

interface ForkMarkerMessageProps {
  /** The chat from which the messages above were copied; it may be gone. */
  sourceSessionId?: string
}

export const ForkMarkerMessage = memo(({ sourceSessionId }: ForkMarkerMessageProps) => {
  const t = useTranslate()
  const content = (
    <>
      <IconGitFork size={14} className="shrink-0" />
      <span className="truncate">{t('Forked from conversation')}</span>
    </>
  )
  // The id is encoded so that one with a slash, such as "a/b", stays a single part of the path.
  return (
    <PillDivider>
      {sourceSessionId ? (
        <button
          type="button"
          className={`${pillClass} hover:bg-background-hover`}
          onClick={() => navigate(`/session/${encodeURIComponent(sourceSessionId)}`)}
        >
          {content}
        </button>
      ) : (
        <p className={pillClass}>{content}</p>
      )}
    </PillDivider>
  )
})
ForkMarkerMessage.displayName = 'ForkMarkerMessage'
