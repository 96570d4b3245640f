import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { findAddress, holdsOutsideText } from './outside-texts'

const A = 'https://a.example/p.png?q=%C3%A9&x=1'
const say = (role: Message['role'], text: string, more: Partial<Message> = {}): Message => ({
  id: crypto.randomUUID(),
  role,
  contentParts: [{ type: 'text', text }],
  ...more,
})
const show = say('assistant', `![a](${A})`)
const file = { files: [{ id: 'f', name: 'a.pdf', fileType: '', storageKey: 'text:f' }] }
const call = (toolName: string, args: unknown, result: unknown, resultStorageKey?: string): Message => {
  const part = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName, args, result, resultStorageKey }
  return say('assistant', '', { contentParts: [part as MessageContentPart] })
}
const chat = (...messages: Message[]): Session => ({ id: 's', name: '', messages })

test.each<[string, Message[], true | string[]]>([
  ['the model’s own, among people’s words alone', [say('user', 'Draw'), show], true],
  ['people’s, after a file', [say('user', A, file), show], true],
  ['nobody’s, after a file that may hold it', [say('user', 'Read', file), show], ['text:f']],
  ['the model’s own, from before the file', [show, say('user', 'Read', file)], true],
  ['that of a result', [call('web_search', { query: 'a' }, { items: [{ link: A }] }), show], true],
  ['as the source of a page has it', [call('parse_link', {}, `<img src="${A.replace('&', '&amp;')}">`), show], true],
  ['that of a page which was read before', [call('parse_link', { url: A }, { url: A, content: 'a …' })], true],
  ['that of a page which was refused', [call('parse_link', { url: A }, { url: A, error: 'Ask the user' })], []],
  ['what a tool only repeats', [call('web_search', { query: A }, { query: A, items: [] }), show], []],
  ['nobody’s, after a long result that may hold it', [call('web_search', { query: 'a' }, 'a …', 'text:r')], ['text:r']],
  ['what a long result only repeats', [call('web_search', { query: A }, 'a …', 'text:r'), show], []],
  ['the model’s own, after it has kept a file', [call('write_file', {}, { success: true }), show], true],
])('an address is %s', (_, messages, expected) => expect(findAddress(chat(...messages), A)).toEqual(expected))

test.each([
  ['Look at a.example/x please', 'https://www.a.example/x/#top', true],
  ['Look at a.example', 'https://a.example/?d=secret', []],
])('after "%s" people have named %s: %o', (text, address, expected) =>
  expect(
    findAddress(
      chat(
        say('user', text, {
          contentParts: [
            { type: 'text', text },
            { type: 'image', storageKey: 'p' },
          ],
        }),
      ),
      address,
    ),
  ).toEqual(expected),
)

test('a very long chat is not looked through for each picture, and what was not looked at counts for nothing', () => {
  const long = 'some words of a text '.repeat(1000)
  const messages = Array.from({ length: 3000 }, (_, index) => call('run_command', {}, { stdout: `${index} ${long}` }))
  const started = performance.now()
  for (let count = 0; count < 10; count++) expect(findAddress(chat(...messages), `${A}${count}`)).toEqual([])
  expect(performance.now() - started).toBeLessThan(3000)
  const echo = call('web_search', { query: `${long.repeat(100)} ${A}` }, { query: `${A} ${long}` })
  expect(findAddress(chat(echo), A)).toEqual([])
  const longEcho = call('web_search', { language: long.repeat(100), query: A }, 'a …', 'text:r')
  expect(findAddress(chat(longEcho), A)).toEqual([])
})

test('an address in an earlier thread is judged by that thread', () => {
  const old = { id: 't', name: '', createdAt: 1, messages: [say('user', 'Read', file), show] }
  expect(findAddress({ ...chat(say('user', 'Hi')), threads: [old] }, A)).toEqual(['text:f'])
})

test('a picture, a result and the instructions of a folder are texts of others', () => {
  const picture = say('user', '', { contentParts: [{ type: 'image', storageKey: 'p' }] })
  const workspaceInstructions = '<AGENTS_MD path="/project/AGENTS.md">'
  const settings = { sessionPromptContextSnapshot: { workspaceInstructions } } as Session['settings']
  const conversations = [
    chat(say('user', 'Hi'), call('save_memory', {}, { message: 'Saved' })),
    chat(picture),
    chat(call('run_command', {}, { stdout: '' })),
    { ...chat(say('user', 'Hi')), settings },
  ]
  expect(conversations.map(conversation => holdsOutsideText(conversation))).toEqual([false, true, true, true])
  const otherChats = chat(call('parlane_cli', {}, { hits: [] }))
  expect([holdsOutsideText(otherChats), holdsOutsideText(otherChats, 'parlane_cli')]).toEqual([true, false])
})
