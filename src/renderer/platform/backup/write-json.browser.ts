import { expect, test } from 'vitest'
import { writeJson } from './write-json'

const messages = [
  { id: 'a', text: '"messages":[]' },
  { id: 'b', messages: [{ id: 'c' }] },
]

test.each([
  [{ name: 'Chat', messages, threads: [{ messages: [] }, { messages }], last: 1 }],
  [{ messages: ['a text', null], other: { messages: 'none' }, missing: undefined }],
  [[1, null, 'ä']],
])('writes %j as the platform does', async value => {
  expect(await (await writeJson(value)).text()).toBe(JSON.stringify(value))
})
