/*
 * Lets people tick kinds of data and runs the export of them. The ticks are state of this
 * component, but the run itself lives in `backupExportAtom`, which `startBackupExport` is there to
 * drive and from which progress, result and failure are read. The restore's atom is read as well,
 * so that no export is started while a restore is under way; `DataRestore` does the same the other
 * way round.
 */
import { Button, Checkbox } from '@mantine/core'
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import type { BackupExportItem } from '../../../../shared/backup/manifest'
import { useTranslate } from '../../../locales/translate'
import { backupExportAtom, startBackupExport } from './backup-export'
import { backupRestoreAtom } from './backup-restore'
import { BackupResult } from './backup-result'
import { describeProgress } from './backup-texts'
import { ResultNotice } from './result-notice'
import { RunButton } from './run-button'
import { StorageEstimate } from './storage-estimate'

/**
 * Pairs of the item that the export is given and the text of its checkbox, in the order shown.
 * `satisfies` checks the items against `BackupExportItem` while keeping the texts literal, but
 * does not demand that each item is listed.
 */
const ITEMS = [
  ['setting', 'Settings'],
  ['key', 'API Key'],
  ['conversations', 'Chat History'],
  ['copilot', 'My Copilots'],
] as const satisfies [BackupExportItem, string][]

/** Writes what people choose of their data into an archive. */
export function DataBackup() {
  const t = useTranslate()
  // API keys are left out until people tick them, as the archive is a file that may be passed on.
  const [selected, setSelected] = useState<readonly BackupExportItem[]>(['setting', 'conversations', 'copilot'])
  // Turned on by a double click on the heading. Nothing here turns it off again, so it lasts as
  // long as the component.
  const [isEstimateShown, showEstimate] = useState(false)
  const backupExport = useAtomValue(backupExportAtom)
  // Checking the state also narrows the type: `cancel` and `progress` are read only while the
  // export runs.
  const isRunning = backupExport.state === 'running'
  // A restore that is done still counts, just as `DataRestore` keeps its own button busy then. One
  // that failed or was canceled frees the controls again.
  const isRestoring = ['running', 'done'].includes(useAtomValue(backupRestoreAtom).state)
  // Keeps the order of the ticks, not that of `ITEMS`: unticking and ticking "Settings" again
  // moves `setting` to the end. With nothing selected, the export button is disabled.
  const select = (item: BackupExportItem, isWanted: boolean) =>
    setSelected(isWanted ? [...selected, item] : selected.filter(other => other !== item))
  return (
    <section className="flex flex-col gap-3">
      <h3
        className="font-semibold"
        onMouseDown={event => event.detail > 1 && event.preventDefault()} // which would mark the line below
        onDoubleClick={() => showEstimate(true)}
      >
        {t('Data Backup')}
      </h3>
      {isEstimateShown && <StorageEstimate />}
      <p className="text-tint-secondary">
        {t('ZIP backups include each conversation and its managed images and attachments.')}{' '}
        {t('Backup files exported here can only be imported in Parlane 1.22 or later.')}
      </p>
      <div className="flex flex-col gap-2">
        {ITEMS.map(([item, label]) => (
          <Checkbox
            key={item}
            label={t(label)}
            checked={selected.includes(item)}
            disabled={isRunning || isRestoring}
            onChange={event => select(item, event.currentTarget.checked)}
          />
        ))}
      </div>
      <div className="flex flex-wrap gap-2">
        <RunButton
          isRunning={isRunning}
          disabled={selected.length === 0 || isRestoring}
          onClick={() => void startBackupExport(selected)}
        >
          {isRunning ? t('Exporting...') : t('Export Selected Data')}
        </RunButton>
        {isRunning && (
          <Button variant="subtle" onClick={backupExport.cancel}>
            {t('Cancel')}
          </Button>
        )}
      </div>
      {isRunning && backupExport.progress && (
        <p className="truncate text-xs text-tint-secondary">{describeProgress(t, backupExport.progress)}</p>
      )}
      <div role="status" className="empty:-mt-3">
        {backupExport.state === 'done' && <BackupResult backup={backupExport.backup} />}
        {backupExport.state === 'canceled' && <ResultNotice kind="warning" title={t('Export canceled')} />}
        {backupExport.state === 'failed' && (
          <ResultNotice kind="error" title={t('Export failed')}>
            {backupExport.error || t('Unknown error')}
          </ResultNotice>
        )}
      </div>
    </section>
  )
}
