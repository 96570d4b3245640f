/*
 * Feeds the parser documents that differ from a valid one in a single point, then gives the fetch
 * faked answers. Each refused case names its message, which also shows at what stage the parser
 * stopped: the frame, the entries or the default.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { catalogue } from '../../../../tests/services/catalogue'
import { fetchOrvennaCatalog, parseOrvennaCatalog } from './orvenna-catalog'

const entry = { id: 'a', name: 'A', input: ['text'] }
/**
 * Each given model is laid over the valid `entry`, so `{}` means that entry unchanged and two of
 * them repeat the id `a`. The changes come last and can replace any field.
 */
const document = (changes: object, ...models: object[]) => ({
  schemaVersion: 1,
  models: models.length ? models.map(model => ({ ...entry, ...model })) : [entry],
  defaultModel: 'a',
  ...changes,
})
/**
 * The first keeps the id `a`, which the default names; the others are `a1`, `a2` and so on, so
 * none repeats.
 */
const many = (count: number) => Array.from({ length: count }, (_, index) => ({ id: index ? `a${index}` : 'a' }))

test('the published document becomes the models of the pickers', () => {
  const models = parseOrvennaCatalog(catalogue)
  expect(models).toHaveLength(catalogue.models.length)
  expect(models[0]).toEqual({
    modelId: 'claude-fable-5-1',
    nickname: 'Claude Fable 5.1',
    type: 'chat',
    capabilities: ['tool_use', 'vision'],
  })
  // The largest count that passes; 101 is refused below.
  expect(parseOrvennaCatalog(document({}, ...many(100)))).toHaveLength(100)
})

test.each([
  ['another version', document({ schemaVersion: 2 }), 'Invalid catalog'],
  ['no document', null, 'Invalid catalog'],
  ['no models', document({ models: [] }), 'Invalid catalog'],
  ['101 models', document({}, ...many(101)), 'Invalid catalog'],
  ['an id with a blank', document({}, {}, { id: 'a b' }), 'Invalid model'],
  ['an id of 101 characters', document({}, {}, { id: 'b'.repeat(101) }), 'Invalid model'],
  ['a name of 121 characters', document({}, { name: 'A'.repeat(121) }), 'Invalid model'],
  ['pictures without text', document({}, { input: ['image'] }), 'Invalid model'],
  ['sound', document({}, { input: ['text', 'audio'] }), 'Invalid model'],
  ['an id given twice', document({}, {}, {}), 'Invalid default'],
  ['an unknown default', document({ defaultModel: 'b' }), 'Invalid default'],
])('a document with %s is refused whole', (_, value, message) => {
  expect(() => parseOrvennaCatalog(value)).toThrow(message)
})

afterEach(() => vi.unstubAllGlobals())

// The blanks exceed the limit of 100,000 by one. For the web page the parser of the platform words
// the error, so only "JSON" is matched.
test.each([
  ['refuses', new Response('{}', { status: 503 }), 'Model list unavailable'],
  ['never ends', new Response(' '.repeat(100_001)), 'Model list too large'],
  ['is a web page', new Response('<html>'), 'JSON'],
])('an answer that %s is an error', async (_, response, message) => {
  vi.stubGlobal('fetch', async () => response)
  await expect(fetchOrvennaCatalog(new AbortController().signal)).rejects.toThrow(message)
})
