/*
 * Shows the state of a session's compaction: progress while it runs, a short-lived success notice,
 * or an error with a retry. The state is kept per session in a shared store, and the component
 * just picks the view for its status. Dismissing, viewing the summary and the timeout all end by
 * dropping that state, whereupon the notice disappears.
 */
import { Button, Loader } from '@mantine/core'
import { IconAlertCircle, IconCheck } from '@tabler/icons-react'
import { useEffect } from 'react'
import { runCompactionWithUIState } from '../../../../engine/compaction/compaction'
import { useTranslate } from '../../../../locales/translate'
import { dropCompactionUIState, useCompactionUIState } from '../../../../platform/ui-state/compaction-state'
import { ReportedText } from '../../message/message-error/message-error'
import { InputNotice } from '../../message/notices/input-notice'

/** A good end is worth a look, but no click. */
const SHOWN_MILLISECONDS = 15_000

interface CompactionStatusNoticeProps {
  sessionId: string
  onViewSummary?: (messageId: string) => void
}

/** How the summary of a chat's older messages gets on, above the box to write in. */
export function CompactionStatusNotice({ sessionId, onViewSummary }: CompactionStatusNoticeProps) {
  const { status, error, streamingText, summaryMessageId, prompt } = useCompactionUIState(sessionId)
  const dismiss = () => dropCompactionUIState(sessionId)
  switch (status) {
    case 'idle':
      return null
    case 'running':
      return <Running streamingText={streamingText} />
    case 'completed':
      // The View button needs both a summary message and someone to show it. If either is missing,
      // onView is undefined and the notice comes without the button.
      return (
        <Completed
          sessionId={sessionId}
          onView={summaryMessageId && onViewSummary ? () => onViewSummary(summaryMessageId) : undefined}
          onDismiss={dismiss}
        />
      )
    // Stays until people retry or dismiss it; unlike success, it has no timer. The retry passes on
    // the prompt kept in the state, so wording entered for this one run is not lost.
    case 'failed':
      return (
        <Failed
          error={error}
          // A chat that is not too long can be summarised, too.
          onRetry={() => runCompactionWithUIState(sessionId, { force: true, prompt })}
          onDismiss={dismiss}
        />
      )
  }
}

function Running({ streamingText }: { streamingText: string }) {
  const t = useTranslate()
  return (
    <div className="mb-2 flex flex-col items-center gap-1 px-3 py-1 text-sm text-tint-secondary">
      <div role="status" className="flex items-center gap-2">
        <Loader size={14} />
        {t('Compacting conversation...')}
      </div>
      {/* Always there, so that the messages above don't move when the text begins. */}
      <div aria-hidden dir="auto" className="h-4 max-w-full truncate text-xs text-tint-tertiary">
        {findLastWrittenLine(streamingText)}
      </div>
    </div>
  )
}

/**
 * While text streams in, it often ends in a line break, and the plain last line would flicker to
 * empty. "One\nTwo\n \n" gives "Two"; text without any written line gives undefined and leaves the
 * row blank.
 */
function findLastWrittenLine(text: string): string | undefined {
  return text.split('\n').findLast(line => line.trim() !== '')
}

function Completed(props: { sessionId: string; onView: (() => void) | undefined; onDismiss: () => void }) {
  const { sessionId, onView, onDismiss } = props
  const t = useTranslate()
  // The clean-up matters when the notice goes before its time is up: an old timer would otherwise
  // drop the state of a run started since. Another session starts the 15 seconds again.
  useEffect(() => {
    const timer = setTimeout(() => dropCompactionUIState(sessionId), SHOWN_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [sessionId])
  return (
    <InputNotice
      tone="neutral"
      icon={<IconCheck size={16} className="text-tint-success" />}
      actions={
        onView && (
          <Button
            size="compact-sm"
            variant="light"
            onClick={() => {
              // The summary is opened first, then the notice is dropped, without waiting for the
              // timer.
              onView()
              onDismiss()
            }}
          >
            {t('View')}
          </Button>
        )
      }
      dismissLabel={t('Dismiss')}
      onDismiss={onDismiss}
    >
      <span role="status">{t('Earlier messages summarized')}</span>
    </InputNotice>
  )
}

/**
 * The error may be null; then the notice has no details and shows its heading alone.
 */
function Failed({ error, onRetry, onDismiss }: { error: string | null; onRetry: () => void; onDismiss: () => void }) {
  const t = useTranslate()
  return (
    <InputNotice
      tone="error"
      icon={<IconAlertCircle size={16} className="text-tint-error" />}
      actions={
        <Button size="compact-sm" variant="default" onClick={onRetry}>
          {t('Retry')}
        </Button>
      }
      details={error && <ReportedText text={error} />}
      dismissLabel={t('Dismiss')}
      onDismiss={onDismiss}
    >
      <div role="alert" className="font-semibold text-tint-error">
        {t('Compaction failed')}
      </div>
    </InputNotice>
  )
}
