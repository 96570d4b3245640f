/*
 * Fetches the program's logs as one text and hands it to the platform's exporter under a name made
 * from the present time. The button and the error notice follow a single state value. Success has
 * no notice of its own: the section just becomes idle again.
 */
import { useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { ResultNotice } from './result-notice'
import { RunButton } from './run-button'

const log = getLogger('export-logs')

/**
 * There is no `done` here, unlike in the recovery of conversations, as a finished export goes back
 * to `idle`.
 */
type LogExport = { state: 'idle' | 'running' } | { state: 'failed'; error?: string }

/** Saves what the program has noted, for whoever looks for a fault. */
export function ExportLogsSection() {
  const t = useTranslate()
  const [logExport, setLogExport] = useState<LogExport>({ state: 'idle' })
  const isRunning = logExport.state === 'running'
  const exportLogs = async () => {
    // Also clears the error of an earlier try before the new one starts.
    setLogExport({ state: 'running' })
    try {
      const text = await platform.exportLogs()
      // Logs that are empty or only white space give no file, and the section returns to idle
      // without a word.
      if (text.trim()) platform.exporter.exportTextFile(getLogFileName(new Date()), text)
      setLogExport({ state: 'idle' })
    } catch (error) {
      log.error('Failed to export logs:', error)
      // Keeps a message only from a real `Error`; otherwise the notice falls back to "Unknown
      // error".
      setLogExport({ state: 'failed', error: error instanceof Error ? error.message : undefined })
    }
  }
  return (
    <section className="flex flex-col items-start gap-3">
      <h3 className="font-semibold">{t('Diagnostic Logs')}</h3>
      <p className="text-tint-secondary">
        {t(
          'Export application logs for troubleshooting. These logs may be requested by support to help diagnose issues.',
        )}
      </p>
      <RunButton isRunning={isRunning} onClick={() => void exportLogs()}>
        {isRunning ? t('Exporting...') : t('Export Logs')}
      </RunButton>
      <div role="status" className="self-stretch empty:-mt-3">
        {logExport.state === 'failed' && (
          <ResultNotice kind="error" title={t('Export failed')}>
            {logExport.error || t('Unknown error')}
          </ResultNotice>
        )}
      </div>
    </section>
  )
}

/** "parlane-logs-2026-3-1_8-5.txt" */
function getLogFileName(date: Date): string {
  // `getMonth` counts from 0, so March is 2 and needs the 1 added.
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')
  // In local time, with hyphens because Windows allows no colon in file names. Numbers are not
  // padded, so names don't sort by time, and two exports within a minute ask for the same name.
  return `parlane-logs-${day}_${date.getHours()}-${date.getMinutes()}.txt`
}
