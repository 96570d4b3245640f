import type { CheckedPlace } from '../backup/backup-reader'
import type { BackupManifest } from '../backup/manifest'
import type { BlobCopy, BlobState } from '../backup/restored-blobs'
import { channel } from './channel'

/** Reads a backup, and puts its files among the stored ones. It is open until it is closed, or the page goes. */
export const restoreChannels = {
  'restore:open': channel<(path: string) => { id: string; size: number; manifest: BackupManifest }>(),
  /** Reads on for a moment; tells how far it has come, in bytes, and null when all entries are as they should be. */
  'restore:check': channel<(id: string) => CheckedPlace | null>(),
  /** A JSON entry, by its path. */
  'restore:read': channel<(id: string, path: string) => Uint8Array>(),
  /** What is stored under the keys of these files, in their order. */
  'restore:compare-blobs': channel<(id: string, resourceIds: string[]) => BlobState[][]>(),
  /** Fails when so many bytes would fill the disk. */
  'restore:require-room': channel<(bytes: number) => void>(),
  /** Resolves when they are on disk. */
  'restore:write-blobs': channel<(id: string, copies: BlobCopy[]) => void>(),
  'restore:close': channel<(id: string) => void>(),
}
