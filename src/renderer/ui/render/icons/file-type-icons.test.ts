/*
 * Decodes the exported base64 addresses and reads width, height and colour type straight from the
 * PNG header, so no image decoder is needed.
 */
import { expect, test } from 'vitest'
import * as icons from './file-type-icons'

test('every picture is a PNG of 48 × 48 pixels that lets the surface below it through', () => {
  for (const [name, address] of Object.entries(icons)) {
    const [head, data = ''] = address.split(',')
    const png = Buffer.from(data, 'base64')
    // The header chunk holds the width at byte 16, the height at 20 and the colour type at 25,
    // where 6 means RGB with alpha.
    const [width, height, channels] = [png.readUInt32BE(16), png.readUInt32BE(20), png[25]]
    expect([name, head, width, height, channels]).toEqual([name, 'data:image/png;base64', 48, 48, 6])
  }
})
