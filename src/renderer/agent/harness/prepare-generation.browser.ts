/*
 * Runs the whole preparation of a request and looks at the messages that would go to the model.
 * Each test hands a short conversation to prepare, which fills in a plain request and a model that
 * can do everything, lets the test override either, and boils the result down to one line per
 * message. The expectations are therefore about roles, order and text, not about the exact shape
 * of the parts.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Message, MessageContentPart, MessageRole } from '../../../shared/session/message'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import type { PreparationRequest } from '../../engine/generation/generation-dependencies'
import { platform } from '../../platform/desktop/platform'
import { prepareAgentGenerationHarness } from './prepare-generation'

beforeEach(() => {
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
})

/**
 * One time for all messages: no pause lies between them, so no reminder of the time gets into the
 * expected lists.
 */
const now = Date.now()
const message = (role: MessageRole, ...contentParts: MessageContentPart[]): Message => ({
  id: crypto.randomUUID(),
  role,
  timestamp: now,
  contentParts,
})
const text = (value: string): MessageContentPart => ({ type: 'text', text: value })

/** The last message is the one that the reply is written into. */
async function prepare(messages: Message[], request: object = {}, model: object = {}) {
  // The request is spread over the defaults, so a test can move targetMessageIndex or bring its
  // own settings. The model comes after it and is changed only through the third argument.
  const { coreMessages, chatOptions } = await prepareAgentGenerationHarness({
    session: { id: 'chat', name: '', messages },
    settings: { provider: 'orvenna' },
    globalSettings: createDefaultSettings(),
    messages,
    targetMessageIndex: messages.length - 1,
    attachments: { read: async () => null },
    preserveLastPromptMessageToolCalls: false,
    ...request,
    model: {
      modelId: 'm',
      isSupportToolUse: () => true,
      isSupportVision: () => true,
      isSupportSystemMessage: () => true,
      ...model,
    },
  } as unknown as PreparationRequest)
  // Parts are joined with "|", and one without text shows its type instead, so "user: Why?|Why?"
  // is a single message of two parts.
  const sent = coreMessages.map(({ role, content }) => {
    const texts =
      typeof content === 'string' ? [content] : content.map(part => ('text' in part ? part.text : part.type))
    return `${role}: ${texts.join('|')}`
  })
  return { sent, chatOptions }
}

const reply = message('assistant')
const question = message('user', text('Why?'))

test('a model gets the conversation before the reply, under the instructions and what it should know of the moment', async () => {
  // The failed answer is left out, which brings the two questions side by side, and they are sent
  // as one user message. With the system message that makes two; the empty reply at the end is the
  // target and isn't sent.
  const failed = { ...message('assistant', text('Half')), error: 'lost' }
  const { sent } = await prepare([message('system', text('Be kind.')), question, failed, question, reply])
  expect(sent).toHaveLength(2)
  expect(sent[0]).toMatch(/^system: Be kind\.\n\n.*Current model: m/s)
  expect(sent[1]).toBe('user: Why?|Why?')
})

test('a model that takes no system message reads it from the user', async () => {
  const { sent } = await prepare(
    [message('system', text('Be kind.')), question, reply],
    {},
    { isSupportSystemMessage: () => false },
  )
  // One message in all: the instructions become the first part of the user's message, and the
  // question stays the last.
  expect(sent).toEqual([expect.stringMatching(/^user: Be kind\..*\|Why\?$/s)])
})

test('without tools earlier calls are told as text', async () => {
  const call = { type: 'tool-call', toolCallId: '1', toolName: 'look', result: 'a kite' } as const
  // The same call twice, once finished and once paused. The expected text tells of it once, so the
  // paused one must leave no trace.
  const earlier = message('assistant', { ...call, state: 'result' }, { ...call, state: 'paused' })
  const { sent } = await prepare([question, earlier, question, reply])
  expect(sent).toContain('assistant: [tool look]\nresult: a kite')

  const explained = { ...earlier, contentParts: [...earlier.contentParts, text('A kite.')] }
  // For this API style the text after a call is expected to begin with a blank line, which keeps
  // it apart from the result before it.
  const completions = await prepare([question, explained, question, reply], {}, { apiStyle: 'openai' })
  expect(completions.sent).toContain('assistant: [tool look]\nresult: a kite|\n\nA kite.')
})

test('old tool results are left out when the conversation nears the end of the window', async () => {
  const call = { type: 'tool-call', toolCallId: '1', toolName: 'look', state: 'result', result: 'a kite' } as const
  // Three rounds make three results, and their questions alone bring 3000 tokens by their
  // tokenCount: next to nothing in a window of 200,000, but a good part of one of 8000.
  const round = [{ ...question, tokenCount: 1000 }, message('assistant', call, text('Seen.'))]
  const settings = { provider: 'mine', modelId: 'm' }
  const withWindow = (contextWindow: number) => ({
    settings,
    globalSettings: { ...createDefaultSettings(), providers: { mine: { models: [{ modelId: 'm', contextWindow }] } } },
  })
  const countKites = async (contextWindow: number) => {
    const { sent } = await prepare([...round, ...round, ...round, question, reply], withWindow(contextWindow))
    // Splitting at the text gives one piece more than there are matches, hence the minus one.
    return sent.join().split('a kite').length - 1
  }
  expect(await countKites(200_000)).toBe(3)
  expect(await countKites(8000)).toBe(2)
})

test('a reply that goes on is part of what the model reads, though it is being written', async () => {
  const begun = { ...message('assistant', text('Because')), generating: true }
  // Index 2 lies behind both messages, so the unfinished answer counts as part of the conversation
  // and not as the target. Whether it is sent then hangs on preserveLastPromptMessageToolCalls
  // alone: without it, the message still marked as generating is dropped and the question comes
  // last.
  const options = { targetMessageIndex: 2, preserveLastPromptMessageToolCalls: true }
  expect((await prepare([question, begun], options)).sent.at(-1)).toBe('assistant: Because')
  expect((await prepare([question, begun], { targetMessageIndex: 2 })).sent.at(-1)).toBe('user: Why?')
})

test('a picture for a model that sees none is refused before anything is sent', async () => {
  const picture = message('user', { type: 'image', storageKey: 'k' })
  // The preparation itself rejects, so a caller never gets messages to send. The name in the
  // detail is what tells this refusal from other errors.
  await expect(prepare([picture, reply], {}, { isSupportVision: () => false })).rejects.toMatchObject({
    detail: { name: 'model_not_support_image_2' },
  })
})
