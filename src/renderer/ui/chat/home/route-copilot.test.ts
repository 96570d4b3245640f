/*
 * Checks that copilots read from an address are marked as told by others, that unusable text
 * yields undefined, and that a written-out copilot survives the way there and back.
 */
import { expect, test } from 'vitest'
import { readRouteCopilot, toRouteSearch } from './route-copilot'

/**
 * The quotation marks and the line break have to survive the JSON.
 */
const copilot = { id: 'c1', name: 'Poet', prompt: 'Answer in "verse".\n' }
/** Anybody can have made the link. */
const ofOthers = { ...copilot, isToldByOthers: true }

test.each([
  ['a copilot', JSON.stringify({ ...copilot, starred: true }), { ...ofOthers, starred: true }],
  ['one that calls itself ours', JSON.stringify({ ...copilot, isToldByOthers: false }), ofOthers],
  ['one with a broken picture', JSON.stringify({ ...copilot, picUrl: 5, avatar: 'x' }), ofOthers],
  ['null', 'null', undefined],
  ['a number', '5', undefined],
  ['no JSON', '{', undefined],
  ['no prompt', '{"id":"c1"}', undefined],
  ['more than any copilot needs', JSON.stringify({ ...copilot, more: 'x'.repeat(200_000) }), undefined],
])('an address with %s', (_, text, expected) => {
  // A false mark in the text is overridden, and broken picture fields are dropped without losing
  // the copilot.
  expect(readRouteCopilot(text)).toEqual(expected)
})

test('a published copilot arrives in its chat whole, one of people’s own by its name', () => {
  expect(toRouteSearch(copilot)).toEqual({ copilotId: 'c1' })
  const search = toRouteSearch(ofOthers)
  // The `in` check narrows the union; a bare id would give false and fail the comparison.
  expect('copilot' in search && readRouteCopilot(search.copilot)).toEqual(ofOthers)
})
