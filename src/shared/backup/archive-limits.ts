import { assertSafeArchivePath, backupEntryByteLimit, DEFAULT_ZIP_LIMITS } from './paths'

/** Whoever writes a backup has each entry judged here, so that every program that reads one will take it. */
export class ArchiveLimits {
  private readonly paths = new Set<string>()
  private total = 0

  /** The size is that before packing. */
  accept(path: string, size: number): void {
    assertSafeArchivePath(path)
    if (this.paths.has(path)) throw new Error(`Duplicate ZIP entry: ${path}`)
    if (this.paths.size === DEFAULT_ZIP_LIMITS.maxEntries) throw new Error('Backup contains too many entries')
    if (size > backupEntryByteLimit(path)) throw new Error(`Backup entry is too large: ${path}`)
    if (this.total + size > DEFAULT_ZIP_LIMITS.maxTotalUncompressedBytes) {
      throw new Error('Backup uncompressed size exceeds the safety limit')
    }
    this.paths.add(path)
    this.total += size
  }
}
