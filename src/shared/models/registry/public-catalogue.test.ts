/*
 * Feeds small hand-made documents to `transformFullResponse` and checks which models come out,
 * under which provider ids and with which capabilities. `entry` makes one valid record, and `read`
 * puts records under the key `openai` and returns that provider's part of the registry. Since a
 * document without a usable model throws, `read` needs at least one good entry.
 */
import { expect, test } from 'vitest'
import { transformFullResponse } from './public-catalogue'

/**
 * `more` is spread last, so a case can replace any field, the id included.
 */
const entry = (id: string, more: object = {}) => ({
  id,
  name: id.toUpperCase(),
  tool_call: true,
  modalities: { input: ['text'], output: ['text'] },
  limit: { context: 1000, output: 10 },
  ...more,
})

function read(...entries: unknown[]) {
  // A value without an id is keyed by its position, so the nameless object and the null of the
  // bad-entry test still reach the reader, as `1` and `2`.
  const models = Object.fromEntries(entries.map((value, index) => [(value as { id?: string })?.id ?? index, value]))
  return transformFullResponse({ openai: { models } }).openai ?? {}
}

test('each provider gets the models that the catalogue has under its key', () => {
  const registry = transformFullResponse({
    openai: { models: { a: entry('a') } },
    moonshotai: { models: { b: entry('b') } },
    nobody: { models: { c: entry('c') } },
    deepseek: 'closed',
  })
  const ids = Object.fromEntries(Object.entries(registry).map(([id, models]) => [id, Object.keys(models).join()]))
  // One catalogue key can serve two provider ids. `nobody` belongs to no provider, and `deepseek`
  // holds a string instead of an object, so neither gets a key in the result.
  expect(ids).toEqual({ openai: 'a', 'openai-responses': 'a', moonshot: 'b', 'moonshot-cn': 'b' })
})

test.each([
  [
    'a model that thinks and sees films',
    { reasoning: true, modalities: { input: ['video'] } },
    'tool_use,reasoning,vision',
  ],
  ['one whose chat variant does not think', { id: 'gpt-5.3-chat-latest', reasoning: true }, 'tool_use'],
])('%s', (_, more, capabilities) => {
  const [model] = Object.values(read(entry('gpt-5.3', more)))
  expect(model?.capabilities.join()).toBe(capabilities)
})

test('one bad entry costs only itself, and what writes no text is left out', () => {
  const models = read(
    entry('good', { limit: 'much', cost: { input: 1 } }),
    { name: 'Without an id' },
    null,
    entry('painter', { modalities: { output: ['image'] } }),
    entry('filmer', { family: 'veo' }),
    entry('text-embedding-9'),
  )
  expect(models).toMatchObject({
    good: { name: 'GOOD', type: 'chat', contextWindow: 0, costInput: 1 },
    'text-embedding-9': { type: 'embedding', contextWindow: 1000, maxOutput: 10 },
  })
  // `toMatchObject` lets extra keys pass, so the exact list is checked on its own.
  expect(Object.keys(models)).toEqual(['good', 'text-embedding-9'])
})

test.each([[{ error: 'Too many requests' }], [[]], [null], [{ openai: { models: {} } }], ['<html>']])(
  '%j is no catalogue',
  document => expect(() => transformFullResponse(document)).toThrow(),
)
