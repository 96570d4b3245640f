/*
 * Checks how answers of a server are turned into what a model reads, first by kind of answer, then
 * by size. Only `toModelOutput` is called, with plain objects in the shape of protocol results, so
 * no server or client is needed.
 */
import { expect, test } from 'vitest'
import { EMPTY_TOOL_OUTPUT_TEXT } from '../tools/output/model-output'
import { toModelOutput } from './client-tools'

const text = (value: string) => ({ type: 'text', text: value })
/**
 * A kind without a form of its own, which must arrive as JSON text and not be dropped.
 */
const link = { type: 'resource_link', uri: 'file:///a' }

test.each([
  ['what is no result of a server', 5, { type: 'json', value: 5 }],
  ['structured content alone', { content: [], structuredContent: { a: 1 } }, { type: 'json', value: { a: 1 } }],
  [
    'texts, pictures and others',
    { content: [text('a'), { type: 'image', data: 'AA', mimeType: 'image/png' }, link], structuredContent: { a: 1 } },
    {
      type: 'content',
      value: [text('a'), { type: 'image-data', data: 'AA', mediaType: 'image/png' }, text(JSON.stringify(link))],
    },
  ],
  ['nothing, which services refuse', { content: [] }, { type: 'content', value: [text(EMPTY_TOOL_OUTPUT_TEXT)] }],
  ['an empty text', { content: [text(' ')] }, { type: 'content', value: [text(EMPTY_TOOL_OUTPUT_TEXT)] }],
])('a model reads %s', (_, output, expected) => expect(toModelOutput({ output })).toEqual(expected))

const picture = { type: 'image', data: 'AA', mimeType: 'image/png' }
// The limit has to hold for the sum: 90,000 texts of "a line" are short one by one but come to
// some 630,000 characters with their line breaks.
test.each([
  ['one text', { content: [text(`first${'x'.repeat(9e6)}last`), picture] }],
  ['many texts', { content: [text('first'), ...Array(9e4).fill(text('a line')), picture, text('last')] }],
  ['a record', { content: [], structuredContent: { a: 'first', b: 'x'.repeat(9e6), c: 'last' } }],
])('of an answer that would fill the conversation it reads beginning and end: %s', (_, output) => {
  const told = JSON.stringify(toModelOutput({ output }))
  expect(told.length).toBeLessThan(60_000)
  for (const part of [/first/, /truncated \d+ characters/, /last/]) expect(told).toMatch(part)
  // Cutting texts must not cost the picture. The record has none, so there both sides are false.
  expect(told.includes('image-data')).toBe(JSON.stringify(output).includes('image/png'))
})
