import { expect, test } from 'vitest'
import { readRouteCopilot } from './route-copilot'

const copilot = { id: 'c1', name: 'Poet', prompt: 'Answer in verse.' }

test.each([
  ['a copilot', JSON.stringify({ ...copilot, starred: true }), { ...copilot, starred: true }],
  ['one with a broken picture', JSON.stringify({ ...copilot, picUrl: 5, avatar: 'x' }), copilot],
  ['null', 'null', undefined],
  ['a number', '5', undefined],
  ['no JSON', '{', undefined],
  ['no prompt', '{"id":"c1"}', undefined],
  ['more than any copilot needs', JSON.stringify({ ...copilot, more: 'x'.repeat(100_000) }), undefined],
])('an address with %s', (_, text, expected) => {
  expect(readRouteCopilot(text)).toEqual(expected)
})
