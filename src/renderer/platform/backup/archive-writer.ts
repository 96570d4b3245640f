import type { BackupFileReply, BackupFileRequest } from '../../../shared/backup/export-requests'
import type { BackupJsonEntry } from '../../../shared/backup/manifest'

/** An archive that has been begun. A failure of any of these leaves it unusable. */
export interface ArchiveWriter {
  addJson(path: string, json: Blob): Promise<BackupJsonEntry>
  addFile(file: BackupFileRequest): Promise<BackupFileReply>
  finish(): Promise<WrittenArchive>
  /** Ends all work on it at once, and leaves no file. */
  discard(): Promise<void>
}

export interface WrittenArchive {
  /** It went to its place as it was written, and was never held in memory as a whole. */
  boundedMemory: boolean
  /** For people to save: this browser lets no page write a file. */
  pendingDownload?: { filename: string; blob: Blob }
}
