/*
 * Runs the cache of the model registry against a storage and a download that exist only in memory.
 * Each test builds a cache with a stored text and a scripted answer, lets it load or refresh, and
 * then looks at the registry that the whole program shares. Since that registry lives outside the
 * cache, it has to be reset between tests.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  getRegistry,
  getRegistryVersion,
  type ModelRegistry,
  setRuntimeRegistry,
} from '../../../shared/models/registry/model-registry'
import { ModelRegistryCache } from './model-registry-cache'

const DAY = 24 * 60 * 60 * 1000
const registryOf = (provider: string, modelId: string): ModelRegistry => ({
  [provider]: {
    [modelId]: { modelId, name: modelId, type: 'chat', capabilities: [], contextWindow: 1, maxOutput: 0 },
  },
})
const knows = (provider: string, modelId: string) => getRegistry()[provider]?.[modelId] !== undefined

function createCache({ stored = null, answer }: { stored?: string | null; answer: ModelRegistry | Error }) {
  let blob = stored
  const download = vi.fn(async () => {
    if (answer instanceof Error) throw answer
    return JSON.stringify(answer)
  })
  const storage = {
    getBlob: async () => blob,
    setBlob: async (_key: string, text: string) => {
      blob = text
    },
  }
  return { cache: new ModelRegistryCache({ storage, download }), download, readBlob: () => blob }
}

/**
 * A negative age gives a timestamp in the future.
 */
const storedBefore = (age: number) =>
  JSON.stringify({ timestamp: Date.now() - age, data: registryOf('openai', 'kept') })

afterEach(() => {
  setRuntimeRegistry(undefined)
  vi.restoreAllMocks()
})

test('what is fetched is known at the next start, and not fetched again for a week', async () => {
  const first = createCache({ answer: registryOf('openai', 'new') })
  // The second call starts the refresh; the first, once the copy is loaded, joins it or finds it
  // just done. Either way there is one download.
  await Promise.all([first.cache.prefetchModelRegistry(), first.cache.forceRefreshRegistry()])
  expect(first.download).toHaveBeenCalledOnce()
  expect(knows('openai', 'new')).toBe(true)
  expect(knows('gemini', 'gemini-2.5-pro')).toBe(true) // which the answer did not name

  // Stands for a restart: only the stored text is carried over to the next cache.
  setRuntimeRegistry(undefined)
  const next = createCache({ stored: first.readBlob(), answer: registryOf('openai', 'newer') })
  await next.cache.prefetchModelRegistry()
  expect(next.download).not.toHaveBeenCalled()
  expect(knows('openai', 'new')).toBe(true)
})

test.each([
  ['six days', 6, 'kept', false],
  ['eight days', 8, 'new', true],
  ['next year, made while the clock was ahead,', -365, 'new', true],
])('a copy of %s', async (_, days, known, isFetched) => {
  // The limit is seven days in either direction: 6 is below it, while 8 and -365 are beyond it and
  // lead to a download.
  const { cache, download } = createCache({ stored: storedBefore(days * DAY), answer: registryOf('openai', 'new') })
  await cache.prefetchModelRegistry()
  expect(knows('openai', known)).toBe(true)
  expect(download.mock.calls.length > 0).toBe(isFetched)
})

// The third copy is valid JSON of the right outline, but its model lacks a name and limits, so the
// check of the single models turns it down.
test.each([
  ['without a copy', null],
  ['with a damaged copy', '{"timestamp":1,"data":{"openai":'],
  ['with a copy that is something else', '{"timestamp":1,"data":{"openai":{"a":{"modelId":"a"}}}}'],
  ['with an old copy', storedBefore(8 * DAY)],
])('a failed refresh %s loses nothing', async (_, stored) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { cache, readBlob } = createCache({ stored, answer: new Error('HTTP 503') })
  await cache.loadRegistry()
  const [registry, version] = [getRegistry(), getRegistryVersion()]
  // Without this, two empty registries would pass as nothing lost.
  expect(Object.keys(registry)).not.toEqual([])
  await cache.forceRefreshRegistry()
  expect([getRegistry(), getRegistryVersion()]).toEqual([registry, version])
  // A failed download returns before anything is written, so even a damaged text stays as it was.
  expect(readBlob()).toBe(stored)
})
