import { Button } from '@mantine/core'
import { useEffect, useMemo, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import type { ExportedBackup } from '../../../platform/backup/export-backup'
import { canShareFile, shareFile } from '../../../platform/exporter/share-file'
import { getLogger } from '../../../platform/logging/logger'
import { describeWarnings, getResultTitle } from './backup-texts'
import { ResultNotice } from './result-notice'

const log = getLogger('backup')

/** What became of the backup, and what is missing in it. */
export function BackupResult({ backup }: { backup: ExportedBackup }) {
  const t = useTranslate()
  const { boundedMemory, pendingDownload } = backup
  const { warnings } = backup.manifest
  const lines = describeWarnings(t, warnings)
  if (warnings.length > 0) {
    const count = warnings.length
    lines.unshift(t('{{count}} item(s) could not be included. See manifest.json in the backup for details.', { count }))
  }
  if (pendingDownload) {
    lines.push(
      t("Your backup was created in memory. Select Download, then confirm it appears in your browser's downloads."),
    )
  } else if (!boundedMemory) {
    lines.push(t('This browser does not support streaming downloads, so the backup was buffered before saving.'))
  }
  const text = lines.join('\n')
  const isWarning = warnings.length > 0 || !(boundedMemory || pendingDownload)
  return (
    <ResultNotice kind={isWarning ? 'warning' : 'success'} title={t(getResultTitle(backup))}>
      {pendingDownload ? (
        <>
          {text}
          <PendingDownload {...pendingDownload} />
        </>
      ) : (
        text
      )}
    </ResultNotice>
  )
}

/** The archive lies in memory for as long as this is shown. */
function PendingDownload({ filename, blob }: NonNullable<ExportedBackup['pendingDownload']>) {
  const t = useTranslate()
  const [address, setAddress] = useState<string>()
  useEffect(() => {
    const created = URL.createObjectURL(blob)
    setAddress(created)
    return () => URL.revokeObjectURL(created)
  }, [blob])
  const file = useMemo(() => new File([blob], filename, { type: blob.type }), [blob, filename])
  const share = async () => {
    try {
      await shareFile(file)
    } catch (error) {
      const isCanceled = error instanceof Error && error.name === 'AbortError'
      if (!isCanceled) log.error('Failed to share backup:', error)
    }
  }
  return (
    <div className="mt-3 flex flex-wrap gap-2">
      {canShareFile(file) && (
        <Button size="compact-sm" variant="default" onClick={() => void share()}>
          {t('Save')}
        </Button>
      )}
      <Button component="a" href={address} download={filename} size="compact-sm" variant="default">
        {t('Download')}
      </Button>
    </div>
  )
}
