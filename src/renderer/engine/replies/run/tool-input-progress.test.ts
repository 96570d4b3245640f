/*
 * Checks the counting of lines and size with JSON that arrives in small pieces. A helper feeds the
 * pieces to a new counter, then asks once for the progress as if a given time had passed. The
 * cases cover which field counts for a tool, the fallback to size, and the thresholds below which
 * nothing is told.
 */
import { expect, test } from 'vitest'
import { ToolInputProgress } from './tool-input-progress'

const lines = (count: number) => Array.from({ length: count }, (_, line) => `line "${line}" \u{1f600}`).join('\n')

/** Cuts the JSON text at every third character, so that keys, escapes and line breaks are torn apart. */
function progressOf(toolName: string, input: unknown, { elapsed = 1000, missing = 0 } = {}) {
  // A string goes in as it stands, so that a case can give text that breaks off or isn't JSON.
  const json = typeof input === 'string' ? input : JSON.stringify(input)
  const progress = new ToolInputProgress()
  for (const piece of json.slice(0, json.length - missing).match(/.{1,3}/gs) ?? []) progress.append(piece)
  return progress.getProgress(toolName, elapsed)
}

const shown = (value: number) => ({ kind: 'lines', value })

// The edits give 13: 6 lines of the first new text, 7 of the second old text, nothing for the
// third.
test.each([
  ['a file', 'write_file', { path: 'a', content: lines(12) }, shown(12)],
  ['a short file, however large', 'write_file', { content: 'x'.repeat(5000) }, undefined],
  ['code behind a nested field of the same name', 'code_execution', { env: { code: 'x' }, code: lines(30) }, shown(30)],
  ['line breaks of every system', 'write_file', { content: '\r\n\r\r\n\n'.repeat(5) }, shown(21)],
  ['line breaks written as numbers', 'write_file', `{"content":"${'\\u000a'.repeat(10)}`, shown(11)],
  [
    'edits, each by its new text',
    'edit_file',
    { edits: [{ old_text: lines(50), new_text: lines(6) }, { old_text: lines(7) }, { other: 1 }] },
    shown(13),
  ],
  ['one edit without a list', 'sandbox_edit', { old_text: lines(3), new_text: lines(11) }, shown(11)],
  ['a file whose text has not begun', 'write_file', `{"path":"${'ä'.repeat(768)}`, { kind: 'size_kb', value: 1.5 }],
  ['any other tool', 'web_search', 'x'.repeat(1536), { kind: 'size_kb', value: 1.5 }],
  ['a small input', 'web_search', 'x'.repeat(900), undefined],
])('tells the progress of %s', (_, toolName, input, expected) => {
  expect(progressOf(toolName, input)).toEqual(expected)
})

test('tells it while the text grows, but not at once', () => {
  const input = { content: lines(20) }
  // Without its last 40 characters the JSON breaks off in the line numbered 17, the 18th from 0.
  expect(progressOf('write_file', input, { missing: 40 })).toEqual(shown(18))
  expect(progressOf('write_file', input, { elapsed: 700 })).toBeUndefined()
})
