// Texts too large for the settings file, such as pictures and parsed documents: one file each.
import { createReadStream, existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { blobFileName, blobKey, isHashedName } from './blob-names'
import { type FileContent, type FileWriter, isUnfinishedFile } from './file-writer'

const KEY_SUFFIX = '.key'

export class Blobs {
  readonly folder: string

  constructor(
    userData: string,
    private readonly files: FileWriter,
  ) {
    this.folder = join(userData, 'parlane-blobs')
  }

  /** Null when there is none. */
  async getStoreBlob(key: string): Promise<string | null> {
    return readIfThere(await this.findStoreBlob(key))
  }

  async getStoreBlobBytes(key: string): Promise<Buffer | null> {
    return readFile(await this.findStoreBlob(key)).catch(orNothingIfMissing)
  }

  /** The file with the text, if there is one, for another process to read. */
  async findStoreBlob(key: string): Promise<string> {
    const path = this.path(key)
    await this.files.settled(path)
    return path
  }

  /** Resolves when the text is on disk. */
  setStoreBlob(key: string, text: string): Promise<void> {
    return this.write(key, () => text)
  }

  /** The same with a text that comes piece by piece. When it fails on its way, the blob is as it was. */
  setStoreBlobInPieces(key: string, pieces: () => AsyncIterable<string>): Promise<void> {
    return this.write(key, pieces)
  }

  /** Keeps a copy of a file as a data URL, unless the blob is there already. */
  async copyFileToBlob(key: string, path: string, mediaType: string): Promise<void> {
    const blob = this.path(key)
    await this.files.settled(blob)
    if (!existsSync(blob)) await this.write(key, () => toDataUrl(readPieces(path), mediaType))
  }

  delStoreBlob(key: string): Promise<void> {
    return this.write(key, null)
  }

  async listStoreBlobKeys(): Promise<string[]> {
    const names = await readdir(this.folder).catch(orNothingIfMissing)
    const blobs = (names ?? []).filter(name => !isUnfinishedFile(name) && !name.endsWith(KEY_SUFFIX))
    const keys = await Promise.all(
      blobs.map(name => (isHashedName(name) ? readIfThere(join(this.folder, name + KEY_SUFFIX)) : blobKey(name))),
    )
    return keys.filter(key => key !== null)
  }

  /**
   * A long key has a file of its own. Both changes begin at once, so that a later one of the key comes after both. But the
   * text waits for its key: one without would be listed nowhere, and stay for ever.
   */
  private async write(key: string, text: FileContent): Promise<void> {
    const path = this.path(key)
    if (!isHashedName(blobFileName(key))) return this.files.write(path, text)
    const named = this.files.write(path + KEY_SUFFIX, text && (() => key))
    const written = this.files.write(path, text && (() => after(named, text())))
    await Promise.allSettled([named, written]) // whoever hears of a failure may try again at once
    await Promise.all([named, written])
  }

  private path(key: string): string {
    return join(this.folder, blobFileName(key))
  }
}

async function* after(earlier: Promise<void>, text: string | AsyncIterable<string>): AsyncGenerator<string> {
  await earlier
  if (typeof text === 'string') yield text
  else yield* text
}

const readPieces = (path: string) => createReadStream(path, { highWaterMark: 1024 * 1024 })

/** Piece by piece: the whole would be a text too long for one. Three bytes make four letters. */
export async function* toDataUrl(pieces: AsyncIterable<Uint8Array>, mediaType: string): AsyncGenerator<string> {
  yield `data:${mediaType};base64,`
  let rest = Buffer.alloc(0)
  for await (const piece of pieces) {
    const bytes = rest.length ? Buffer.concat([rest, piece]) : Buffer.from(piece.buffer, piece.byteOffset, piece.length)
    const end = bytes.length - (bytes.length % 3)
    yield bytes.toString('base64', 0, end)
    rest = Buffer.from(bytes.subarray(end))
  }
  yield rest.toString('base64')
}

function readIfThere(path: string): Promise<string | null> {
  return readFile(path, 'utf8').catch(orNothingIfMissing)
}

function orNothingIfMissing(error: NodeJS.ErrnoException): null {
  if (error.code === 'ENOENT') return null
  throw error
}
