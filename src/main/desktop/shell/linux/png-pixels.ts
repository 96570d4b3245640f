/*
 * Turns a PNG file into bare pixels: the header is checked, the data chunks are joined and
 * inflated, the line filters undone, and alpha is moved to the front. Anything but 8-bit colours
 * with alpha, not interlaced, is refused with an error.
 */
import { inflateSync } from 'node:zlib'

export interface Pixels {
  width: number
  height: number
  /** Four bytes a pixel: alpha, red, green, blue. */
  argb: Buffer
}

/** Reads a PNG file of 8-bit colours with alpha, as the program's own icons are. */
export function readPngPixels(png: Buffer): Pixels {
  // The header chunk comes first: 8 bytes of signature, 4 of length and 4 of name put the width at
  // 16.
  const width = png.readUInt32BE(16)
  const height = png.readUInt32BE(20)
  const [depth, colours, , , interlaced] = png.subarray(24)
  if (depth !== 8 || colours !== 6 || interlaced) throw new Error('Not a plain PNG of 8-bit colours with alpha')

  const packed: Buffer[] = []
  // The 12 bytes are length, name and checksum, which the length itself leaves out.
  for (let chunk = 8; chunk < png.length; chunk += png.readUInt32BE(chunk) + 12) {
    if (png.toString('latin1', chunk + 4, chunk + 8) !== 'IDAT') continue
    packed.push(png.subarray(chunk + 8, chunk + 8 + png.readUInt32BE(chunk)))
  }
  return { width, height, argb: toArgb(unfilter(inflateSync(Buffer.concat(packed)), width * 4, height)) }
}

/** Each line begins with the number of the filter that it was written with. */
function unfilter(lines: Buffer, length: number, height: number): Buffer {
  const plain = Buffer.alloc(length * height)
  for (let y = 0; y < height; y++) {
    const filter = lines.readUInt8(y * (length + 1))
    for (let x = 0; x < length; x++) {
      const at = y * length + x
      const left = x < 4 ? 0 : plain.readUInt8(at - 4)
      const up = y < 1 ? 0 : plain.readUInt8(at - length)
      const corner = x < 4 || y < 1 ? 0 : plain.readUInt8(at - length - 4)
      // Works on bytes already restored, so lines and bytes must be taken in order.
      const guess = [0, left, up, (left + up) >> 1, paeth(left, up, corner)][filter] ?? 0
      // The y + 1 skips the filter bytes up to this line. The buffer keeps the low eight bits: 250
      // + 10 gives 4.
      plain[at] = lines.readUInt8(at + y + 1) + guess
    }
  }
  return plain
}

/**
 * Picks the neighbour nearest to left + up - corner. For 10, 20 and 12 the sum is 18, so up wins
 * with a distance of 2.
 */
function paeth(left: number, up: number, corner: number): number {
  const sum = left + up - corner
  const [toLeft, toUp, toCorner] = [Math.abs(sum - left), Math.abs(sum - up), Math.abs(sum - corner)]
  if (toLeft <= toUp && toLeft <= toCorner) return left
  return toUp <= toCorner ? up : corner
}

function toArgb(rgba: Buffer): Buffer {
  const argb = Buffer.alloc(rgba.length)
  for (let at = 0; at < rgba.length; at += 4)
    argb.writeUInt32BE(((rgba.readUInt32BE(at) >>> 8) | (rgba.readUInt8(at + 3) << 24)) >>> 0, at)
  return argb
}
