import { Button, Checkbox } from '@mantine/core'
import { useAtomValue } from 'jotai'
import { useState } from 'react'
import type { BackupExportItem } from '../../../../shared/backup/manifest'
import { useTranslate } from '../../../locales/translate'
import type { ExportedBackup } from '../../../platform/backup/export-backup'
import { backupExportAtom, startBackupExport } from './backup-export'
import { describeProgress, describeWarnings } from './backup-texts'
import { ResultNotice } from './result-notice'
import { StorageEstimate } from './storage-estimate'

const ITEMS = [
  ['setting', 'Settings'],
  ['key', 'API Key'],
  ['conversations', 'Chat History'],
  ['copilot', 'My Copilots'],
] as const satisfies [BackupExportItem, string][]

/** Takes people's data to another place, and brings it back. */
export function ImportExportDataSection() {
  return <DataBackup />
}

function DataBackup() {
  const t = useTranslate()
  const [selected, setSelected] = useState<readonly BackupExportItem[]>(['setting', 'conversations', 'copilot'])
  const [isEstimateShown, showEstimate] = useState(false)
  const backupExport = useAtomValue(backupExportAtom)
  const isRunning = backupExport.state === 'running'
  const select = (item: BackupExportItem, isWanted: boolean) =>
    setSelected(isWanted ? [...selected, item] : selected.filter(other => other !== item))
  return (
    <section className="flex flex-col gap-3">
      {/* For whoever looks for a fault, and was told how. */}
      <h3 className="font-semibold" onDoubleClick={() => showEstimate(true)}>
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
            disabled={isRunning}
            onChange={event => select(item, event.currentTarget.checked)}
          />
        ))}
      </div>
      <div className="flex flex-wrap gap-2">
        <Button
          variant="default"
          loading={isRunning}
          disabled={selected.length === 0}
          onClick={() => void startBackupExport(selected)}
        >
          {isRunning ? t('Exporting...') : t('Export Selected Data')}
        </Button>
        {isRunning && (
          <Button variant="subtle" onClick={backupExport.cancel}>
            {t('Cancel')}
          </Button>
        )}
      </div>
      {isRunning && backupExport.progress && (
        <p className="truncate text-xs text-tint-secondary">{describeProgress(t, backupExport.progress)}</p>
      )}
      <div role="status">
        {backupExport.state === 'done' && <Result backup={backupExport.backup} />}
        {backupExport.state === 'canceled' && <ResultNotice kind="warning" title={t('Export canceled')} />}
        {backupExport.state === 'failed' && (
          <ResultNotice kind="error" title={t('Export failed')}>
            {backupExport.error}
          </ResultNotice>
        )}
      </div>
    </section>
  )
}

function Result({ backup: { manifest, boundedMemory } }: { backup: ExportedBackup }) {
  const t = useTranslate()
  const { warnings } = manifest
  if (warnings.length === 0 && boundedMemory) {
    return <ResultNotice kind="success" title={t('Backup exported successfully')} />
  }
  const lines = [
    ...(warnings.length > 0
      ? [
          t('{{count}} item(s) could not be included. See manifest.json in the backup for details.', {
            count: warnings.length,
          }),
        ]
      : []),
    ...describeWarnings(t, warnings),
  ]
  return (
    <ResultNotice kind="warning" title={t('Backup exported with warnings')}>
      {lines.join('\n')}
    </ResultNotice>
  )
}
