/*
 * Checks what toolInput accepts from a model and the exact message it refuses with. Types, choices
 * and required fields are enforced; ranges and unknown fields are not.
 */
import { expect, test } from 'vitest'
import { toolInput } from './tool-input'

/**
 * Only path is required, so the other fields show how optional ones are treated.
 */
const input = toolInput<{ path: string; limit?: number; edits?: { old: string }[]; order?: 'up' | 'down' }>(
  {
    path: { type: 'string' },
    limit: { type: 'integer', minimum: 1, maximum: 500 },
    edits: { type: 'array', items: { type: 'object', properties: { old: { type: 'string' } }, required: ['old'] } },
    order: { type: 'string', enum: ['up', 'down'] },
  },
  ['path'],
)

// The 900 stays as it is despite the maximum of 500: validation does not clamp it.
test.each([
  ['a number out of range', { path: 'a', limit: 900 }, { path: 'a', limit: 900 }],
  ['null for what is left out', { path: 'a', limit: null }, { path: 'a' }],
  ['a field that nobody knows', { path: 'a', more: 1 }, { path: 'a', more: 1 }],
])('lets %s through', async (_, asked, value) => {
  expect(await input.validate?.(asked)).toEqual({ success: true, value })
})

test.each([
  ['no object', 'a', 'input must be of type object'],
  ['a missing field', {}, 'input.path is missing'],
  ['null for a field that has to be there', { path: null }, 'input.path is missing'],
  ['a wrong type', { path: 'a', limit: '5' }, 'input.limit must be of type integer'],
  [
    'a wrong type deep inside',
    { path: 'a', edits: [{ old: 'x' }, { old: 1 }] },
    'input.edits[1].old must be of type string',
  ],
  ['an unknown choice', { path: 'a', order: 'left' }, 'input.order must be one of up, down'],
])('refuses %s', async (_, asked, message) => {
  // The message names the path to the wrong value, counting array items from 0.
  expect(await input.validate?.(asked)).toMatchObject({ success: false, error: { message } })
})
