import type { BackupManifest } from '../../../shared/backup/manifest'
import type { BlobCopy, BlobState } from '../../../shared/backup/restored-blobs'

/** An open backup. On the desktop the main process reads it, and no file of it comes into the page. */
export interface BackupSource {
  /** In bytes. */
  readonly size: number
  readonly manifest: BackupManifest
  /** Reads on for a moment; tells how far it has come, and null when all entries are as they should be. */
  check(): Promise<{ path: string; bytes: number } | null>
  /** The value of a JSON entry, by its path. */
  read(path: string): Promise<unknown>
  /** What is stored under the keys of these files, in their order. */
  compareBlobs(resourceIds: string[]): Promise<BlobState[][]>
  /** Fails when so many bytes would fill the disk. */
  requireRoom(bytes: number): Promise<void>
  writeBlobs(copies: BlobCopy[]): Promise<void>
  close(): Promise<void>
}
