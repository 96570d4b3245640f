import { createHash } from 'node:crypto'
import { type FileHandle, open, readdir, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { ArchiveLimits } from '../../shared/backup/archive-limits'
import type { BackupFileEntry, BackupFileReply, BackupFileRequest } from '../../shared/backup/export-requests'
import type { BackupJsonEntry } from '../../shared/backup/manifest'
import { BACKUP_NAME, MAX_BACKUP_RESOURCE_ENTRY_BYTES } from '../../shared/backup/paths'
import { describeStoredBlob, shouldCompressMimeType } from '../../shared/backup/stored-blob'
import type { Blobs } from '../store/blobs'
import { isUnfinishedFile, unfinishedPath } from '../store/file-writer'
import { type StoredBlob, StoredBlobReader, UnreadableBlob } from './read-stored-blob'
import { ZipWriter } from './zip-writer'

/**
 * A backup on its way to people's disk. It is written beside its place and gets there in one step, so until then an
 * earlier one of that name stays whole.
 */
export class BackupArchive {
  private readonly stopping = new AbortController()
  private readonly limits = new ArchiveLimits()
  /** By content. */
  private readonly files = new Map<string, BackupFileEntry>()
  private readonly reader = new StoredBlobReader()
  private readonly zip: ZipWriter
  private text: Uint8Array[] = []
  /** All work on the file follows one another. */
  private latest: Promise<unknown> = Promise.resolve()

  private constructor(
    private readonly path: string,
    private readonly file: FileHandle,
    private readonly blobs: Pick<Blobs, 'findStoreBlob'>,
  ) {
    this.zip = new ZipWriter(file)
  }

  static async create(path: string, blobs: Pick<Blobs, 'findStoreBlob'>): Promise<BackupArchive> {
    const unfinished = unfinishedPath(path)
    await removeUnfinished(dirname(path), basename(unfinished))
    return new BackupArchive(path, await open(unfinished, 'wx', 0o600), blobs)
  }

  /** The entry is written with its last piece. */
  addText(path: string, piece: Uint8Array, isLast: boolean): Promise<BackupJsonEntry | null> {
    return this.inTurn(async () => {
      this.text.push(piece)
      if (!isLast) return null
      const pieces = this.text
      this.text = []
      const entry = await this.write(path, pieces, true)
      this.limits.accept(path, entry.size)
      return entry
    })
  }

  /** A file that can't be read is no reason to give up the archive; a disk that takes no more is one. */
  addFile(request: BackupFileRequest): Promise<BackupFileReply> {
    return this.inTurn(async () => {
      try {
        const place = await this.blobs.findStoreBlob(request.storageKey)
        return await this.reader.read(place, blob => this.writeFile(request, blob))
      } catch (error) {
        if (error instanceof UnreadableBlob) return { problem: error.message }
        throw error
      }
    })
  }

  finish(): Promise<void> {
    return this.inTurn(async () => {
      await this.zip.finish()
      await this.file.datasync()
      await this.file.close()
      await rename(unfinishedPath(this.path), this.path)
    })
  }

  /** Ends what is being written, and leaves nothing. */
  async discard(): Promise<void> {
    this.stopping.abort()
    await this.latest
    await this.file.close().catch(() => {}) // closed already, if only its last step has failed
    await rm(unfinishedPath(this.path), { force: true })
  }

  /** Files with the same content have one entry. */
  private async writeFile({ path: start, mimeType, filename }: BackupFileRequest, blob: StoredBlob) {
    const form = describeStoredBlob(blob.dataUrlType, { mimeType, filename })
    const path = `${start}.${form.extension}`
    const entry = await this.write(path, withinLimit(blob.bytes), shouldCompressMimeType(form.mimeType))
    const content = [entry.checksum.value, form.encoding, form.mimeType].join(':')
    const known = this.files.get(content)
    if (known) {
      this.zip.removeLast()
      return { ...known, isKnown: true }
    }
    this.limits.accept(path, entry.size)
    const added = { ...entry, encoding: form.encoding, mimeType: form.mimeType }
    this.files.set(content, added)
    return { ...added, isKnown: false }
  }

  private async write(
    path: string,
    bytes: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
    isPacked: boolean,
  ): Promise<BackupJsonEntry> {
    const hash = createHash('sha256')
    let size = 0
    async function* measure() {
      for await (const piece of bytes) {
        hash.update(piece)
        size += piece.length
        yield piece
      }
    }
    await this.zip.add(path, measure(), { isPacked, signal: this.stopping.signal })
    return { path, size, checksum: { algorithm: 'sha256', value: hash.digest('hex') } }
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.latest.then(() => {
      this.stopping.signal.throwIfAborted()
      return work()
    })
    this.latest = result.catch(() => {})
    return result
  }
}

/** What a crash has left of earlier ones. Each day has another name, so nothing else would ever take its place. */
async function removeUnfinished(folder: string, own: string): Promise<void> {
  const isLeft = (name: string) => name === own || (isUnfinishedFile(name) && name.startsWith(`.${BACKUP_NAME}`))
  const names = await readdir(folder).catch(() => [own]) // people may write into folders that they can't list
  await Promise.all(names.filter(isLeft).map(name => rm(join(folder, name), { force: true })))
}

async function* withinLimit(bytes: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let size = 0
  for await (const piece of bytes) {
    size += piece.length
    if (size > MAX_BACKUP_RESOURCE_ENTRY_BYTES) {
      throw new UnreadableBlob('Managed resource exceeds the backup size limit')
    }
    yield piece
  }
}
