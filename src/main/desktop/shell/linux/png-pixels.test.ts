/*
 * Checks the PNG reader against a small image built by hand, whose lines use all five filters, and
 * against a real icon file. Expected bytes are in the order alpha, red, green, blue.
 */
import { readFileSync } from 'node:fs'
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { readPngPixels } from './png-pixels'

test('reads every filter that a line can be written with', () => {
  // Five lines of one colour each, written with the filters 0 to 4.
  const lines = [
    [0, 1, 2, 3, 4, 5, 6, 7, 8],
    [1, 10, 20, 30, 40, 1, 1, 1, 1],
    [2, 1, 1, 1, 1, 1, 1, 1, 1],
    [3, 10, 10, 10, 10, 10, 10, 10, 10],
    [4, 1, 1, 1, 1, 1, 1, 1, 1],
  ]
  // In the fourth line the first byte is 10 plus half of 0 + 11, rounded down: 15. A pixel further
  // it is 10 plus half of 15 + 12: 23.
  const { width, height, argb } = readPngPixels(png(2, 5, lines.flat()))
  expect([width, height]).toEqual([2, 5])
  expect([...argb]).toEqual([
    ...[4, 1, 2, 3, 8, 5, 6, 7],
    ...[40, 10, 20, 30, 41, 11, 21, 31],
    ...[41, 11, 21, 31, 42, 12, 22, 32],
    ...[30, 15, 20, 25, 46, 23, 31, 38],
    ...[31, 16, 21, 26, 47, 24, 32, 39],
  ])
})

test('reads the program’s own icon, which is white in the middle of the P and clear in the corner', () => {
  const { width, argb } = readPngPixels(readFileSync('assets/icon.png'))
  const pixel = (x: number, y: number) => argb.readUInt32BE((y * width + x) * 4)
  expect(pixel(0, 0) >>> 24).toBe(0)
  expect(pixel(Math.round(width * 0.34), Math.round(width * 0.5))).toBe(0xffffffff)
})

/**
 * Signature and checksums stay zero, which works only because the reader looks at neither.
 */
function png(width: number, height: number, lines: number[]): Buffer {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Eight bits, colour type 6 (with alpha), then compression, filter method and no interlacing.
  header.set([8, 6, 0, 0, 0], 8)
  const chunk = (name: string, data: Buffer) => {
    const length = Buffer.alloc(4)
    length.writeUInt32BE(data.length)
    return Buffer.concat([length, Buffer.from(name), data, Buffer.alloc(4)])
  }
  return Buffer.concat([Buffer.alloc(8), chunk('IHDR', header), chunk('IDAT', deflateSync(Buffer.from(lines)))])
}
