import type { Bridge } from '../../../bridge/bridge'
import type { BackupFileRequest } from '../../../shared/backup/export-requests'

/** Backups are written by the main process, where the stored files are. */
export function backupExportPlatform(ipc: Bridge) {
  return {
    createBackupArchive: (archiveId: string, title: string, name: string) =>
      ipc.invoke('backup:create-archive', archiveId, title, name),
    addTextToBackup: (archiveId: string, path: string, piece: Uint8Array, isLast: boolean) =>
      ipc.invoke('backup:add-text', archiveId, path, piece, isLast),
    addFileToBackup: (archiveId: string, file: BackupFileRequest) => ipc.invoke('backup:add-file', archiveId, file),
    finishBackupArchive: (archiveId: string) => ipc.invoke('backup:finish-archive', archiveId),
    discardBackupArchive: (archiveId: string) => ipc.invoke('backup:discard-archive', archiveId),
  }
}
