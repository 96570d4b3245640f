/*
 * Offers a button that has the session service rebuild the list of conversations, and tells how it
 * went. One state value takes the section from idle to running and on to done or failed, and both
 * the button and the notice are drawn from it. The section does none of the scanning itself.
 */
import { useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { ResultNotice } from './result-notice'
import { RunButton } from './run-button'

const log = getLogger('data-recovery')

/**
 * The counts exist only once a run is done, and the error only after a failure, so a notice can't
 * show figures left over from an earlier run.
 */
type Recovery =
  | { state: 'idle' | 'running' }
  | { state: 'done'; recovered: number; failed: number }
  | { state: 'failed'; error?: string }

/** Makes the list of chats anew from those that are stored. */
export function DataRecoverySection() {
  const t = useTranslate()
  // Held in the component, so the result is forgotten when people leave the page. Nothing here
  // stops a recovery that is already running.
  const [recovery, setRecovery] = useState<Recovery>({ state: 'idle' })
  const isRunning = recovery.state === 'running'
  const recover = async () => {
    // Set before the wait, which also takes away the notice of the last run.
    setRecovery({ state: 'running' })
    try {
      // The result's own fields fill the rest of the state. With `recovered: 12` and `failed: 1`,
      // the notice names 12 conversations as recovered and becomes a warning with a line for the
      // one that failed.
      setRecovery({ state: 'done', ...(await rendererApplication.sessions.recoverSessionList()) })
    } catch (error) {
      log.error('Failed to recover session list:', error)
      // Something thrown that is no `Error` has no message to rely on. It leaves `error`
      // undefined, and the notice says "Unknown error", as it does for an empty message.
      setRecovery({ state: 'failed', error: error instanceof Error ? error.message : undefined })
    }
  }
  return (
    <section className="flex flex-col items-start gap-3">
      <h3 className="font-semibold">{t('Data Recovery')}</h3>
      <p className="text-tint-secondary">
        {t('If conversations are missing from the list, use this feature to scan and recover them from storage')}
      </p>
      <RunButton isRunning={isRunning} onClick={() => void recover()}>
        {isRunning ? t('Recovering...') : t('Recover Conversation List')}
      </RunButton>
      <div role="status" className="self-stretch empty:-mt-3">
        {recovery.state === 'done' && (
          <ResultNotice
            kind={recovery.failed > 0 ? 'warning' : 'success'}
            title={t('Recovered {{count}} conversations', { count: recovery.recovered })}
          >
            <p>{t('The conversation list has been successfully recovered')}</p>
            {recovery.failed > 0 && (
              <p>
                {t('{{count}} conversations could not be recovered due to data read errors', {
                  count: recovery.failed,
                })}
              </p>
            )}
          </ResultNotice>
        )}
        {recovery.state === 'failed' && (
          <ResultNotice kind="error" title={t('Recovery failed')}>
            {recovery.error || t('Unknown error')}
          </ResultNotice>
        )}
      </div>
    </section>
  )
}
