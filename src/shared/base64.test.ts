import { expect, test } from 'vitest'
import { encodeBase64 } from './base64'

test.each([0, 1, 2, 3, 49_151, 49_152, 100_000])('encodes %i bytes as the platform does', length => {
  const bytes = Uint8Array.from({ length }, (_, index) => (index * 31) % 256)
  expect(encodeBase64(bytes)).toBe(Buffer.from(bytes).toString('base64'))
})
