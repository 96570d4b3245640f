import type { BackupFileReply, BackupFileRequest } from '../../../shared/backup/export-requests'
import type { BackupJsonEntry } from '../../../shared/backup/manifest'
import type { StreamedFile } from '../exporter/web-exporter'

/** An archive that has been begun. A failure of any of these leaves it unusable. */
export interface ArchiveWriter {
  addJson(path: string, parts: readonly Uint8Array<ArrayBuffer>[]): Promise<BackupJsonEntry>
  addFile(file: BackupFileRequest): Promise<BackupFileReply>
  finish(): Promise<StreamedFile>
  /** Ends all work on it at once, and leaves no file. */
  discard(): Promise<void>
}
