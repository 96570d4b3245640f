/*
 * Holds an archive open while it is restored, compares its resources with the blobs already
 * stored, and writes the chosen ones into the blob store. The static `open` makes the instance,
 * which from then on owns the file handle until `close`. Callers name resources by id, and the
 * entry found for that id decides how the bytes are read and in which form they are stored.
 * Comparing goes one blob at a time, while writing runs in several loops that share one queue.
 */
import { createHash } from 'node:crypto'
import { type FileHandle, open, stat } from 'node:fs/promises'
import { BackupReader } from '../../shared/backup/backup-reader'
import type { BackupResourceEntry } from '../../shared/backup/manifest'
import type { BlobCopy, BlobState } from '../../shared/backup/restored-blobs'
import { FileReader } from '../documents/files/parsing/file-reader'
import { type Blobs, toDataUrl } from '../store/blobs'
import { StoredBlobReader, UnreadableBlob } from './read-stored-blob'

/** Most of the time goes by while the disk confirms each file. */
const WRITTEN_AT_ONCE = 4

/** A backup on disk, for as long as it is being restored. */
export class OpenBackup {
  /**
   * Built once from the manifest. Should an id occur twice, the later entry wins.
   */
  private readonly resources: ReadonlyMap<string, BackupResourceEntry>
  private readonly storedBlobs = new StoredBlobReader()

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
    // Until the instance exists nobody else can close the handle, so a failure in here has to do
    // it before the error goes on.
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

  async compareBlobs(resourceIds: readonly string[]): Promise<BlobState[][]> {
    const states: BlobState[][] = []
    // Every id is looked up before the first comparison, so an unknown one fails early. The
    // comparisons then wait for each other because `storedBlobs` reads all files into the same
    // memory.
    for (const resource of resourceIds.map(id => this.find(id))) {
      const ofResource: BlobState[] = []
      for (const key of resource.originalStorageKeys) ofResource.push(await this.compareBlob(key, resource))
      states.push(ofResource)
    }
    return states
  }

  async writeBlobs(copies: readonly BlobCopy[]): Promise<void> {
    // A resource with two keys becomes two items and is read from the archive twice. An unknown id
    // throws here, before anything is written.
    const waiting = copies.flatMap(({ resourceId, keys }) =>
      keys.map(key => ({ key, resource: this.find(resourceId) })),
    )
    const failures: unknown[] = []
    const writeSome = async () => {
      // `shift` runs without a pause in between, so no two loops get the same item. After a
      // failure the loops finish the write they are at and begin no other.
      for (let next = waiting.shift(); next && !failures.length; next = waiting.shift()) {
        const { key, resource } = next
        // Collecting the error keeps this loop from rejecting, which would end `Promise.all` while
        // other writes still run.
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

  /**
   * `compareBlob` makes the same choice between plain text and data URL to work out the stored
   * length, so the two must change together.
   */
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
      // Only a file that does not exist makes the key free. Any other error says nothing about
      // that and goes to the caller.
      if (error.code !== 'ENOENT') throw error
      return null
    })
    if (!stats) return 'free'
    const type = encoding === 'utf8' ? undefined : mimeType
    // Base64 turns each three bytes begun into four letters. For 5 bytes of image/png that is 22
    // for the prefix plus 4 * 2, so 30.
    const length = type === undefined ? size : Buffer.byteLength(`data:${type};base64,`) + 4 * Math.ceil(size / 3)
    // Another length settles it without opening the file.
    if (stats.size !== length) return 'taken'
    try {
      return await this.storedBlobs.read(path, async ({ dataUrlType, bytes }) => {
        if (dataUrlType !== type) return 'taken'
        const sum = createSha256()
        // Each piece must be hashed before the next is asked for, as the reader then reuses its
        // memory.
        for await (const piece of bytes) sum.add(piece)
        return sum.finish() === checksum.value ? 'same' : 'taken'
      })
    } catch (error) {
      if (error instanceof UnreadableBlob) return 'taken' // and the backup has a sound one
      throw error
    }
  }
}

function createSha256() {
  const hash = createHash('sha256')
  return { add: (bytes: Uint8Array) => void hash.update(bytes), finish: () => hash.digest('hex') }
}

async function* decodeText(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  // Bytes that are not UTF-8 throw instead of turning into replacement characters, and a byte
  // order mark stays part of the text.
  const decoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
  // A character may be split between pieces: of C3 A9, the decoder holds C3 back until A9 arrives.
  for await (const piece of pieces) yield decoder.decode(piece, { stream: true })
  // Throws if the content ends in the middle of a character.
  yield decoder.decode()
}
