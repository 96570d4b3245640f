// How large a picture is, read from its header: a small file can hold a picture that fills the memory, so nothing is
// decoded before its size is known.

export interface ImageBounds {
  maxWidth: number
  maxHeight: number
  /** The most that is drawn at once. */
  maxPixels: number
}

/** Nothing for a damaged file. */
export function readRasterImageBounds(bytes: Uint8Array, mediaType: string): ImageBounds | undefined {
  // A type without a reader gives undefined, just as a damaged header does.
  const read = READERS.get(mediaType)
  try {
    // The offset matters when the bytes are a view into a larger buffer: without it, reading would
    // start at the buffer's beginning.
    return read?.(new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength))
  } catch (error) {
    if (error instanceof RangeError) return undefined // The header goes on behind the end of the file.
    throw error
  }
}

type Reader = (data: DataView) => ImageBounds | undefined

const READERS: ReadonlyMap<string, Reader> = new Map<string, Reader>([
  ['image/png', readPng],
  ['image/jpeg', readJpeg],
  ['image/gif', readGif],
  ['image/bmp', readBmp],
  ['image/webp', readWebp],
])

function toBounds(width: number, height: number): ImageBounds | undefined {
  // A side of 0 counts as damage, so whoever gets bounds can rely on positive sides.
  return width > 0 && height > 0 ? { maxWidth: width, maxHeight: height, maxPixels: width * height } : undefined
}

const readText = (data: DataView, start: number, end: number) =>
  String.fromCharCode(...Array.from({ length: end - start }, (_, index) => data.getUint8(start + index)))

function readPng(data: DataView) {
  // The signature takes 8 bytes, the first chunk's length and name 8 more, so the width stands at
  // 16 and the height at 20, highest byte first.
  return readText(data, 0, 4) === '\x89PNG' ? toBounds(data.getUint32(16), data.getUint32(20)) : undefined
}

function readBmp(data: DataView) {
  // A negative height stands for rows from top to bottom.
  return readText(data, 0, 2) === 'BM'
    ? toBounds(Math.abs(data.getInt32(18, true)), Math.abs(data.getInt32(22, true)))
    : undefined
}

// JPEG

const isFrame = (marker: number) => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)
/**
 * These markers stand alone; reading a length after one would take the next marker for a number.
 */
const hasNoLength = (marker: number) => marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)

function readJpeg(data: DataView) {
  if (data.getUint16(0) !== 0xffd8) return undefined
  for (let position = 2; ; ) {
    // Passes the 0xff that opens a marker together with any filling bytes before it.
    while (data.getUint8(position) === 0xff) position++
    const marker = data.getUint8(position++)
    if (marker === 0xd9 || marker === 0xda) return undefined // the picture itself begins, or the file ends
    if (hasNoLength(marker)) continue
    // The length counts its own two bytes, so adding it to the position leads to the next marker,
    // and less than 2 is damage.
    const length = data.getUint16(position)
    if (length < 2 || position + length > data.byteLength) return undefined
    // After the length and one byte of precision comes the height, then the width.
    if (isFrame(marker)) return toBounds(data.getUint16(position + 5), data.getUint16(position + 3))
    position += length
  }
}

// GIF

const colourTableSize = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)

/** Frames may be larger than the canvas, so all of them count. */
function readGif(data: DataView) {
  const bounds = readText(data, 0, 3) === 'GIF' ? toBounds(data.getUint16(6, true), data.getUint16(8, true)) : undefined
  if (!bounds) return undefined
  // Header and canvas description take 13 bytes, and a colour table may follow: flags of 0x81 mean
  // 3 × 2², so 12 bytes.
  for (let position = 13 + colourTableSize(data.getUint8(10)); ; ) {
    const block = data.getUint8(position)
    // Only the end mark yields a result. A file cut off earlier runs into the RangeError and gives
    // nothing, as frames might be lacking.
    if (block === 0x3b) return bounds
    if (block === 0x21) position = skipGifSubBlocks(data, position + 2)
    else if (block === 0x2c) {
      const [left, top, width, height] = [1, 3, 5, 7].map(offset => data.getUint16(position + offset, true))
      const frame = toBounds(width ?? 0, height ?? 0)
      if (!frame) return undefined
      bounds.maxWidth = Math.max(bounds.maxWidth, (left ?? 0) + frame.maxWidth)
      bounds.maxHeight = Math.max(bounds.maxHeight, (top ?? 0) + frame.maxHeight)
      // The common area counts too: a frame of 100 × 100 at 50, 50 on a canvas of 100 × 100 needs
      // 150 × 150, more than either alone.
      bounds.maxPixels = Math.max(bounds.maxPixels, frame.maxPixels, bounds.maxWidth * bounds.maxHeight)
      // Ten bytes describe the frame and one gives the code size; its own colour table lies
      // between them.
      position = skipGifSubBlocks(data, position + 11 + colourTableSize(data.getUint8(position + 9)))
    } else return undefined
  }
}

function skipGifSubBlocks(data: DataView, start: number): number {
  let position = start
  // Each block starts with its size, and a size of 0 ends the row; the return steps over that 0.
  for (let size = data.getUint8(position); size > 0; size = data.getUint8(position)) position += size + 1
  return position + 1
}

// WebP

function readWebp(data: DataView) {
  if (readText(data, 0, 4) !== 'RIFF' || readText(data, 8, 12) !== 'WEBP') return undefined
  switch (readText(data, 12, 16)) {
    case 'VP8X':
      // Sides are stored less one, so 16,383 means 16,384.
      return toBounds(1 + readUint24(data, 24), 1 + readUint24(data, 27))
    case 'VP8L': {
      // Two sides of 14 bits, each less one: 99 + (49 << 14) reads as 100 × 50.
      const bits = data.getUint32(21, true)
      return data.getUint8(20) === 0x2f ? toBounds(1 + (bits & 0x3fff), 1 + ((bits >>> 14) & 0x3fff)) : undefined
    }
    case 'VP8 ':
      // The upper two bits of each side hold a scaling hint and are masked off.
      return readText(data, 23, 26) === '\x9d\x01\x2a'
        ? toBounds(data.getUint16(26, true) & 0x3fff, data.getUint16(28, true) & 0x3fff)
        : undefined
    default:
      return undefined
  }
}

const readUint24 = (data: DataView, position: number) =>
  data.getUint16(position, true) + data.getUint8(position + 2) * 0x1_0000
