import { expect, test } from 'vitest'
import { writeJson } from './write-json'

const messages = [
  { id: 'a', text: '"messages":[]' },
  { id: 'b', messages: [{ id: 'c' }] },
]

test.each([
  [{ name: 'Chat', messages, threads: [{ messages: [] }, { messages }], last: 1 }],
  [{ messages: ['a text', null], other: { messages: 'none' }, missing: undefined }],
  [[1, null, 'ä'.repeat(500_000)]],
])('writes what the platform does', async value => {
  expect(await new Blob(await writeJson(value)).text()).toBe(JSON.stringify(value))
})
