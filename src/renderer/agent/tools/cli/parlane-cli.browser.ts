/*
 * Runs whole commands through executeParlaneCli against a fresh test application and checks the
 * answers a model would get. The tests go from parsing and help to account, settings and
 * conversations. Apart from what a command finds, they pin down what it must leave out: stored
 * keys, tokens and messages that people did not write.
 */
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { createTestApplication } from '../../../application/test-application'
import { readMessage, readMessages } from '../../../core/session/test-conversations'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import type { ParlaneCliInput } from './command-line'
import { executeParlaneCli } from './parlane-cli'

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})
afterEach(() => rendererApplication.dispose())

const run = (...argv: string[]) => executeParlaneCli({ argv })

// Each row pairs an input with the part of the answer that matters. An argv wins over a command
// text even when it is empty, so the second row gives help. The program's name in front is dropped
// and command words ignore case. In the quoted row single quotes keep a backslash, outside them it
// escapes the next character, and one at the very end stays.
test.for<[ParlaneCliInput, object]>([
  [{}, { ok: true, command: 'help' }],
  [
    { argv: [], command: 'parlane version' },
    { ok: true, command: 'help' },
  ],
  [{ argv: ['PARLANE_CLI', 'Settings', 'LIST'] }, { ok: true, command: 'settings list', apiVersion: 1 }],
  [{ command: "parlane chats search 'a \\b'  it\\'s c\\" }, { command: 'chats search', query: "a \\b it's c\\" }],
  [{ command: 'chats search "" "' }, { ok: false, kind: 'usage', error: 'Unterminated quoted argument.' }],
  [{ command: 'chats list --archived 2' }, { ok: true, archived: false }],
  [{ command: 'chats list --archived --limit 5' }, { ok: true, archived: true }],
  [{ command: 'chats list --limit=0' }, { kind: 'usage', error: '--limit must be between 1 and 20.' }],
  [{ command: 'chats list --limit -1' }, { kind: 'usage', error: '--limit must be an integer.' }],
  [{ command: 'chats list --limit' }, { kind: 'usage', error: '--limit must be an integer.' }],
  [{ command: 'chats read' }, { ok: false, kind: 'usage', error: 'Missing session id.' }],
  [{ command: 'rm -rf /' }, { ok: false, error: 'Unsupported parlane_cli command: parlane rm -rf /', commands: [] }],
])('%j is understood', async ([input, answer]) => {
  // Fields that a row leaves out are not compared, but arrays must match in length, so the empty
  // commands list in the last row means exactly none.
  expect(await executeParlaneCli(input)).toMatchObject(answer)
})

test('help tells of one domain, or of all', async () => {
  const listCommands = async (...argv: string[]) =>
    ((await run(...argv)).commands as { command: string }[]).map(({ command }) => command)
  // Asking for the account domain also brings version, which has no domain of its own in its name.
  expect(await listCommands('help', 'Account')).toEqual(['version', 'account status'])
  expect(await listCommands('chats')).toEqual(['chats list', 'chats search', 'chats read'])
  // The eleven are version, account status, three for chats, two for settings and four for images.
  // A new command changes this number.
  expect(await listCommands('-h')).toHaveLength(11)
})

test('a model learns whether people are signed in, whatever it calls that', async () => {
  // The sign-in store is imported on its own and not rebuilt with the application, so it is reset
  // here, also when the test fails.
  onTestFinished(() => authInfoStore.setState({ accessToken: null, refreshToken: null }))
  expect(await run('account', 'status')).toMatchObject({ ok: true, signedIn: false })
  authInfoStore.setState({ accessToken: 'a', refreshToken: 'r' })
  // Unlike the looser check above, toEqual allows no further fields, so a token in the answer
  // would fail the test.
  for (const words of [['Account'], ['whoami'], ['status', '--json']])
    expect(await run(...words)).toEqual({ ok: true, command: 'account status', apiVersion: 1, signedIn: true })
})

test('settings are read as they are now, and those that may hold a key are not', async () => {
  // The same marker text goes into three places at different depths, so a single search can tell
  // whether one of them leaks into the list.
  rendererApplication.settings.updateSettings(({ extension }) => ({
    theme: 0,
    fontSize: 17,
    serviceKey: 'secret',
    providers: { openai: { apiKey: 'secret' } },
    extension: { ...extension, webSearch: { ...extension.webSearch, tavilyApiKey: 'secret' } },
  }))
  // The stored theme is the number 0, but the answer gives the word that people see.
  expect(await run('settings', 'get', 'appearance.theme')).toMatchObject({
    value: 'dark',
    location: 'Settings > General Settings',
  })
  const unreachable = await run('settings', 'get', 'app.auto-update')
  expect(unreachable).toMatchObject({ value: false, changeGuidance: expect.stringContaining("can't change") })
  const { settings } = (await run('settings', 'list')) as { settings: { key: string; value: unknown }[] }
  // The whole list is searched as text, so a key nested deep in some value would be found as well.
  expect(JSON.stringify(settings)).not.toContain('secret')
  expect(settings).toContainEqual(expect.objectContaining({ key: 'appearance.font-size', value: 17 }))
  // Setting keys are case sensitive, unlike command words. The name "constructor" is inherited by
  // ordinary objects, so a careless lookup would find something for it.
  for (const key of ['APPEARANCE.THEME', 'providers', 'constructor'])
    expect(await run('settings', 'get', key)).toMatchObject({
      ok: false,
      error: `Unknown or protected setting: ${key}`,
    })
})

test('conversations are listed, searched and read in small pieces', async () => {
  const { sessions } = rendererApplication
  // This text has 7 + 500 = 507 characters, enough to be cut when it is read.
  const long = { ...readMessage('u1'), contentParts: [{ type: 'text' as const, text: `Apples ${'x'.repeat(500)}` }] }
  // A notice of a background task has the role of a user message and contains the searched word,
  // yet it must appear neither in the hits nor in what is read.
  const notice = { ...readMessage('u2'), contentParts: [{ type: 'text' as const, text: 'apples' }], backgroundTask: {} }
  // Of these messages four can be read: u1, a1 and a2 from the chat and u3 from the older thread.
  // The system message y1 and the notice u2 do not count.
  const { id } = await sessions.createSession({
    name: 'Fruit',
    messages: [...readMessages('y1'), long, notice as never, ...readMessages('a1 a2')],
    threads: [{ id: 'old', name: 'Older', createdAt: 1, messages: readMessages('u3') }],
  })
  await sessions.createSession({ name: 'Another', messages: readMessages('u4') })

  expect(await run('chats', 'list', '--limit', '1')).toMatchObject({
    total: 2,
    nextCursor: 1,
    items: [{ type: 'chat' }],
  })

  const { hits, limitReached } = (await run('chats', 'search', 'apples')) as { hits: unknown[]; limitReached: boolean }
  // Case is ignored, so "apples" finds "Apples" in u1, and the notice is absent although it
  // matches exactly.
  expect(hits).toEqual([expect.objectContaining({ sessionId: id, sessionName: 'Fruit', messageId: 'u1' })])
  expect(limitReached).toBe(false)

  const first = (await run('chats', 'read', id, '--limit', '2')) as { messages: { text: string }[]; nextCursor: number }
  expect(first).toMatchObject({ total: 4, nextCursor: 2, messages: [{ messageId: 'u1' }, { messageId: 'a1' }] })
  // A long text is cut to 400 characters with its mark: 7 for "Apples ", 392 times x and the
  // ellipsis.
  expect(first.messages[0]?.text).toMatch(/^Apples x{392}…$/)
  // The cursor counts readable messages, so 2 goes on with a2. Older threads follow the current
  // messages and carry their name, and a null cursor marks the end.
  const rest = await run('chats', 'read', id, '--cursor', '2')
  expect(rest).toMatchObject({
    nextCursor: null,
    messages: [{ messageId: 'a2' }, { messageId: 'u3', threadName: 'Older' }],
  })
  expect(await run('chats', 'read', 'gone')).toMatchObject({ error: 'Conversation not found: gone', kind: 'usage' })
})
