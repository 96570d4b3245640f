/*
 * Checks the small rules that chats are counted, titled, listed and described by, from word counts
 * to errors and chunked runs. Most tests pass plain values to one function and compare what comes
 * back, so they need no rendered page and share no state that changes. The parts declared first
 * serve several tests. Where stored messages or sessions are needed, the test conversations supply
 * them and each case overrides only the fields it is about.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import {
  backfillMissingThreadName,
  buildNameGenerationAttemptKey,
  isNameGenerationAttemptKeyForSession,
  resolveAutoTitleAction,
  sanitizeGeneratedSessionName,
} from './auto-title'
import { describeError } from './describe-error'
import { countWord, getEditableTextPartIndexes, getMessageText, isEmptyMessage } from './message-text'
import { hasContentForAutoTitle, hasSuccessfulUserAssistantTurn, isSuccessfulAssistantReply } from './replies'
import { runInChunks } from './run-in-chunks'
import { assertNoMessageDataUpdate, createSessionMetaRecord, projectSessionMetaUpdate } from './session-meta'
import { readConversation, readMessage } from './test-conversations'

const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
/**
 * The state is 'call', so this tool call has no result yet. Cases that need a finished or waiting
 * one override the state.
 */
const call: MessageContentPart = { type: 'tool-call', state: 'call', toolCallId: 'c', toolName: 'find' }
const image: MessageContentPart = { type: 'image', storageKey: 'picture' }
const reasoning: MessageContentPart = { type: 'reasoning', text: 'hm' }
/**
 * The fields replace those of 'a1' whole: given contentParts stand instead of its text, not behind
 * it.
 */
const reply = (fields: Partial<Message>): Message => ({ ...readMessage('a1'), ...fields })

// A run of letters counts once, a run from U+4E00 upwards by its length: 'hello 世界' gives 1 + 2 =
// 3. Hiragana lies below that sign, so 'ひらがな' is one word, while Hangul lies above it and '안녕' is
// two. The object is counted in its JSON form. JSON.stringify gives undefined for undefined, the
// search in it throws, and the answer is -1.
test.each<[unknown, number]>([
  ['你好世界', 4],
  ['hello 世界', 3],
  ['ひらがな', 1],
  ['안녕', 2],
  ['Привет, мир_1', 2],
  ['', 0],
  [{ a: 'two' }, 2],
  [undefined, -1],
])('%o counts %i words', (value, words) => expect(countWord(value)).toBe(words))

test('every part takes a line of the text, and what a model only thinks is left out', () => {
  const message = { contentParts: [text('a'), call, image, reasoning, text('b')] }
  // The lines are 'a', '', '[image]', '' and 'b': the call and the reasoning leave theirs blank,
  // which makes the double breaks.
  expect(getMessageText(message)).toBe('a\n\n[image]\n\nb')
  expect(getMessageText(message, false, true)).toBe('a\n\n\nhm\nb')
  expect(getMessageText({})).toBe('')
  // A lone call gives one blank line, which is the empty string.
  expect(isEmptyMessage(reply({ contentParts: [call] }))).toBe(true)
  expect(isEmptyMessage(reply({ contentParts: [], links: [{ id: 'l', url: 'l', title: 'l' }] }))).toBe(false)
})

test('texts that only the provider needs are not edited', () => {
  const parts: MessageContentPart[] = [text('a'), call, text('b'), { type: 'text', text: 'signed', protocolOnly: true }]
  // The indexes count in the whole list of parts, not among the texts alone, so that they can be
  // used on it directly: the call at 1 is skipped but still takes its place.
  expect(getEditableTextPartIndexes(parts)).toEqual([0, 2])
  expect(getEditableTextPartIndexes(parts, { lastOutputTextOnly: true })).toEqual([2])
})

// The first row changes nothing, so 'a1' as it is stored passes, and each row that fails does so
// through the fields it overrides. The result 0 is there because a falsy result is still a result.
test.each<[string, Partial<Message>, boolean]>([
  ['a text', {}, true],
  ['a picture alone', { contentParts: [image] }, true],
  [
    'a finished tool call with a result',
    { contentParts: [{ ...call, state: 'result', result: 0 } as MessageContentPart] },
    true,
  ],
  ['blank text', { contentParts: [text(' \n')] }, false],
  ['a text cut off by the user', { finishReason: 'cancelled' }, false],
  ['a text with an error', { errorCode: 10 }, false],
  ['a call that waits', { contentParts: [text('a'), { ...call, state: 'paused' } as MessageContentPart] }, false],
  ['an offer of agent mode', { contentParts: [{ type: 'agent-mode-suggestion' }] }, false],
  ['a text that still grows', { generating: true }, false],
])('whether %s is a successful reply', (_, fields, expected) => {
  expect(isSuccessfulAssistantReply(reply(fields))).toBe(expected)
})

test('a title may come while the first reply is still empty, not before a question', () => {
  // The same unfinished reply passes the rule for titles and fails the one for a successful turn,
  // which keeps the two from being merged.
  const generating = reply({ contentParts: [], generating: true, finishReason: 'canceled' })
  expect(hasContentForAutoTitle([readMessage('u1'), generating])).toBe(true)
  expect(hasSuccessfulUserAssistantTurn([readMessage('u1'), generating])).toBe(false)
  expect(hasContentForAutoTitle([readMessage('a1'), readMessage('u1')])).toBe(false)
  expect(hasContentForAutoTitle([{ ...readMessage('u1'), contentParts: [] }, readMessage('a1')])).toBe(false)
})

// A missing thread name and an empty one differ: with the first, 'Trip' is filled in and no title
// is asked for, while '' stays and asks for one for the thread.
test.each<[Partial<Session>, string | undefined, ReturnType<typeof resolveAutoTitleAction>]>([
  [{ name: 'Trip' }, 'Trip', null],
  [{ name: 'Trip', messages: [] }, '', null],
  [{ name: 'Trip', threadName: '' }, '', 'thread'],
  [{ name: 'Trip', threadName: 'Rome' }, 'Rome', null],
  [{ name: 'Untitled' }, undefined, 'session-and-thread'],
  [{ name: 'Untitled', messages: [] }, undefined, null],
  [{ name: 'Just chat' }, undefined, 'thread'],
])('the session %o gets the thread name %s and then asks for %s', (fields, threadName, action) => {
  const session = { ...readConversation({ main: 'u1 a1' }), ...fields }
  const { session: filled, changed } = backfillMissingThreadName(session)
  expect(filled.threadName).toBe(threadName)
  // A session with nothing to fill in has to come back as the same object, not as an equal copy.
  expect(changed).toBe(filled !== session)
  expect(resolveAutoTitleAction(session)).toBe(action)
})

test('a generated title loses its quotation marks and what the model thought', () => {
  expect(sanitizeGeneratedSessionName('# **Sums in `C#`**')).toBe('Sums in C#')
  // The title stands between two thoughts, so each has to be cut out by itself: a cut from the
  // first opening tag to the last closing one would take the title along.
  expect(sanitizeGeneratedSessionName('<think>a\n"b"</think>\n“Trip to \'Rome\'” <think>c</think>')).toBe(
    'Trip to Rome',
  )
})

// The ids 's' and 's10' share their beginning with 's1', so comparing only the beginnings of ids
// would mix the sessions up.
test('the attempt key of one session is not that of another', () => {
  const key = buildNameGenerationAttemptKey('thread', 's1', 'u1')
  expect(['s1', 's', 's10'].map(id => isNameGenerationAttemptKeyForSession(key, id))).toEqual([true, false, false])
})

test('the list entry has the fields that the session has, also those without a value', () => {
  const session: Session = { ...readConversation({ main: 'u1' }), starred: true, archivedAt: undefined, copilotId: 'c' }
  // Unlike toEqual, toStrictEqual tells a key that holds undefined from a missing one, so
  // archivedAt has to be there.
  expect(createSessionMetaRecord(session, 5, 6)).toStrictEqual({
    id: 'session',
    name: 'Talk',
    starred: true,
    archivedAt: undefined,
    sortOrder: 5,
    createdAt: 6,
  })
  expect(Object.keys(projectSessionMetaUpdate(session))).toContain('recoveryArchived')
})

test('an update of the metadata may not hold messages', () => {
  expect(() => assertNoMessageDataUpdate({ threads: [], messages: [] })).toThrow(
    'updateSession cannot update "messages". Use updateSessionWithMessages for message data.',
  )
  expect(() => assertNoMessageDataUpdate({ name: 'x' })).not.toThrow()
})

test('an error is described with its causes, each once', () => {
  const inner = new Error('inner')
  const outer = new TypeError('outer', { cause: inner })
  expect(describeError(outer)).toMatchObject({ name: 'TypeError', cause: { name: 'Error', message: 'inner' } })
  // Now each error is the cause of the other. The description has to stop before it meets the
  // outer one again, or it would never end.
  inner.cause = outer
  expect(describeError(outer)).toEqual({
    name: 'TypeError',
    message: 'outer',
    stack: outer.stack,
    cause: { name: 'Error', message: 'inner', stack: inner.stack },
  })
  expect(describeError('text')).toBe('text')
})

// The chunks are 1 to 3, 4 to 6, and 7. In the second one 5 fails first by the clock, but 4 stands
// earlier in the list, so its error is the one reported. 6 still finishes, and 7 is never started.
test('a chunk finishes before its earliest failure ends the run', async () => {
  const finished: number[] = []
  const run = runInChunks([1, 2, 3, 4, 5, 6, 7], 3, async item => {
    await null
    if (item === 5) throw new Error('five')
    // One more turn of waiting lets 5 fail before 4 does.
    if (item === 4) await null
    finished.push(item)
    if (item === 4) throw new Error('four')
  })
  await expect(run).rejects.toThrow('four')
  // 6 is noted before 4, hence the sorting.
  expect(finished.sort()).toEqual([1, 2, 3, 4, 6])
})
