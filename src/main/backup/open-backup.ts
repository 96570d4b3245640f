import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { type FileHandle, open, stat } from 'node:fs/promises'
import { BackupReader } from '../../shared/backup/backup-reader'
import type { BackupResourceEntry } from '../../shared/backup/manifest'
import type { BlobCopy, BlobState } from '../../shared/backup/restored-blobs'
import { FileReader } from '../documents/files/parsing/file-reader'
import { type Blobs, toDataUrl } from '../store/blobs'

/** Most of the time goes by while the disk confirms each file. */
const WRITTEN_AT_ONCE = 4

/** A backup on disk, for as long as it is being restored. */
export class OpenBackup {
  private readonly resources: ReadonlyMap<string, BackupResourceEntry>

  private constructor(
    private readonly file: FileHandle,
    private readonly archive: BackupReader,
    readonly size: number,
    private readonly blobs: Blobs,
  ) {
    this.resources = new Map(archive.manifest.resources.map(resource => [resource.id, resource]))
  }

  static async open(path: string, blobs: Blobs): Promise<OpenBackup> {
    const file = await open(path)
    try {
      const reader = new FileReader(file)
      return new OpenBackup(file, await BackupReader.open(reader, createSha256), reader.size, blobs)
    } catch (error) {
      await file.close()
      throw error
    }
  }

  get manifest() {
    return this.archive.manifest
  }

  checkOn() {
    return this.archive.checkOn()
  }

  readJson(path: string): Promise<Uint8Array> {
    return this.archive.readWhole(this.archive.findJsonEntry(path))
  }

  compareBlobs(resourceIds: readonly string[]): Promise<BlobState[][]> {
    return Promise.all(
      resourceIds.map(id => {
        const resource = this.find(id)
        return Promise.all(resource.originalStorageKeys.map(key => this.compareBlob(key, resource)))
      }),
    )
  }

  async writeBlobs(copies: readonly BlobCopy[]): Promise<void> {
    const waiting = copies.flatMap(({ resourceId, keys }) =>
      keys.map(key => ({ key, resource: this.find(resourceId) })),
    )
    const failures: unknown[] = []
    const writeSome = async () => {
      for (let next = waiting.shift(); next && !failures.length; next = waiting.shift()) {
        const { key, resource } = next
        await this.blobs.setStoreBlobInPieces(key, () => this.readText(resource)).catch(error => failures.push(error))
      }
    }
    // All have ended before whoever hears of a failure takes back what was written.
    await Promise.all(Array.from({ length: WRITTEN_AT_ONCE }, writeSome))
    if (failures.length > 0) throw failures[0]
  }

  async close(): Promise<void> {
    await this.file.close()
  }

  private find(id: string): BackupResourceEntry {
    const resource = this.resources.get(id)
    if (!resource) throw new Error(`Backup entry is missing: ${id}`)
    return resource
  }

  private readText(resource: BackupResourceEntry): AsyncIterable<string> {
    const pieces = this.archive.read(resource)
    return resource.encoding === 'utf8' ? decodeText(pieces) : toDataUrl(pieces, resource.mimeType)
  }

  /** The manifest says enough of the file: it need not be unpacked for this. */
  private async compareBlob(
    key: string,
    { size, encoding, mimeType, checksum }: BackupResourceEntry,
  ): Promise<BlobState> {
    const path = await this.blobs.findStoreBlob(key)
    const stats = await stat(path).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
      return null
    })
    if (!stats) return 'free'
    const start = encoding === 'utf8' ? '' : `data:${mimeType};base64,`
    const length = encoding === 'utf8' ? size : Buffer.byteLength(start) + 4 * Math.ceil(size / 3)
    if (stats.size !== length) return 'taken'
    const sum = createSha256()
    for await (const bytes of readStoredBytes(path, start)) sum.add(bytes)
    return sum.finish() === checksum.value ? 'same' : 'taken'
  }
}

function createSha256() {
  const hash = createHash('sha256')
  return { add: (bytes: Uint8Array) => void hash.update(bytes), finish: () => hash.digest('hex') }
}

async function* decodeText(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
  for await (const piece of pieces) yield decoder.decode(piece, { stream: true })
  yield decoder.decode()
}

/** What the stored text stands for. One that begins in another way is another text, and gives nothing. */
async function* readStoredBytes(path: string, start: string): AsyncGenerator<Uint8Array> {
  // Four letters of a data URL make three bytes.
  let rest = ''
  let isBegun = start === ''
  for await (const piece of createReadStream(path, { highWaterMark: 1024 * 1024 })) {
    if (start === '') {
      yield piece
      continue
    }
    let text = rest + piece.toString('latin1')
    if (!isBegun) {
      if (!text.startsWith(start)) return
      text = text.slice(start.length)
      isBegun = true
    }
    const end = text.length - (text.length % 4)
    yield Buffer.from(text.slice(0, end), 'base64')
    rest = text.slice(end)
  }
}
