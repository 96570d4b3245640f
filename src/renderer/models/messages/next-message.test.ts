// A model that thinks and calls tools, in every format there is, and the next message of the same chat.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { z } from 'zod'
import { createWatchedDependencies } from '../../../../tests/services/model-dependencies'
import { type ModelService, startModelService } from '../../../../tests/services/model-service'
import type { Step } from '../../../../tests/services/replies'
import { getModel } from '../../../shared/models/get-model'
import { resolveReasoningReplayPolicy } from '../../../shared/models/reasoning/replay'
import type { BuiltInProviderId } from '../../../shared/providers/built-in'
import { createMessage } from '../../../shared/session/message'
import { convertToModelMessages } from './convert-messages'

/**
 * Shared by all rows of the table, which therefore have to run one after another: each scripts its
 * replies and then reads the latest request.
 */
let service: ModelService
beforeAll(async () => {
  service = await startModelService()
})
afterAll(() => service.close())

/**
 * One scripted reply: a thought, a text and a call. The call makes the model run the tool and ask
 * again.
 */
const step: Step[] = [{ reasoning: 'Look first.' }, { text: 'A moment.' }, { toolCall: 'look', input: {} }]
const tools = { look: { inputSchema: z.object({}), execute: async () => 'It flies.' } }
const credentials = { apiKey: 'k', accessKey: 'a', secretKey: 's' }

// `shows` says whether the thoughts arrive in the reply's parts, `returns` whether their text goes
// out again with the next message. The two differ for qwen, which shows three thoughts and sends
// none back.
test.each<[provider: BuiltInProviderId, modelId: string, shows: boolean, returns: boolean]>([
  ['qwen', 'qwen3.7-plus', true, false],
  ['moonshot', 'kimi-k3', true, true],
  ['deepseek', 'deepseek-v4-pro', true, true],
  ['openai', 'gpt-5.6-sol', false, false], // whose chat completions keep the thoughts to themselves
  ['openai-responses', 'gpt-5.6-sol', true, false],
  ['claude', 'claude-opus-5', true, true],
  ['gemini', 'gemini-3.7-flash', true, false],
  ['openrouter', 'openai/gpt-5.4', true, false],
  ['mistral-ai', 'mistral-medium-3-5', true, false],
  ['bedrock', 'us.anthropic.claude-opus-5', true, false],
  ['vercel-ai-gateway', 'openai/gpt-5.4', true, false],
])('%s: three steps with tools, and then another message', async (provider, modelId, shows, returns) => {
  const { dependencies } = createWatchedDependencies(service.origin)
  const model = getModel(
    { provider, modelId },
    { providers: { [provider]: credentials } },
    { uuid: 'test' },
    dependencies,
  )
  // Goes to the conversion as its options, so what is replayed depends on both provider and model.
  const replay = resolveReasoningReplayPolicy(provider, model)
  const convert = (messages: Parameters<typeof convertToModelMessages>[0]) =>
    convertToModelMessages(messages, async () => '', replay)
  const chat = [createMessage('user', 'What is that?')]

  // A single chat call uses up four replies: three that call the tool and a last one with only
  // text, which ends the loop. All are scripted before it starts.
  for (let count = 0; count < 3; count++) service.script(step)
  service.script('A kite.')
  const { contentParts } = await model.chat(await convert(chat), { tools })
  const thoughts = contentParts.filter(({ type }) => type === 'reasoning')
  expect(thoughts).toHaveLength(shows ? 3 : 0)
  expect(contentParts.filter(({ type }) => type === 'tool-call')).toHaveLength(3)
  expect(contentParts.at(-1)).toMatchObject({ text: 'A kite.' })

  service.script('Yes.')
  // The parts of all four replies become one assistant message, which the conversion has to take
  // apart into steps again.
  const next = [...chat, { ...createMessage('assistant'), contentParts }, createMessage('user', 'Does it fly?')]
  expect((await model.chat(await convert(next), { tools })).contentParts.at(-1)).toMatchObject({ text: 'Yes.' })
  const request = service.requests.at(-1)
  expect(request?.asked?.messages.at(-1)).toMatchObject({ role: 'user', text: 'Does it fly?' })
  // One tool message for each step. Calls of different steps that ended up in one batch would give
  // fewer.
  expect(request?.asked?.messages.filter(({ role }) => role === 'tool')).toHaveLength(3)
  // Splitting gives one piece more than there are matches: 4 means that all three thoughts are in
  // the body, 1 that none is. Searching the whole body works wherever a format puts them.
  expect(JSON.stringify(request?.body).split('Look first.')).toHaveLength(returns ? 4 : 1)
})
