// The one export of a backup that can run. It goes on when people leave the page that shows it.
import { atom, getDefaultStore } from 'jotai'
import type { BackupExportItem } from '../../../../shared/backup/manifest'
import { getBackupFilename } from '../../../../shared/backup/paths'
import { createAbortError } from '../../../../shared/requests/abort-error'
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { createArchive } from '../../../platform/backup/create-archive'
import { type ExportedBackup, exportBackupArchive } from '../../../platform/backup/export-backup'
import type { BackupProgress } from '../../../platform/backup/progress'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { storage } from '../../../platform/storage'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { toastActions } from '../../../platform/ui-state/toasts'
import { keepPageFor } from '../../../platform/work-under-way'
import { describeFailure, getResultTitle } from './backup-texts'

const log = getLogger('backup')

export type BackupExport =
  | { state: 'idle' | 'canceled' }
  | { state: 'running'; progress?: BackupProgress; cancel(): void }
  | { state: 'done'; backup: ExportedBackup }
  | { state: 'failed'; error?: string }

export const backupExportAtom = atom<BackupExport>({ state: 'idle' })

let isShown = false
backupExportAtom.onMount = () => {
  isShown = true
  return () => {
    isShown = false
  }
}

const setExport = (state: BackupExport) => getDefaultStore().set(backupExportAtom, state)

/** Whoever has left the page hears of it all the same. */
function tellIfHidden(text: string): void {
  if (!isShown) toastActions.add(text)
}

export async function startBackupExport(exportItems: readonly BackupExportItem[]): Promise<void> {
  if (getDefaultStore().get(backupExportAtom).state === 'running') return
  const controller = new AbortController()
  const cancel = () => controller.abort(createAbortError())
  setExport({ state: 'running', cancel })
  try {
    const onProgress = (progress: BackupProgress) => setExport({ state: 'running', progress, cancel })
    const backup = await keepPageFor(writeBackup(exportItems, controller.signal, onProgress))
    setExport({ state: 'done', backup })
    tellIfHidden(translate(getResultTitle(backup)))
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') return setExport({ state: 'canceled' })
    log.error('Export failed:', error)
    setExport({ state: 'failed', error: describeFailure(error) })
    tellIfHidden(translate('Export failed'))
  }
}

async function writeBackup(
  exportItems: readonly BackupExportItem[],
  signal: AbortSignal,
  onProgress: (progress: BackupProgress) => void,
): Promise<ExportedBackup> {
  const exportedAt = new Date()
  const [version, system] = await Promise.all([platform.getVersion(), platform.getPlatform()])
  return exportBackupArchive({
    exportItems,
    includeKeys: exportItems.includes('key'),
    exportedAt,
    storage,
    metaStorage: platform.getSessionMetaStorage(),
    pictureStorage: platform.getImageGenerationStorage(),
    readSession: id => rendererApplication.sessions.repository.getSession(id),
    isRecoveryRequired: id => sessionStartupRecovery.isRecoveryRequired(id),
    application: { version, platform: system },
    createArchive: () => createArchive(translate('Data Backup'), getBackupFilename(exportedAt), signal),
    signal,
    onProgress,
  })
}
