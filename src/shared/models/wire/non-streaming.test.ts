/*
 * Checks that a model which only gives whole replies can be read through streamText, and that the
 * reasoning then comes before the answer. The mock has doGenerate and no stream of its own, so the
 * wrapper must make one.
 */
import type { LanguageModelV4Content } from '@ai-sdk/provider'
import { streamText } from 'ai'
import { MockLanguageModelV4 } from 'ai/test'
import { expect, test } from 'vitest'
import { wrapOpenAICompatibleNonStreamingModel } from './non-streaming'

const answer: LanguageModelV4Content = { type: 'text', text: '42' }
const thought: LanguageModelV4Content = { type: 'reasoning', text: 'Hm.' }
const source: LanguageModelV4Content = { type: 'source', sourceType: 'url', id: '1', url: 'https://a.example' }

// Only a reply of exactly two parts, text and then reasoning, is turned round. The third row has
// three parts, so its order stays.
test.each([
  ['the answer in front of its reasoning', [answer, thought], ['reasoning', 'text']],
  ['reasoning in front', [thought, answer], ['reasoning', 'text']],
  ['more than these two', [answer, thought, source], ['text', 'reasoning', 'source']],
])('a whole reply with %s is read as a stream', async (_, content, types) => {
  const model = new MockLanguageModelV4({
    doGenerate: {
      content,
      finishReason: { unified: 'stop', raw: undefined },
      usage: {
        inputTokens: { total: 1, noCache: 1, cacheRead: 0, cacheWrite: 0 },
        outputTokens: { total: 1, text: 1, reasoning: 0 },
      },
      warnings: [],
    },
  })
  const result = streamText({ model: wrapOpenAICompatibleNonStreamingModel(model), prompt: '?' })
  expect((await result.content).map(part => part.type)).toEqual(types)
})
