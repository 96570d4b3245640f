/*
 * Checks how stored messages become the messages sent to a model, under options that vary with the
 * request format: the split into steps, tool results, pictures, reasoning and signatures. Small
 * builders make the parts, `convert` runs them with a fake picture loader, and results are
 * compared in full or as the short lines of `outline`. The system prompt is tested on stored
 * messages, since it is injected into those and not into converted ones.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart, MessageRole, MessageToolCallPart } from '../../../shared/session/message'
import { type ConversionOptions, convertToModelMessages, hasSendableContent } from './convert-messages'
import { injectModelSystemPrompt } from './system-prompt'

const message = (role: MessageRole, ...contentParts: MessageContentPart[]): Message => ({
  id: role,
  role,
  contentParts,
})
const text = (value: string): MessageContentPart => ({ type: 'text', text: value })
/**
 * A finished call unless `more` says otherwise. It has no `stepIndex`, which makes it one of the
 * old calls.
 */
const call = (toolCallId: string, more: Partial<MessageToolCallPart> = {}): MessageToolCallPart => ({
  type: 'tool-call',
  state: 'result',
  toolCallId,
  toolName: 'look',
  args: {},
  result: `seen ${toolCallId}`,
  ...more,
})

/**
 * `photo` names its own type, while `bare` is data alone and is expected to go out as PNG.
 */
const pictures: Record<string, string> = { photo: 'data:image/jpeg;base64,QUJD', bare: 'QUJD' }
/**
 * Covers each outcome of loading: an address comes back as it is, an unknown key gives undefined,
 * and `broken` throws.
 */
const loadImage = async (key: string) => {
  if (key === 'broken') throw new Error('unreadable')
  return /^https?:/.test(key) ? key : pictures[key]
}
const convert = (messages: Message[], options?: ConversionOptions) =>
  convertToModelMessages(messages, loadImage, options)

/** One line for each message: its role and what its parts are. */
async function outline(parts: MessageContentPart[], options?: ConversionOptions) {
  // One reply can become several messages, because results of tools travel in messages of their
  // own.
  const messages = await convert([message('assistant', ...parts)], options)
  return messages.map(({ role, content }) => {
    if (typeof content === 'string') return `${role}: ${content}`
    // The first that is not empty counts: text, then the id of a call, then the type. A picture
    // therefore shows as `file`.
    const names = content.map(
      part => ('text' in part && part.text) || ('toolCallId' in part && part.toolCallId) || part.type,
    )
    return `${role}: ${names.join(', ')}`
  })
}

// In the first row `a` and `b` share step 0, so one assistant message holds both calls and one
// tool message both results. In the third row they share it too, but the text between them closes
// the batch, and the result of `a` goes out before `then`. A call that has not run has no result
// to follow it, so it is left out, and a reply with nothing else gives no message at all.
test.each<[string, MessageContentPart[], string[]]>([
  [
    'each step is followed by its results',
    [
      text('one'),
      call('a', { stepIndex: 0 }),
      call('b', { stepIndex: 0 }),
      text('two'),
      call('c', { stepIndex: 1 }),
      text('end'),
    ],
    ['assistant: one, a, b', 'tool: a, b', 'assistant: two, c', 'tool: c', 'assistant: end'],
  ],
  [
    'old calls without a step stand alone',
    [call('a'), call('b')],
    ['assistant: a', 'tool: a', 'assistant: b', 'tool: b'],
  ],
  [
    'text ends a batch of the same step',
    [call('a', { stepIndex: 0 }), text('then'), call('b', { stepIndex: 0 })],
    ['assistant: a', 'tool: a', 'assistant: then, b', 'tool: b'],
  ],
  [
    'calls that have not run are left out with their messages',
    [text('wait'), call('a', { state: 'paused' }), call('b', { state: 'call' })],
    ['assistant: wait'],
  ],
  ['a reply of nothing but a paused call', [call('a', { state: 'paused' })], []],
])('%s', async (_, parts, expected) => expect(await outline(parts)).toEqual(expected))

// With `hasOneText`, each text after the first in a message gets a blank line in front, whatever
// stood between them. After a finished call a new message begins, so `Two` is a first text again
// and gets none.
test('where a format has one text for each message, the texts of a reply stay apart', async () => {
  const picture: MessageContentPart = { type: 'image', storageKey: 'photo' }
  const thought: MessageContentPart = { type: 'reasoning', text: 'Hm.' }
  const waiting = call('a', { state: 'paused' })
  const parts = [text('There are 4'), picture, text('2 are blue'), thought, text('1 is red'), waiting, text('So')]
  expect(await outline(parts, { hasOneText: true })).toEqual([
    'assistant: There are 4, file, \n\n2 are blue, \n\n1 is red, \n\nSo',
  ])
  expect(await outline([text('One'), call('a'), text('Two')], { hasOneText: true })).toEqual([
    'assistant: One, a',
    'tool: a',
    'assistant: Two',
  ])
})

/**
 * A record that holds itself cannot be written as JSON. Its `message` is the text expected in its
 * place.
 */
const cycle: Record<string, unknown> = { message: 'round' }
cycle.self = cycle

// JSON has no form for a bigint and would write an `Error` as an empty record, so the first
// becomes text and the second a record with its message. A missing result becomes null, but for a
// failed call a fixed sentence. A result kept elsewhere is sent as a preview with the key to the
// full one.
test.each<[string, Partial<MessageToolCallPart>, object]>([
  [
    'a value',
    { result: { big: 12n, fault: new Error('no') } },
    { type: 'json', value: { big: '12', fault: { error: 'no' } } },
  ],
  ['a cycle', { result: cycle }, { type: 'json', value: 'round' }],
  ['nothing', { result: undefined }, { type: 'json', value: null }],
  [
    'a failure without a word',
    { state: 'error', result: undefined },
    { type: 'error-text', value: 'Tool call failed' },
  ],
  ['a failure', { state: 'error', result: { error: 'gone' } }, { type: 'error-text', value: 'gone' }],
  [
    'a result kept elsewhere',
    { result: 'begin', resultStorageKey: 'tool-result:1' },
    { type: 'json', value: expect.objectContaining({ preview: 'begin', fullResultFileKey: 'tool-result:1' }) },
  ],
])('the model reads %s as the result of a tool', async (_, part, output) => {
  const [, results] = await convert([message('assistant', call('a', part))])
  expect(results?.content).toEqual([expect.objectContaining({ toolCallId: 'a', output })])
})

// The input has to be a record: text is parsed for one, and whatever else is stored becomes an
// empty record.
test.each([
  ['a record', { path: 'a' }, { path: 'a' }],
  ['text that holds one', '{"path":"a"}', { path: 'a' }],
  ['other text', 'a', {}],
  ['a list', ['a'], {}],
  ['nothing', undefined, {}],
])('stored arguments that are %s', async (_, args, input) => {
  const [reply] = await convert([message('assistant', call('a', { args }))])
  expect(reply?.content).toMatchObject([{ type: 'tool-call', input }])
})

test('pictures go out as data or address, those that cannot be read not at all', async () => {
  const keys = ['photo', 'bare', 'https://pictures.example/a.png', 'missing', 'broken']
  // Each has a text read from it, which must stay unused as long as the model can see.
  const parts = keys.map((storageKey): MessageContentPart => ({ type: 'image', storageKey, ocrResult: 'a sign' }))
  const [question, reply] = await convert([message('user', ...parts), message('assistant', parts[0] ?? text(''))])
  expect(question?.content).toEqual([
    { type: 'image', image: 'QUJD', mediaType: 'image/jpeg' },
    { type: 'image', image: 'QUJD', mediaType: 'image/png' },
    { type: 'image', image: 'https://pictures.example/a.png', mediaType: 'image/png' },
  ])
  // In a reply the same picture goes out as a `file` part with `data`, not as an `image` part.
  expect(reply?.content).toEqual([{ type: 'file', data: 'QUJD', mediaType: 'image/jpeg' }])

  // Without vision, the text read from the picture takes its place.
  const [described] = await convert([message('user', ...parts.slice(0, 1))], { modelSupportVision: false })
  expect(described?.content).toEqual([{ type: 'text', text: 'This is an image, OCR Result: \na sign' }])
})

const signed = { anthropic: { signature: 'abc', other: 1 } }
/**
 * With and without text, with and without a signature. An empty part still counts if it is signed;
 * the last one, with neither, is dropped under every option here.
 */
const reasoning: MessageContentPart[] = [
  { type: 'reasoning', text: 'plain' },
  { type: 'reasoning', text: 'signed', providerMetadata: signed },
  { type: 'reasoning', text: '', providerMetadata: signed },
  { type: 'reasoning', text: '' },
]
/**
 * Only the signature is passed on: `other` is missing from what is expected.
 */
const kept = { providerOptions: { anthropic: { signature: 'abc' } } }
test.each<[ConversionOptions, object[]]>([
  [{}, []],
  [{ preserveReasoning: 'all-turns' }, [{ text: 'plain' }, { text: 'signed', ...kept }, { text: '', ...kept }]],
  [
    { preserveReasoning: true, signedReasoningOnly: true },
    [
      { text: 'signed', ...kept },
      { text: '', ...kept },
    ],
  ],
])('earlier reasoning with %j', async (options, expected) => {
  const [reply] = await convert([message('assistant', ...reasoning)], options)
  // If no reasoning is kept, the reply has no content and there may be no message to read it from.
  expect(reply?.content ?? []).toEqual(expected.map(part => ({ type: 'reasoning', ...part })))
})

test('only the newest pictures of tools go along, where the request format has room for them', async () => {
  // All calls share step 0, so their results lie in one tool message, the one that `find` returns
  // below.
  const viewed = (id: string) =>
    call(id, { stepIndex: 0, result: { file_path: `${id}.png` }, resultImageStorageKey: 'photo' })
  const parts = ['a', 'b', 'c'].map(viewed)
  // Room for two of three: `a`, the oldest, keeps its plain result, while `b` and `c` get their
  // pictures.
  const limited = { maxInlineToolResultImages: 2 }

  const outputs = async (options: ConversionOptions) => {
    const messages = await convert([message('assistant', ...parts)], options)
    const results = messages.find(({ role }) => role === 'tool')?.content
    const types = Array.isArray(results) ? results.map(part => 'output' in part && part.output.type) : []
    // `followed` is the content of a user message at the end. `toEqual` ignores undefined fields,
    // so the cases without one need not name it.
    return { types, followed: messages.at(-1)?.role === 'user' ? messages.at(-1)?.content : undefined }
  }
  expect(await outputs({ supportToolResultImages: true, ...limited })).toEqual({
    types: ['json', 'content', 'content'],
  })
  // Leaving `supportToolResultImages` out is not the same as false: here no picture is sent at
  // all.
  expect(await outputs(limited)).toEqual({ types: ['json', 'json', 'json'] })
  expect(await outputs({ supportToolResultImages: true, modelSupportVision: false })).toEqual({
    types: ['json', 'json', 'json'],
  })
  // With false, the results become text and the pictures follow in a user message, each behind a
  // line that names its file.
  expect(await outputs({ supportToolResultImages: false, ...limited })).toEqual({
    types: ['json', 'text', 'text'],
    followed: [
      { type: 'text', text: '[Image from view_image tool: b.png]' },
      { type: 'image', image: 'QUJD', mediaType: 'image/jpeg' },
      { type: 'text', text: '[Image from view_image tool: c.png]' },
      { type: 'image', image: 'QUJD', mediaType: 'image/jpeg' },
    ],
  })
})

test('Google gets a signature for the first call of each step that has none', async () => {
  const own = { google: { thoughtSignature: 'own' } }
  const parts = [
    call('a', { stepIndex: 0 }),
    call('b', { stepIndex: 0 }),
    call('c', { stepIndex: 1, providerMetadata: own }),
  ]
  // Of step 0 only `a` gets the filler and `b` stays without, while the signature that `c` brought
  // is not overwritten.
  const messages = await convert([message('assistant', ...parts)], { ensureGoogleFunctionCallSignatures: true })
  const calls = messages.flatMap(({ role, content }) => (role === 'assistant' && Array.isArray(content) ? content : []))
  expect(calls.map(part => 'providerOptions' in part && part.providerOptions?.google?.thoughtSignature)).toEqual([
    'skip_thought_signature_validator',
    undefined,
    'own',
  ])
})

test('the runtime prompt joins the first system message, or comes first', () => {
  const messages = [
    message('user', text('hi')),
    message('system', text('Be kind.')),
    message('system', text('Be brief.')),
  ]
  // The system message is found behind the user's, and the order stays. The blank and the line
  // break at the end of the prompt are trimmed.
  const [, system, other] = injectModelSystemPrompt('m', messages, 'none', 'system', 'It is noon. \n')
  expect(system?.contentParts).toEqual([text('Be kind.\n\nIt is noon.')])
  expect(other).toBe(messages[2])
  // The prompt went into a copy; the stored message must not change.
  expect(messages[1]?.contentParts).toEqual([text('Be kind.')])

  // Without a system message, a new one is put in front.
  const [first, second] = injectModelSystemPrompt('m', messages.slice(0, 1), 'none')
  expect(first).toMatchObject({ role: 'system', contentParts: [{ text: expect.stringContaining('Current model: m') }] })
  expect(second).toBe(messages[0])
})

test.each<[string, MessageContentPart[], boolean]>([
  ['a picture', [text(''), { type: 'image', storageKey: 'photo' }], true],
  ['a picture that is gone', [{ type: 'image', storageKey: 'gone' }], false],
  ['one with an empty text beside it', [text(''), { type: 'image', storageKey: 'gone' }], false],
])('a question of %s can be sent: %s', async (_, parts, sendable) => {
  // `every` is true for an empty list, so false also proves that a message came back, one with
  // nothing worth sending in it.
  expect((await convert([message('user', ...parts)])).every(hasSendableContent)).toBe(sendable)
})
