// The one restore that can run. The window is covered meanwhile, and until the program has started anew.
import { atom, getDefaultStore } from 'jotai'
import { createAbortError } from '../../../../shared/requests/abort-error'
import type { ImportWarning } from '../../../platform/backup/import-backup-archive'
import type { BackupProgress } from '../../../platform/backup/progress'
import { RestoreNotUndoneError } from '../../../platform/backup/restore-journal'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { describeFailure } from './backup-texts'
import { restoreBackup } from './restore-backup'

const log = getLogger('backup')

export type BackupRestore =
  | { state: 'idle' | 'canceled' }
  | { state: 'running'; progress?: BackupProgress; cancel(): void }
  /** The page still shows what was there before, and must not be used before the new start. */
  | { state: 'done'; warnings: readonly ImportWarning[] }
  | { state: 'failed'; error?: string }

export const backupRestoreAtom = atom<BackupRestore>({ state: 'idle' })

const setRestore = (state: BackupRestore) => getDefaultStore().set(backupRestoreAtom, state)

export async function startBackupRestore(file: File): Promise<void> {
  const { state } = getDefaultStore().get(backupRestoreAtom)
  if (state === 'running' || state === 'done') return
  const controller = new AbortController()
  const cancel = () => controller.abort(createAbortError())
  setRestore({ state: 'running', cancel })
  void openDialog('restoring-backup')
  try {
    const warnings = await restoreBackup(file, {
      signal: controller.signal,
      onProgress: progress => setRestore({ state: 'running', progress, cancel }),
    })
    setRestore({ state: 'done', warnings })
    if (warnings.length === 0) restart()
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') return setRestore({ state: 'canceled' })
    log.error('Import failed:', error)
    // The next start takes back what has been restored by then, and has been asked for.
    if (error instanceof RestoreNotUndoneError) return setRestore({ state: 'done', warnings: [] })
    setRestore({ state: 'failed', error: describeFailure(error) })
  }
}

export function restart(): void {
  platform.relaunch().catch(error => log.error('The program could not start anew:', error))
}
