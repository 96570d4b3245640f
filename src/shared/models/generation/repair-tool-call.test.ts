/*
 * Feeds damaged tool arguments to the repair hook and compares the whole call that comes back, or
 * null where nothing may be mended.
 */
import { expect, test } from 'vitest'
import { repairToolCallJson } from './repair-tool-call'

// In the first case the fence goes, then the commas before "]" and "}", and JSON.stringify drops
// the blanks. In the list that was cut off the depth never returns to 0, so no candidate gives an
// object.
test.each([
  ['a fenced object with a comma too many', '```json\n{"a": [1, 2,],}\n```', '{"a":[1,2]}'],
  ['a fence without a language', '```\n{"a":1}\n```', '{"a":1}'],
  ['an object in prose', 'I will call {"path":"a.txt"} now.', '{"path":"a.txt"}'],
  ['text after the object', '{"a":1} Done!', '{"a":1}'],
  ['brackets in strings', '{"text":"} ] \\" {","n":1,}', '{"text":"} ] \\" {","n":1}'],
  ['commas in strings, which stay', '{"code":"f({a: 1, })",}', '{"code":"f({a: 1, })"}'],

  // What was cut off would run with half a command.
  ['a string cut off', '{"cmd":"rm -rf build/ca', null],
  ['a string cut off behind a bracket', '{"cmd":"echo {a,b} && rm -rf build/ca', null],
  ['a list cut off behind a whole entry', '{"files":[{"path":"a"},{"path":"b"}', null],
  ['a fence cut off', '```json\n{"path":"a.txt","content":"one', null],
  // The rest of such text could be read, but without the value that matters.
  ['values that are no JSON', '{"force": True, "path": "a"}', null],
  ['a list', '[{"a":1},{"b":2}]', null],
  ['a word', 'null', null],
  ['nothing', '', null],
])('%s', async (_, input, repaired) => {
  // The id and the tool's name must come through unchanged.
  const toolCall = { toolCallId: '1', toolName: 'write', input }
  expect(await repairToolCallJson({ toolCall })).toEqual(repaired === null ? null : { ...toolCall, input: repaired })
})
