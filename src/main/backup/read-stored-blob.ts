import { type FileHandle, open } from 'node:fs/promises'
import { DATA_URL_BASE64_PATTERN } from '../../shared/backup/stored-blob'

/** A multiple of four, as four letters stand for three bytes. Longer texts would lie outside of the engine's own memory. */
const PIECE_LENGTH = 960 * 1024
/** What a data URL says of itself fits in here. */
const HEAD_LENGTH = 1024

export interface StoredBlob {
  /** The media type, if the text is a data URL in base64. */
  dataUrlType: string | undefined
  /** What such a text stands for, or else the text itself. */
  bytes: AsyncIterable<Uint8Array>
}

/** The fault lies with the stored file, and not with whoever uses it. */
export class UnreadableBlob extends Error {
  override readonly name = 'UnreadableBlob'
}

/**
 * Hands over the content of stored files, one after the other and piece by piece, as it may be longer than a text can be.
 * A piece holds only until the next one is asked for: with new memory for each, half of the time went into cleaning up.
 */
export class StoredBlobReader {
  private readonly pieces = [Buffer.alloc(PIECE_LENGTH), Buffer.alloc(PIECE_LENGTH)] as const
  private readonly decoded = Buffer.alloc(PIECE_LENGTH)

  async read<Result>(path: string, use: (blob: StoredBlob) => Promise<Result>): Promise<Result> {
    const file = await open(path).catch(failToRead)
    try {
      const head = (await read(file, 0, Buffer.alloc(HEAD_LENGTH))).toString('latin1')
      const [, dataUrlType, base64 = ''] = DATA_URL_BASE64_PATTERN.exec(head) ?? []
      const isDataUrl = dataUrlType !== undefined
      const bytes = isDataUrl ? this.decode(file, head.length - base64.length) : this.readFrom(file, 0)
      return await use({ dataUrlType, bytes })
    } finally {
      await file.close()
    }
  }

  /** Reads the next piece while one is being used. */
  private async *readFrom(file: FileHandle, start: number): AsyncGenerator<Buffer> {
    let position = start
    let [memory, other] = this.pieces
    const readNext = () => {
      const reading = read(file, position, memory)
      reading.catch(() => {}) // nobody may ask for it any more
      return reading
    }
    let next = readNext()
    while (true) {
      const piece = await next
      if (piece.length === 0) return
      position += piece.length
      ;[memory, other] = [other, memory]
      next = readNext()
      yield piece
    }
  }

  /** Texts of other programs may have white space, after which letters are left over for the next piece. */
  private async *decode(file: FileHandle, start: number): AsyncGenerator<Uint8Array> {
    let rest = ''
    let isFilledUp = false
    for await (const piece of this.readFrom(file, start)) {
      let text = rest + piece.toString('latin1')
      let bytes = this.decodeBase64(wholeOf(text))
      if (!bytes) {
        text = text.replace(/\s+/g, '')
        bytes = this.decodeBase64(wholeOf(text))
      }
      if (!bytes || (isFilledUp && text.trim())) throw new UnreadableBlob('The stored file is damaged')
      yield bytes
      rest = text.slice(wholeOf(text).length)
      isFilledUp ||= text.endsWith('=') // which only the end may be
    }
    const bytes = this.decodeBase64(rest)
    if (!bytes) throw new UnreadableBlob('The stored file is damaged')
    if (rest) yield bytes
  }

  /** Null where a letter stands for nothing: the platform passes over those. */
  private decodeBase64(text: string): Uint8Array | null {
    const filling = text.endsWith('==') ? 2 : text.endsWith('=') ? 1 : 0
    const length = this.decoded.write(text, 'base64')
    return length === Math.floor(((text.length - filling) * 3) / 4) ? this.decoded.subarray(0, length) : null
  }
}

async function read(file: FileHandle, position: number, memory: Buffer): Promise<Buffer> {
  const { bytesRead } = await file.read(memory, 0, memory.length, position).catch(failToRead)
  return memory.subarray(0, bytesRead)
}

function failToRead(error: NodeJS.ErrnoException): never {
  if (error.code === 'ENOENT') throw new UnreadableBlob('Managed resource is missing from blob storage')
  throw new UnreadableBlob(error.message, { cause: error })
}

const wholeOf = (text: string) => text.slice(0, text.length - (text.length % 4))
