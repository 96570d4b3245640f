// In a plain browser the page writes the backup itself.
import { Uint8ArrayReader, ZipWriter } from '@zip.js/zip.js'
import { ArchiveLimits } from '../../../shared/backup/archive-limits'
import { sha256Checksum } from '../../../shared/backup/checksum'
import type { BackupFileEntry } from '../../../shared/backup/export-requests'
import { MAX_BACKUP_RESOURCE_ENTRY_BYTES } from '../../../shared/backup/paths'
import { encodeStoredBlob, shouldCompressMimeType } from '../../../shared/backup/stored-blob'
import { platform } from '../desktop/platform'
import type { ArchiveWriter } from './archive-writer'

export async function createArchiveInPage(name: string, signal: AbortSignal): Promise<ArchiveWriter> {
  const { readable, writable } = new TransformStream<Uint8Array>()
  const saved = platform.exporter.exportStreamingFile(name, readable, 'application/zip', signal)
  // Whoever still writes hears of it.
  saved.catch(error => readable.cancel(error).catch(() => {}))
  const zip = new ZipWriter(writable, { useWebWorkers: false })
  const limits = new ArchiveLimits()
  const files = new Map<string, BackupFileEntry>()

  const add = async (path: string, bytes: Uint8Array<ArrayBuffer>, isPacked: boolean) => {
    limits.accept(path, bytes.length)
    await zip.add(path, new Uint8ArrayReader(bytes), { level: isPacked ? 6 : 0 })
  }
  return {
    async addJson(path, parts) {
      const bytes = new Uint8Array(await new Blob([...parts]).arrayBuffer())
      await add(path, bytes, true)
      return { path, size: bytes.length, checksum: await sha256Checksum(bytes) }
    },
    async addFile({ storageKey, path: start, mimeType: knownType, filename }) {
      const text = await platform.getStoreBlob(storageKey)
      if (text === null) return { problem: 'Managed resource is missing from blob storage' }
      const blob = readBlob(text, { mimeType: knownType, filename })
      if (!blob) return { problem: 'The stored file is damaged' }
      const { bytes, encoding, mimeType, extension } = blob
      if (bytes.length > MAX_BACKUP_RESOURCE_ENTRY_BYTES) {
        return { problem: 'Managed resource exceeds the backup size limit' }
      }
      const checksum = await sha256Checksum(bytes)
      const content = [checksum.value, encoding, mimeType].join(':')
      const known = files.get(content)
      if (known) return { ...known, isKnown: true }
      const entry = { path: `${start}.${extension}`, size: bytes.length, checksum, encoding, mimeType }
      await add(entry.path, bytes, shouldCompressMimeType(mimeType))
      files.set(content, entry)
      return { ...entry, isKnown: false }
    },
    async finish() {
      await zip.close()
      return saved
    },
    async discard() {
      await readable.cancel().catch(() => {}) // the file itself goes with the signal, or with a failure to write it
    },
  }
}

function readBlob(...blob: Parameters<typeof encodeStoredBlob>) {
  try {
    return encodeStoredBlob(...blob)
  } catch {
    return null
  }
}
