// With scripted models in place of real ones: each gets its script by the model's id.
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatCallOptions } from '../../../shared/models/call/model-call'
import { createMessage } from '../../../shared/session/message'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { currentModelFactory } from '../../models/dependencies/create-model'
import { setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { askForText, type TextRequest } from './ask-for-text'

/**
 * The limit of 20 is there so that its loss can be seen: ask drops maxTokens before createModel,
 * and the table of cases expects undefined for each model asked.
 */
const own = { provider: 'mine', modelId: 'own', maxTokens: 20 }
const session = { id: 'chat', settings: own }
const messages = [createMessage('user', 'Name it')]
const service = (id: string, contextWindow?: number) => ({
  [id]: { models: [{ modelId: 'first', contextWindow }] },
})

/**
 * Settings of the models in order of creation. A first choice passed over for its key or window
 * leaves no entry, while one that fails does.
 */
let asked: SessionSettings[]
type Answer = { text: string; finishReason?: string }
let answer: (modelId: string, call: ChatCallOptions) => Answer | Promise<Answer>

beforeEach(() => {
  asked = []
  answer = modelId => ({ text: `by ${modelId}` })
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  vi.spyOn(currentModelFactory, 'createModel').mockImplementation(async settings => {
    asked.push(settings)
    return {
      isSupportSystemMessage: () => true,
      isSupportVision: () => false,
      async chat(_: unknown, call: ChatCallOptions) {
        const { text, finishReason = 'stop' } = await answer(settings.modelId ?? '', call)
        return { contentParts: [{ type: 'text', text }], finishReason }
      },
    } as any
  })
  setRendererApplication({
    settings: {
      // With 5000 tokens wanted, "small" with its window of 1000 is passed over, and "large" with
      // 100,000 has room. Both are among customProviders, so neither needs a key.
      getSettings: () => ({
        customProviders: [{ id: 'small' }, { id: 'large' }, { id: 'orvenna' }],
        providers: { ...service('small', 1000), ...service('large', 100_000), orvenna: { apiKey: '' } },
      }),
    },
  } as any)
})

const ask = (provider: string, request: Partial<TextRequest> = {}) =>
  askForText({ session, messages, firstChoice: { provider, model: 'first' }, tokens: 5000, ...request })

test.each([
  ['answers', 'large', 'First', ['first']],
  ['has no key', 'orvenna', 'First', ['own']],
  ['is too small', 'small', 'First', ['own']],
  ['fails', 'large', new Error('Gone'), ['first', 'own']],
  ['says nothing', 'large', ' ', ['first', 'own']],
  ['never answers', 'large', null, ['first', 'own']],
  ['is cut off', 'large', { text: 'Fir', finishReason: 'length' }, ['first', 'own']],
])('the first choice %s', async (_, provider, outcome, models) => {
  // A null outcome gives a promise that settles only on abort. Of the 200 ms, the first choice
  // gets min(60,000, 100) = 100 and the chat's own model the other 100.
  answer = (modelId, { signal }) => {
    if (modelId === 'own') return { text: 'Own' }
    if (outcome instanceof Error) throw outcome
    if (!outcome) return new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)))
    return typeof outcome === 'string' ? { text: outcome } : outcome
  }
  expect(await ask(provider, { silenceLimit: 200 })).toBe(models.includes('own') ? 'Own' : 'First')
  expect(asked.map(({ modelId }) => modelId)).toEqual(models)
  expect(asked.every(({ maxTokens }) => maxTokens === undefined)).toBe(true)
})

test('nobody else is asked after a stop, nor when the first choice is the chat’s own model', async () => {
  const stop = new AbortController()
  // The stop falls within the first call, so askForText finds its signal aborted in the catch and
  // rethrows instead of turning to the next model.
  answer = () => {
    stop.abort()
    throw stop.signal.reason
  }
  await expect(ask('large', { signal: stop.signal })).rejects.toThrow('abort')
  expect(asked).toHaveLength(1)
  answer = () => ({ text: '' })
  // Provider and model equal those of the chat, so the attempt with a first choice is skipped and
  // "asked" grows by one only, from 1 to 2.
  await expect(ask('mine', { firstChoice: { provider: 'mine', model: 'own' } })).rejects.toThrow('empty')
  expect(asked).toHaveLength(2)
})

test('two silent models together are waited for no longer than one', async () => {
  vi.useFakeTimers()
  try {
    answer = (_, { signal }) =>
      new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason), { once: true }))
    // The first choice has min(60,000, 150,000) ms and the chat's own model the remaining 240,000,
    // together the five minutes advanced below. The catch is attached before time moves, so that
    // the rejection is handled when it comes.
    const outcome = ask('large').catch(String)
    await vi.advanceTimersByTimeAsync(5 * 60_000)
    // Real time must be back before the race, or its 100 ms would never pass. Were the outcome
    // still pending then, the race would give undefined and the check would fail.
    vi.useRealTimers()
    expect(await Promise.race([outcome, new Promise(resolve => setTimeout(resolve, 100))])).toContain('in time')
    expect(asked).toHaveLength(2)
  } finally {
    vi.useRealTimers()
  }
})
