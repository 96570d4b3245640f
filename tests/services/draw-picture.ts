import { crc32, deflateSync } from 'node:zlib'

/** A picture that can be told from others: colours that only this text has, one running into the other. As base64 PNG. */
export function drawPicture(text: string, width = 480, height = width): string {
  let hash = 0x811c9dc5
  for (const unit of text) hash = Math.imul(hash ^ (unit.codePointAt(0) ?? 0), 0x01000193)
  const corner = (shift: number) => [0, 8, 16].map(bits => 40 + (((hash >>> bits) + shift * 71) & 0xff) * 0.8)
  const [from, to] = [corner(0), corner(1)]

  const rows = Buffer.alloc((width * 3 + 1) * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const far = (x / width + y / height) / 2
      for (const [channel, start] of from.entries()) {
        rows[y * (width * 3 + 1) + 1 + x * 3 + channel] = start + ((to[channel] ?? 0) - start) * far
      }
    }
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width, 0)
  head.writeUInt32BE(height, 4)
  head.set([8, 2, 0, 0, 0], 8) // a byte for each of three colours
  const parts = [chunk('IHDR', head), chunk('IDAT', deflateSync(rows)), chunk('IEND', Buffer.alloc(0))]
  return Buffer.concat([Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'), ...parts]).toString('base64')
}

function chunk(type: string, data: Buffer): Buffer {
  const content = Buffer.concat([Buffer.from(type), data])
  const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  check.writeUInt32BE(crc32(content))
  return Buffer.concat([length, content, check])
}
