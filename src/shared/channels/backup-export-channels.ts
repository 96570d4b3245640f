import type { BackupFileReply, BackupFileRequest } from '../backup/export-requests'
import type { BackupJsonEntry } from '../backup/manifest'
import { channel } from './channel'

/** Writes a backup. The page decides what goes in, and stored files never pass through it. */
export const backupExportChannels = {
  /**
   * Asks people where the archive is to be; false when they choose no place. Its new id is there from the beginning, so
   * that the question can be taken back. Any earlier archive that is not finished goes.
   */
  'backup:create-archive': channel<(archiveId: string, title: string, name: string) => boolean>(),
  /** Text can come in several pieces, of which only the last gives the entry. */
  'backup:add-text':
    channel<(archiveId: string, path: string, piece: Uint8Array, isLast: boolean) => BackupJsonEntry | null>(),
  'backup:add-file': channel<(archiveId: string, file: BackupFileRequest) => BackupFileReply>(),
  /** Puts the archive into its place. */
  'backup:finish-archive': channel<(archiveId: string) => void>(),
  /** Ends the question or all work, and leaves no file. */
  'backup:discard-archive': channel<(archiveId: string) => void>(),
}
