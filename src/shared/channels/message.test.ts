import { expect, test } from 'vitest'
import { decode, encode } from './message'

const crossing = (result: unknown) => decode(encode({ id: 1, result })) as { result: unknown }

test.each([
  ['texts', 'Zoë 日本 🙂\0'],
  ['records without bytes', { list: [1, null, false], deep: { a: [] } }],
  ['bytes alone', new Uint8Array([1, 0, 255])],
  [
    'bytes beside and below other values',
    { name: 'x', files: [{ bytes: new Uint8Array([7]) }, null, new Uint8Array(0)] },
  ],
  ['a record that looks like the frame’s own', { places: [{ path: ['a'], length: 1 }], bytes: new Uint8Array([1, 2]) }],
])('%s cross unchanged', (_, value) => expect(crossing(value).result).toEqual(value))

test('every kind of byte array arrives as its own bytes, not the whole memory that it is a view of', () => {
  const memory = new Uint8Array([9, 1, 2, 9]).buffer
  const { result } = crossing([memory, new DataView(memory, 1, 2), Buffer.from('ab')])
  expect(result).toEqual([new Uint8Array([9, 1, 2, 9]), new Uint8Array([1, 2]), new Uint8Array([97, 98])])
  expect((result as Uint8Array[])[1]?.buffer.byteLength).toBe(2)
})

test('encoding leaves the message as it was', () => {
  const value = { deep: { bytes: new Uint8Array([1]) } }
  encode({ id: 1, result: value })
  expect(value.deep.bytes).toEqual(new Uint8Array([1]))
})

test('a frame cannot reach what the message does not hold', () => {
  const head = new TextEncoder().encode('{"message":{},"places":[{"path":["__proto__","harmed"],"length":0}]}')
  const frame = new Uint8Array([0, 0, 0, head.length, ...head])
  expect(() => decode(frame)).toThrow()
  expect('harmed' in {}).toBe(false)
})
