/*
 * Checks what a model gets when it reads or searches the files and stored results of a chat by
 * key. A faked store and a faked local read sit behind one list of messages, and the tools are
 * built over the same `ChatTexts` that the last test pages through directly. Whether a key opens
 * depends on the messages as well as the store: a text that is stored, but that no message offers,
 * has to stay closed.
 */
import { expect, test, vi } from 'vitest'
import type { Message } from '../../../../shared/session/message'
import { platform } from '../../../platform/desktop/platform'
import { ChatTexts } from './chat-texts'
import { buildUploadedFileTools } from './uploaded-file-tools'

const stored: Record<string, string> = {
  mine: Array.from({ length: 600 }, (_, index) => (index % 40 ? `line ${index + 1}` : 'high tide')).join('\n'),
  short: 'a\nb',
  wide: 'x'.repeat(2500),
  empty: '',
  page: 'from the web',
  result: JSON.stringify({ stdout: 'first\nsecond\n', rest: '😀'.repeat(20_000) }),
  'another chat’s': 'secret',
  searched: 'secret',
}
const read = vi.fn(async (key: string) => stored[key] ?? null)
const local = vi.spyOn(platform, 'readLocalFileContent').mockImplementation(async path => `text of ${path}`)

const file = (storageKey: string, more = {}) => ({ id: storageKey, name: 'a', fileType: '', storageKey, ...more })
const messages: Message[] = [
  {
    id: '1',
    role: 'user',
    contentParts: [],
    files: [
      ...['mine', 'short', 'wide', 'empty', 'gone'].map(key => file(key)),
      file('searched', { ragMode: 'session-retrieval' }),
      file('', { localPath: '/home/ann/long.log' }),
    ],
    links: [{ id: 'l', url: '', title: '', storageKey: 'page' }],
  },
  {
    id: '2',
    role: 'assistant',
    contentParts: [{ type: 'tool-call', toolCallId: 'c', toolName: 't', state: 'result', resultStorageKey: 'result' }],
  },
]

const texts = new ChatTexts(messages, { read })
const { tools } = buildUploadedFileTools(texts)
async function ask(name: 'read_file' | 'search_file_content', input: object): Promise<string> {
  const { execute, toModelOutput } = tools[name] as any
  return toModelOutput({ output: await execute(input) }).value
}

test.each([
  [
    'mine',
    { lineOffset: 2, maxLines: 2 },
    '     3\tline 3\n     4\tline 4\n\n[596 more lines. Use lineOffset=4 to continue.]',
  ],
  ['short', { maxLines: 0 }, '     1\ta\n\n[1 more lines. Use lineOffset=1 to continue.]'],
  ['short', { lineOffset: 1000 }, 'File is empty.'],
  ['wide', {}, `     1\t${'x'.repeat(1997)}...`],
  ['page', {}, '     1\tfrom the web'],
  ['local:/home/ann/long.log', {}, '     1\ttext of /home/ann/long.log'],
])('a model reads %s with %j', async (fileKey, page, text) =>
  expect(await ask('read_file', { fileKey, ...page })).toBe(text),
)

test('a page has 200 lines, or 500 when more are asked for', async () => {
  expect(await ask('read_file', { fileKey: 'mine' })).toContain('[400 more lines.')
  expect(await ask('read_file', { fileKey: 'mine', maxLines: 900 })).toContain('[100 more lines.')
})

test.each(['another chat’s', 'searched', 'gone', 'local:/home/ann/.ssh/id_rsa', ''])(
  'the key %j opens nothing',
  async fileKey => {
    // The mocks are shared by all tests here, so calls from earlier ones would spoil the checks
    // below.
    read.mockClear()
    local.mockClear()
    for (const tool of ['read_file', 'search_file_content'] as const)
      expect(await ask(tool, { fileKey, query: 's' })).toContain('File not found or inaccessible')
    // `gone` is named by a message, so the store is asked and answers null. The other keys must be
    // turned down before any read.
    if (fileKey !== 'gone') expect(read).not.toHaveBeenCalled()
    expect(local).not.toHaveBeenCalled()
  },
)

test('matches come with the lines around them, ten at a time', async () => {
  const search = (more: object) => ask('search_file_content', { fileKey: 'mine', query: 'high tide', ...more })
  expect(await search({ maxResults: 2, beforeContextLines: 1, afterContextLines: 1 })).toBe(
    'Line 1:\nhigh tide\nline 2\n\nLine 41:\nline 40\nhigh tide\nline 42',
  )
  // Without `maxResults`, 10 of the 15 matches come back.
  expect((await search({})).match(/^Line/gm)).toHaveLength(10)
  expect(await search({ query: 'High' })).toBe('No matches found for "High".')
})

test('a stored result is read to its end, in pages that stay in the conversation', async () => {
  let whole = ''
  for (let start = 0; ; ) {
    const page = await texts.readPage('result', start, 500)
    if (!page?.lines.length) break
    expect(page.lines.join('\n').length).toBeLessThan(30_000)
    // Joined with nothing between, because the pieces keep their escaped breaks: the first ends in
    // a backslash and an n.
    whole += page.lines.join('')
    start += page.lines.length
  }
  expect(whole).toBe(stored.result)
  expect(await ask('read_file', { fileKey: 'result', maxLines: 2 })).toContain('first\\n\n     2\tsecond\\n')
})
