import type { Bridge } from '../../../bridge/bridge'
import type { BlobCopy } from '../../../shared/backup/restored-blobs'
import { explainStorageError } from '../databases/storage-errors'
import { trackBlobWrite } from '../storage/recent-blob-writes'

/** The main process reads backups: what is in them goes to the stored files without passing through the page. */
export const restorePlatform = (ipc: Bridge) => ({
  openBackup: (path: string) => ipc.invoke('restore:open', path),
  checkBackup: (id: string) => ipc.invoke('restore:check', id),
  readBackup: (id: string, path: string) => ipc.invoke('restore:read', id, path),
  compareBackupBlobs: (id: string, resourceIds: string[]) => ipc.invoke('restore:compare-blobs', id, resourceIds),
  requireRoomForBackup: (bytes: number) => explain(ipc.invoke('restore:require-room', bytes)),
  writeBackupBlobs(id: string, copies: BlobCopy[]) {
    for (const { keys } of copies) keys.forEach(trackBlobWrite)
    return explain(ipc.invoke('restore:write-blobs', id, copies))
  },
  closeBackup: (id: string) => ipc.invoke('restore:close', id),
})

async function explain(writing: Promise<void>): Promise<void> {
  try {
    await writing
  } catch (error) {
    throw explainStorageError(error)
  }
}
