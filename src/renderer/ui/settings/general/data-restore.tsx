/*
 * Takes a file from people and hands it to the restore, whose state is kept in an atom rather than
 * here. The export's atom is read too, so that neither can be started during the other. Only a
 * canceled or failed restore gets a notice in this section.
 */
import { FileButton } from '@mantine/core'
import { useAtomValue } from 'jotai'
import { useRef } from 'react'
import { useTranslate } from '../../../locales/translate'
import { backupExportAtom } from './backup-export'
import { backupRestoreAtom, startBackupRestore } from './backup-restore'
import { ResultNotice } from './result-notice'
import { RunButton } from './run-button'
import './restore-cover'

/**
 * Both file endings and media types, since systems differ in what they know a file by. It only
 * filters the file dialog, so the content still has to be checked by whoever reads it.
 */
const KINDS = '.zip,.json,application/zip,application/json'

/** Puts a backup in the place of what people have. */
export function DataRestore() {
  const t = useTranslate()
  const restore = useAtomValue(backupRestoreAtom)
  const isExporting = useAtomValue(backupExportAtom).state === 'running'
  // `done` keeps the button busy as well, so a second restore can't be started after one that
  // succeeded.
  const isRunning = restore.state === 'running' || restore.state === 'done'
  // Filled by `FileButton` with a function that empties its hidden file input.
  const resetFile = useRef<() => void>(null)
  const start = (file: File | null) => {
    // A browser reports no change when the input already holds the chosen file, which matters for
    // a second try after a failure. The `File` in hand stays usable after the input is emptied.
    resetFile.current?.() // so that the same one can be chosen again
    // There is no file when people close the dialog without a choice, and the last notice then
    // stays.
    if (file) void startBackupRestore(file)
  }
  return (
    <section className="flex flex-col items-start gap-3">
      <h3 className="font-semibold">{t('Data Restore')}</h3>
      <p className="text-tint-secondary">
        {t('Upon import, changes will take effect immediately and existing data will be overwritten')}
      </p>
      <FileButton accept={KINDS} resetRef={resetFile} disabled={isExporting || isRunning} onChange={start}>
        {props => (
          <RunButton {...props} isRunning={isRunning} disabled={isExporting}>
            {isRunning ? t('Importing...') : t('Import and Restore')}
          </RunButton>
        )}
      </FileButton>
      <div role="status" className="self-stretch empty:-mt-3">
        {restore.state === 'canceled' && <ResultNotice kind="warning" title={t('Import canceled')} />}
        {restore.state === 'failed' && (
          <ResultNotice
            kind="error"
            title={t('Import failed: {{error}}', { error: t.any(restore.error || 'Unsupported or damaged backup') })}
          />
        )}
      </div>
    </section>
  )
}
