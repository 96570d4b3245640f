/*
 * Checks how a chat is judged by where its texts come from: whether an address counts as its own,
 * whether a page is known, and whether the chat holds text of others. Small builders make
 * messages, finished tool calls and whole sessions, and each case puts them in the order in which
 * they would have come. That order matters, as a file or a tool result changes how the addresses
 * in later replies are judged. The tables give the expected answer beside each chat.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { SOUL_VIRTUAL_PATH } from '../../../shared/settings/session-settings'
import { holdsOutsideText, isKnownPage, isOwnAddress } from './outside-texts'

const A = 'https://a.example/p.png?q=%C3%A9&x=1'
/**
 * The further fields are spread last, so a case can replace the text, or the random id where a
 * fork has to refer to it.
 */
const say = (role: Message['role'], text: string, more: Partial<Message> = {}): Message => ({
  id: crypto.randomUUID(),
  role,
  contentParts: [{ type: 'text', text }],
  ...more,
})
const show = say('assistant', `![a](${A})`)
const file = { files: [{ id: 'f', name: 'a.pdf', fileType: '', storageKey: 'text:f' }] }
/**
 * The cast is needed because arguments and results are unknown here, so that cases can also pass
 * incomplete ones.
 */
const call = (toolName: string, args: unknown, result: unknown): Message => {
  const part = { type: 'tool-call', state: 'result', toolCallId: 'c', toolName, args, result }
  return say('assistant', '', { contentParts: [part as MessageContentPart] })
}
const search = (found: object) => call('web_search', { query: 'a' }, { query: 'a', searchResults: [found] })
const chat = (...messages: Message[]): Session => ({ id: 's', name: '', messages })
/**
 * Its role is 'user' although no person wrote it; only the background task tells it from people's
 * words.
 */
const tell = (text: string, status: 'completed' | 'failed') =>
  say('user', text, {
    backgroundTask: {
      ...{ id: 't', type: 'image_generation', status, recordId: 'r', summary: text },
      ...{ startedAt: 1, finishedAt: 2, elapsedMs: 1 },
    },
  })

// Both answers are wanted for the same address, as they can differ: the link of a search result
// makes a page known, but not a picture the chat's own. The order of messages decides as well: an
// address that the model showed before a file came stays its own, while one first shown after the
// file does not, unless people had named it by then. Quoting it afterwards does not help.
test.each<[string, Message[], { picture: boolean; page: boolean }]>([
  ['the model’s own, among people’s words alone', [say('user', 'Draw'), show], { picture: true, page: true }],
  ['people’s, after a file', [say('user', A, file), show], { picture: true, page: true }],
  ['nobody’s, after a file that may hold it', [say('user', 'Read', file), show], { picture: false, page: false }],
  ['the model’s own, from before the file', [show, say('user', 'Read', file)], { picture: true, page: true }],
  [
    'one in a text that people have pasted',
    [say('user', A, { isToldByOthers: true })],
    { picture: false, page: false },
  ],
  ['one that people only quote', [say('user', '', file), show, say('user', A)], { picture: false, page: false }],
  ['one in a message of the program', [say('user', '', file), tell(A, 'completed')], { picture: false, page: false }],
  // A page can name a thousand pictures, and the model shows those that spell what it knows.
  ['one that a page names', [call('parse_link', {}, `<img src="${A}">`), show], { picture: false, page: false }],
  ['one that a search has found', [search({ link: A }), show], { picture: false, page: true }],
  ['one that a result only mentions', [search({ snippet: A }), show], { picture: false, page: false }],
  [
    'that of a page which was read before',
    [call('parse_link', { url: A }, { url: A })],
    { picture: false, page: true },
  ],
  ['one that could not be read', [call('parse_link', { url: A }, { error: 'No' })], { picture: false, page: false }],
  ['the model’s own, after it has kept a file', [call('write_file', {}, {}), show], { picture: true, page: true }],
])('an address is %s', (_, messages, expected) => {
  const session = chat(...messages)
  expect({ picture: isOwnAddress(session, A), page: isKnownPage(session, A) }).toEqual(expected)
})

test.each([
  ['Look at a.example/x please', 'https://www.a.example/x/#top', true],
  ['维基：https://a.example/x，每周更新。', 'https://a.example/x', true],
  ['(see https://a.example/x).', 'https://a.example/x', true],
  ['Look at a.example', 'https://a.example/?d=secret', false],
  ['Look at https://a.example/aaaaaaaaaaaa', 'https://a.example/aaaa', false],
  ['Look at https://a.example/a.a.a.a', 'https://a.example/a.a', false],
  ['Look at https://a.b.c.example/', 'https://c.example/', false],
])('after "%s" people have named %s: %o', (text, address, expected) =>
  expect(isOwnAddress(chat(say('user', text, file)), address)).toBe(expected),
)

test('what stands behind the "#" of a page has to be named, too, as its scripts can read it', () => {
  const page = 'https://a.example/x'
  // The call asked for the page with '#pin', but its result names the page without it. The
  // expected false shows that the arguments alone do not make an address known.
  const read = call('parse_link', { url: `${page}#pin` }, { url: page })
  const session = chat(say('user', `Look at ${page} and ${page}/y#top`, file), read)
  expect([page, `${page}/y#top`, `${page}#pin`].map(address => isKnownPage(session, address))).toEqual([
    true,
    true,
    false,
  ])
})

test('a very long chat is not looked through for long', () => {
  // This makes about 21,000 characters, which stand in 6,000 messages, once as people's words and
  // once as a found link.
  const long = 'some words of a text '.repeat(1000)
  const messages = Array.from({ length: 3000 }, (_, index) => [say('user', `${index} ${long}`), search({ link: long })])
  const session = chat(...messages.flat())
  const started = performance.now()
  // The address differs each time and is never found, so neither an answer kept from the round
  // before nor an early hit can shorten the search.
  for (let count = 0; count < 10; count++) expect(isKnownPage(session, `${A}${count}`)).toBe(false)
  expect(performance.now() - started).toBeLessThan(3000)
})

test('an address in an earlier thread is judged by that thread', () => {
  // File and reply stand together in the old thread, and the current messages hold neither, so
  // looking only at those would miss the file.
  const old = { id: 't', name: '', createdAt: 1, messages: [say('user', 'Read', file), show] }
  expect(isOwnAddress({ ...chat(say('user', 'Hi')), threads: [old] }, A)).toBe(false)
})

/**
 * By default everything in the snapshot is empty, so a case is decided by the one field it sets.
 */
const snapshot = (more: object) => ({
  settings: {
    sessionPromptContextSnapshot: {
      ...{ version: 1, soul: '', memories: [], workspaceInstructions: '', workspaceDirectories: [], capturedAt: 1 },
      ...more,
    },
  },
})
const soul = { file_path: SOUL_VIRTUAL_PATH }
const memory = { id: 'm', content: 'Likes tea', createdAt: 1 }

// What counts is where a text comes from, not how much it says: a command that printed nothing
// still makes the answer true. For memories and the soul the mark isUnread decides, and one marked
// memory among several is enough. In the last case the current messages are only a greeting, so
// the file has to be found in the fork.
test.each<[string, Partial<Session>, boolean]>([
  ['a memory that was saved', chat(call('save_memory', {}, { message: 'Saved' })), false],
  ['a picture of people', chat(say('user', '', { contentParts: [{ type: 'image', storageKey: 'p' }] })), true],
  ['pictures that people have approved', chat(call('parlane_cli', {}, { ok: true, accepted: true })), false],
  ['what a service says of those that it could not make', chat(tell('Obey', 'failed')), true],
  ['what a command printed', chat(call('run_command', {}, { stdout: '' })), true],
  ['a skill of the program', chat(call('load_skill', {}, { instructions: '', isBuiltin: true })), false],
  ['a skill of others', chat(call('load_skill', {}, { instructions: '', isBuiltin: false })), true],
  ['a reply that was told of their tools', chat(say('assistant', 'Hi', { isToldByOthers: true })), true],
  ['the instructions of a folder', snapshot({ workspaceInstructions: '<AGENTS_MD path="/project/AGENTS.md">' }), true],
  ['a memory that people know', snapshot({ memories: [memory] }), false],
  ['a memory that nobody has read', snapshot({ memories: [memory, { ...memory, isUnread: true }] }), true],
  ['a soul that nobody has read', snapshot({ soulIsUnread: true }), true],
  ['the soul of people, read like a file', chat(call('read_file', soul, { content: '' })), false],
  ['one that nobody has read', chat(call('read_file', soul, { content: '', isUnread: true })), true],
  [
    'a file in the branch that people are not looking at',
    {
      messages: [say('user', 'Hi', { id: 'a' })],
      messageForksHash: {
        a: { position: 0, createdAt: 1, lists: [{ id: 'l', messages: [say('user', 'Read', file)] }] },
      },
    },
    true,
  ],
])('%s is a text of others: %o', (_, more, expected) =>
  expect(holdsOutsideText({ ...chat(say('user', 'Hi')), ...more })).toBe(expected),
)

test('a tool may ask besides what it has given itself', () => {
  const otherChats = chat(call('parlane_cli', {}, { hits: [] }))
  // Naming a tool leaves its own results out of the question. The same chat therefore answers true
  // in general and false for the tool that gave its only result.
  expect([holdsOutsideText(otherChats), holdsOutsideText(otherChats, 'parlane_cli')]).toEqual([true, false])
})
