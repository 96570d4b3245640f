import { type FileHandle, open } from 'node:fs/promises'
import { DATA_URL_BASE64_PATTERN } from '../../shared/backup/stored-blob'

const PIECE_LENGTH = 1024 * 1024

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

/** Hands over the content of a stored file piece by piece, as it may be longer than a text can be. */
export async function readStoredBlob<Result>(
  path: string,
  use: (blob: StoredBlob) => Promise<Result>,
): Promise<Result> {
  const file = await open(path).catch(failToRead)
  try {
    const pieces = readPieces(file)
    const { value: first } = await pieces.next()
    const [, dataUrlType, start = ''] = DATA_URL_BASE64_PATTERN.exec(first?.toString('latin1') ?? '') ?? []
    async function* readText() {
      if (first) yield first
      yield* pieces
    }
    return await use({ dataUrlType, bytes: dataUrlType === undefined ? readText() : decode(start, pieces) })
  } finally {
    await file.close()
  }
}

async function* readPieces(file: FileHandle): AsyncGenerator<Buffer, undefined> {
  while (true) {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(PIECE_LENGTH)).catch(failToRead)
    if (bytesRead === 0) return
    yield buffer.subarray(0, bytesRead)
  }
}

function failToRead(error: NodeJS.ErrnoException): never {
  if (error.code === 'ENOENT') throw new UnreadableBlob('Managed resource is missing from blob storage')
  throw new UnreadableBlob(error.message, { cause: error })
}

async function* decode(start: string, pieces: AsyncIterable<Buffer>): AsyncGenerator<Uint8Array> {
  let rest = start
  for await (const piece of pieces) {
    let text = rest + piece.toString('latin1')
    let bytes = decodeWhole(text.slice(0, endOfWhole(text)))
    if (!bytes) {
      text = withoutSpace(text)
      bytes = decodeWhole(text.slice(0, endOfWhole(text))) ?? failAsDamaged()
    }
    yield bytes
    rest = text.slice(endOfWhole(text))
  }
  yield decodeWhole(rest) ?? decodeWhole(withoutSpace(rest)) ?? failAsDamaged()
}

/** Some letters stay back, as only the end of all may be filled up. */
const endOfWhole = (text: string) => Math.max(text.length - (text.length % 4) - 4, 0)

const withoutSpace = (text: string) => text.replace(/\s+/g, '')

/** Null where a letter stands for nothing: the platform passes over those. */
function decodeWhole(base64: string): Uint8Array | null {
  const filling = base64.endsWith('==') ? 2 : base64.endsWith('=') ? 1 : 0
  const bytes = Buffer.from(base64, 'base64')
  return bytes.length === Math.floor(((base64.length - filling) * 3) / 4) ? bytes : null
}

function failAsDamaged(): never {
  throw new UnreadableBlob('The stored file is damaged')
}
