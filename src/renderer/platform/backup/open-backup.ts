import { parseJson } from '../../../shared/backup/parse-json'
import { platform } from '../desktop/platform'
import type { BackupSource } from './backup-source'

/** Fails for a file that is no backup, or damaged in its list of contents. */
export async function openBackup(file: File): Promise<BackupSource> {
  const path = await platform.getLocalFilePath(file)
  if (!path) return (await import('./page-backup')).openBackupInPage(file)
  const { id, size, manifest } = await platform.openBackup(path)
  return {
    size,
    manifest,
    check: () => platform.checkBackup(id),
    read: async entryPath => parseJson(await platform.readBackup(id, entryPath)),
    compareBlobs: resourceIds => platform.compareBackupBlobs(id, resourceIds),
    requireRoom: bytes => platform.requireRoomForBackup(bytes),
    writeBlobs: copies => platform.writeBackupBlobs(id, copies),
    close: () => platform.closeBackup(id),
  }
}
