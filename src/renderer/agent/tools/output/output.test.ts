/*
 * Fixes the wording in which tool results reach a model, and the limits on their length and on a
 * command's running time. Table rows pair a formatter with a raw output and the exact text
 * expected, so a changed blank line or label fails here.
 */
import { expect, test } from 'vitest'
import { normalizedTimeout, truncateOutput, truncateToBudget } from './bounds'
import {
  contentOrErrorText,
  formatArrayOutput,
  formatDownloadOutput,
  formatMemoryOutput,
  toTextModelOutput,
} from './model-output'

test.each([
  [contentOrErrorText, 'as it is', 'as it is'],
  [contentOrErrorText, { error: 'boom', errorCode: 'E1' }, 'Error code: E1\n\nError: boom'],
  [contentOrErrorText, { error: 'boom', content: 'x' }, 'Error: boom'],
  [contentOrErrorText, { content: 'text' }, 'text'],
  [contentOrErrorText, undefined, 'undefined'],
  [formatMemoryOutput, { message: 'Saved.' }, 'Saved.'],
  [formatMemoryOutput, [1], '[1]'],
  [
    formatDownloadOutput,
    { display_name: 'a.csv', file_path: '/a.csv' },
    'Status: download ready\nName: a.csv\nPath: /a.csv',
  ],
  [formatDownloadOutput, { display_name: 'a.csv', file_path: '/a.csv', error: 'gone' }, 'Error: gone'],
])('%o reads %j', (format, output, text) => expect(format(output)).toBe(text))

test('a list is told item by item, and an empty one says so', () => {
  const format = (output: unknown) => formatArrayOutput(output, (item, index) => `${index}: ${item.x}`)
  // A string item skips the callback but still takes up an index, so the record after it is told
  // as number 1.
  expect(format(['a', { x: 1 }])).toBe('a\n\n1: 1')
  expect(format([])).toBe('No results found.')
  expect(format({ error: 'boom' })).toBe('Error: boom')
})

test('a model never gets an empty result', () => {
  const output = { output: '' }
  expect(toTextModelOutput(() => ' \n')(output).value).toBe('[Tool returned no output.]')
  expect(toTextModelOutput(() => '', { emptyFallback: 'Directory is empty.' })(output).value).toBe(
    'Directory is empty.',
  )
})

test('long texts keep their beginning and their end', () => {
  const text = `${'a'.repeat(25_000)}-${'b'.repeat(25_000)}`
  // Of the 50,001 characters, 25,000 stay at each end; only the hyphen falls out, hence the count
  // of 1.
  expect(truncateOutput(text)).toBe(
    `${'a'.repeat(25_000)}\n\n... [truncated 1 characters] ...\n\n${'b'.repeat(25_000)}`,
  )
  expect(truncateOutput('abc', 1)).toBe('\n\n... [truncated 2 characters] ...\n\n')
  // Whatever marks the cut counts towards this budget, whereas truncateOutput adds its marker on
  // top of the kept text.
  for (const budget of [0, 1, 20, 57, 58, 59, 60, 99])
    expect(truncateToBudget('x'.repeat(100), budget)).toHaveLength(budget)
  expect(truncateToBudget('x'.repeat(100), 100)).toBe('x'.repeat(100))
})

test('a command has two minutes at most', () => {
  // Left out gives the default, 500,000 is capped, and fractions are dropped.
  expect([undefined, 500_000, 1500.7].map(normalizedTimeout)).toEqual([120_000, 120_000, 1500])
  // Numeric strings are not converted, and null is refused although undefined is accepted.
  for (const timeout of [0, -1, Number.NaN, '5', null]) expect(() => normalizedTimeout(timeout)).toThrow('positive')
})
