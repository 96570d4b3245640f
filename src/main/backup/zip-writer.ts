import { pipeline } from 'node:stream/promises'
import { crc32, createDeflateRaw } from 'node:zlib'

type Bytes = AsyncIterable<Uint8Array> | Iterable<Uint8Array>

interface Entry {
  name: Buffer
  start: number
  /** What the header in front of the entry and the directory at the end have in common. */
  description: Buffer
}

interface WritableFile {
  write(bytes: Uint8Array, offset: number, length: number, position: number): Promise<{ bytesWritten: number }>
  truncate(length: number): Promise<void>
}

const STORED = 0
const DEFLATED = 8
const VERSION = 20
const VERSION_OF_LARGE_ARCHIVES = 45
const NAMES_ARE_UTF8 = 0x800
const MAX_16_BITS = 0xffff
const MAX_32_BITS = 0xffffffff

/**
 * Writes a ZIP archive into an empty file. Each entry has its sizes in front, so it can be read from the first byte to
 * the last.
 */
export class ZipWriter {
  private readonly entries: Entry[] = []
  private readonly time: Buffer
  private position = 0

  constructor(
    private readonly file: WritableFile,
    date = new Date(),
  ) {
    this.time = describeTime(date)
  }

  /** An entry that fails leaves nothing in the archive. */
  async add(
    path: string,
    bytes: Bytes,
    { isPacked, signal }: { isPacked: boolean; signal: AbortSignal },
  ): Promise<void> {
    const name = Buffer.from(path)
    const start = this.position
    let checksum = 0
    let size = 0
    async function* measure() {
      for await (const piece of bytes) {
        checksum = crc32(piece, checksum)
        size += piece.length
        yield isPacked ? Buffer.from(piece) : piece // packing takes place while the next one is made
      }
    }
    const append = async (pieces: AsyncIterable<Uint8Array>) => {
      for await (const piece of pieces) await this.append(piece)
    }
    try {
      this.position += 30 + name.length
      const content = this.position
      if (isPacked) await pipeline(measure, createDeflateRaw({ chunkSize: 256 * 1024 }), append, { signal })
      else await pipeline(measure, append, { signal })

      const method = isPacked ? DEFLATED : STORED
      const description = Buffer.concat([
        numbers([2, VERSION], [2, NAMES_ARE_UTF8], [2, method]),
        this.time,
        numbers([4, checksum], [4, this.position - content], [4, size], [2, name.length], [2, 0]),
      ])
      await this.writeAt(start, Buffer.concat([numbers([4, 0x04034b50]), description, name]))
      this.entries.push({ name, start, description })
    } catch (error) {
      this.position = start
      throw error
    }
  }

  /** Takes the latest entry out again. */
  removeLast(): void {
    this.position = this.entries.pop()?.start ?? 0
  }

  async finish(): Promise<void> {
    const start = this.position
    const count = this.entries.length
    const directory = this.entries.flatMap(entry => [
      numbers([4, 0x02014b50], [2, VERSION]),
      entry.description,
      numbers([2, 0], [2, 0], [2, 0], [4, 0], [4, entry.start]),
      entry.name,
    ])
    await this.append(Buffer.concat(directory))
    const size = this.position - start
    if (count >= MAX_16_BITS) await this.append(describeManyEntries(count, size, start))
    const shownCount = Math.min(count, MAX_16_BITS)
    await this.append(
      numbers([4, 0x06054b50], [2, 0], [2, 0], [2, shownCount], [2, shownCount], [4, size], [4, start], [2, 0]),
    )
    await this.file.truncate(this.position) // an entry that was taken out may have been longer than all after it
  }

  private async append(bytes: Uint8Array): Promise<void> {
    if (this.position + bytes.length > MAX_32_BITS) throw new Error('The archive would be larger than 4 GB')
    await this.writeAt(this.position, bytes)
    this.position += bytes.length
  }

  private async writeAt(position: number, bytes: Uint8Array): Promise<void> {
    for (let written = 0; written < bytes.length; ) {
      const { bytesWritten } = await this.file.write(bytes, written, bytes.length - written, position + written)
      written += bytesWritten
    }
  }
}

/** The usual end has 16 bits for the number of entries; programs that see them all set look here. */
function describeManyEntries(count: number, size: number, start: number): Buffer {
  const version = VERSION_OF_LARGE_ARCHIVES
  return Buffer.concat([
    numbers([4, 0x06064b50], [8, 44], [2, version], [2, version], [4, 0], [4, 0], [8, count], [8, count], [8, size]),
    numbers([8, start]),
    numbers([4, 0x07064b50], [4, 0], [8, start + size], [4, 1]),
  ])
}

/** In the form of the first personal computers: local time, to two seconds. */
function describeTime(date: Date): Buffer {
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1)
  const day = (Math.max(date.getFullYear() - 1980, 0) << 9) | ((date.getMonth() + 1) << 5) | date.getDate()
  return numbers([2, time], [2, day])
}

/** Each with the number of bytes that it takes. */
function numbers(...values: [length: 2 | 4 | 8, value: number][]): Buffer {
  return Buffer.concat(
    values.map(([length, value]) => {
      const bytes = Buffer.alloc(length)
      bytes.writeUIntLE(value, 0, Math.min(length, 6))
      return bytes
    }),
  )
}
