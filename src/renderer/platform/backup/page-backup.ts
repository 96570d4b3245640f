// In a plain browser the page reads the backup itself, as it does with a file that has no place on the disk.
import { BlobReader } from '@zip.js/zip.js'
import { BackupReader, type Hash } from '../../../shared/backup/backup-reader'
import { sha256Hex } from '../../../shared/backup/checksum'
import type { BackupResourceEntry } from '../../../shared/backup/manifest'
import { parseJson } from '../../../shared/backup/parse-json'
import type { BlobState } from '../../../shared/backup/restored-blobs'
import { decodeStoredBlob, encodeStoredBlob } from '../../../shared/backup/stored-blob'
import { StorageFullError } from '../databases/storage-errors'
import { platform } from '../desktop/platform'
import type { BackupSource } from './backup-source'

export async function openBackupInPage(file: File): Promise<BackupSource> {
  const archive = await BackupReader.open(new BlobReader(file), createSha256)
  const resources = new Map(archive.manifest.resources.map(resource => [resource.id, resource]))
  const find = (id: string): BackupResourceEntry => {
    const resource = resources.get(id)
    if (!resource) throw new Error(`Backup entry is missing: ${id}`)
    return resource
  }
  return {
    size: file.size,
    manifest: archive.manifest,
    check: () => archive.checkOn(),
    read: async path => parseJson(await archive.readWhole(archive.findJsonEntry(path))),
    compareBlobs: ids =>
      Promise.all(ids.map(id => Promise.all(find(id).originalStorageKeys.map(key => compareBlob(key, find(id)))))),
    async requireRoom(bytes) {
      const { quota, usage } = await navigator.storage.estimate()
      if (quota !== undefined && usage !== undefined && quota - usage < bytes) throw new StorageFullError(null)
    },
    async writeBlobs(copies) {
      for (const { resourceId, keys } of copies) {
        const { encoding, mimeType } = find(resourceId)
        const text = decodeStoredBlob(await archive.readWhole(find(resourceId)), encoding, mimeType)
        for (const key of keys) await platform.setStoreBlob(key, text)
      }
    },
    close: async () => {},
  }
}

async function compareBlob(key: string, { encoding, mimeType, checksum }: BackupResourceEntry): Promise<BlobState> {
  const text = await platform.getStoreBlob(key)
  if (text === null) return 'free'
  const stored = encodeStoredBlob(text, { mimeType })
  const isSame = stored.encoding === encoding && stored.mimeType === mimeType
  return isSame && (await sha256Hex(stored.bytes)) === checksum.value ? 'same' : 'taken'
}

/** The browser takes only the whole. */
function createSha256(): Hash {
  const pieces: Uint8Array<ArrayBuffer>[] = []
  return {
    add: bytes => void pieces.push(new Uint8Array(bytes)),
    finish: async () => sha256Hex(new Uint8Array(await new Blob(pieces).arrayBuffer())),
  }
}
