/*
 * Two screens in place of a chat that doesn't open. FailedConversation leaves the decision to
 * people: go back, archive, or retry through the startup record, which lets the chat load again.
 * UnreadableStorage asks for nothing, because it repeats the read by itself until it is unmounted.
 * Archiving works by id alone, so the chat that caused the failure is not loaded on the way.
 */
import { Button } from '@mantine/core'
import { useEffect } from 'react'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { translate, useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import type { StorageFailure } from '../../../platform/databases/storage-errors'
import { getLogger } from '../../../platform/logging/logger'
import { navigate } from '../../../platform/ui-state/navigation'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { toastActions } from '../../../platform/ui-state/toasts'
import { showSessionArchiveUndo } from '../../render/components/archive-undo'
import { EmptyPage } from './empty-page'

const log = getLogger('session-page')

/** A chat that is there but can't be read, or has stopped the page. It can be put away without being read. */
export function FailedConversation({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  return (
    <EmptyPage title={t('This chat failed to open')}>
      <p className="max-w-md text-tint-secondary">
        {t(
          'The last time this chat opened, the app had to stop loading it. You can go back to the chat list, archive it, or try again.',
        )}
      </p>
      <div className="flex flex-wrap justify-center gap-2">
        <Button variant="default" onClick={() => navigate('/', { replace: true })}>
          {t('Back to HomePage')}
        </Button>
        <Button variant="default" onClick={() => archive(sessionId)}>
          {t('Archive')}
        </Button>
        <Button onClick={() => sessionStartupRecovery.retry(sessionId)}>{t('Try Again')}</Button>
      </div>
    </EmptyPage>
  )
}

const RETRY_INTERVAL_MILLISECONDS = 5000

/** Nothing is wrong with the chat. It comes by itself once the disk lets it be read. */
export function UnreadableStorage({ failure, retry }: { failure: StorageFailure; retry(): unknown }) {
  const t = useTranslate()
  // The interval starts anew whenever retry is another function. A caller that passes a new one on
  // each render, more often than every five seconds, would keep it from ever firing; the refetch
  // of a query stays the same.
  useEffect(() => {
    const timer = setInterval(retry, RETRY_INTERVAL_MILLISECONDS)
    return () => clearInterval(timer)
  }, [retry])
  return (
    <EmptyPage title={t('This chat cannot be read right now')}>
      <p className="max-w-md text-tint-secondary">{t.any(failure.message)}</p>
      <Button onClick={retry}>{t('Try Again')}</Button>
    </EmptyPage>
  )
}

/**
 * The order matters. Only once the chat is archived is its startup record completed, the undo
 * offered and the page left. If archiving fails, the early return keeps the record and this
 * screen, so that people can choose again.
 */
async function archive(sessionId: string): Promise<void> {
  const { sessions } = rendererApplication
  try {
    await sessions.archiveSessionWithoutLoading(sessionId)
  } catch (error) {
    log.error('Failed to archive a chat that can not be opened:', error)
    toastActions.add(translate('Failed to archive this chat. Try again or return to the chat list.'))
    return
  }
  sessionStartupRecovery.completeArchive(sessionId)
  showSessionArchiveUndo({
    t: translate,
    // Undo avoids loading as well, since the chat may still be one that can't be read.
    restore: () => sessions.restoreSessionWithoutLoading(sessionId),
    openSession: () => switchCurrentSession(sessionId),
  })
  navigate('/', { replace: true })
}
