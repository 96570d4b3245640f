/*
 * Tests the lookup of model facts by id, the merging of those facts into stored records, and the
 * form of the built-in catalogue. The registry is state of the module, shared by the tests here,
 * so each one that sets a runtime catalogue has it cleared afterwards. The last test needs that:
 * loading does nothing while a runtime catalogue is set.
 */
import { afterEach, expect, test } from 'vitest'
import { z } from 'zod'
import { ModelProviderEnum } from '../../providers/provider-records'
import { getAllProviders } from '../../providers/registry'
import {
  enrichModelFromRegistry,
  findModelInRegistry,
  getRegistry,
  getRegistryModelMeta,
  loadBuiltInRegistry,
  type ModelMetadata,
  setRuntimeRegistry,
} from './model-registry'

/**
 * Sizes of 0 mean unknown, so a test states just the facts that it is about.
 */
const entry = (modelId: string, more: Partial<ModelMetadata> = {}): ModelMetadata => ({
  modelId,
  name: modelId,
  type: 'chat',
  capabilities: [],
  contextWindow: 0,
  maxOutput: 0,
  ...more,
})

/**
 * Two ids differ in case alone; the earlier one has to win.
 */
const models = Object.fromEntries(
  ['gpt-4', 'gpt-4o', 'GPT-4O', 'gpt-4o-mini', 'qwen3'].map(modelId => [modelId, entry(modelId)]),
)

// An id may be cut at a dash, colon or dot, and the longest known beginning wins. "gpt-4omni" goes
// on without such a mark after "gpt-4o", so it is no variant of it. A vendor before a slash isn't
// removed.
test.each([
  ['Gpt-4o', 'gpt-4o'],
  ['gpt-4o-2024-08-06', 'gpt-4o'],
  ['gpt-4o-mini-2024', 'gpt-4o-mini'],
  ['gpt-4.1', 'gpt-4'],
  ['qwen3:8b', 'qwen3'],
  ['gpt-4omni', undefined],
  ['qwen35', undefined],
  ['openai/gpt-4o', undefined],
])('%s is a %s', (modelId, found) => {
  expect(findModelInRegistry(modelId, models)?.modelId).toBe(found)
})

afterEach(() => setRuntimeRegistry(undefined))

test('the registry knows a model better than a stored record does, and leaves the names that people gave', () => {
  const seer = entry('seer', { name: 'Seer', capabilities: ['vision'], contextWindow: 8000, type: 'embedding' })
  setRuntimeRegistry({ openai: { seer } })
  const stored = { capabilities: ['tool_use' as const], contextWindow: 4000, maxOutput: 5 }
  // Known abilities and window replace the stored ones, but the registry's output size is 0, so
  // the stored 5 stays. The id keeps its spelling, as case doesn't matter for the match.
  expect(enrichModelFromRegistry({ ...stored, modelId: 'Seer' }, 'openai')).toEqual({
    modelId: 'Seer',
    nickname: 'Seer',
    type: 'embedding',
    capabilities: ['vision'],
    contextWindow: 8000,
    maxOutput: 5,
  })
  const named = { modelId: 'seer', nickname: 'Mine', type: 'chat' as const }
  expect(enrichModelFromRegistry(named, 'openai')).toMatchObject(named)
  // No record under this provider, so the very same object comes back.
  expect(enrichModelFromRegistry(named, 'claude')).toBe(named)
})

test('a new model that extends the id of an older one keeps its own name and sizes', () => {
  const old = entry('seer', { name: 'Seer', capabilities: ['vision'], contextWindow: 8000, maxOutput: 100 })
  setRuntimeRegistry({ openai: { seer: old } })
  const added = { modelId: 'seer-2', capabilities: ['tool_use' as const], contextWindow: 900_000 }
  // "seer-2" is found through "seer", which may then just fill gaps: the output size and the type.
  // The nickname is there as undefined, which `toEqual` ignores.
  expect(enrichModelFromRegistry(added, 'openai')).toEqual({ ...added, maxOutput: 100, type: 'chat' })
})

test('the catalogue that ships with the program is of the form that readers rely on', async () => {
  // Has to run before the load, while the built-in catalogue is still empty.
  expect(getRegistryModelMeta('gemini', 'gemini-2.5-pro')).toBeUndefined()
  await loadBuiltInRegistry()
  const registry = getRegistry()
  // Strict, so a field that isn't named here fails the test instead of passing unnoticed.
  const Entry = z.strictObject({
    modelId: z.string(),
    name: z.string().min(1),
    type: z.enum(['chat', 'embedding', 'rerank']),
    capabilities: z.array(z.enum(['tool_use', 'reasoning', 'vision'])),
    contextWindow: z.int().min(0),
    maxOutput: z.int().min(0),
    costInput: z.number().optional(),
    costOutput: z.number().optional(),
    family: z.string().optional(),
    releaseDate: z
      .string()
      .regex(/^\d{4}-\d\d(-\d\d)?$/)
      .optional(),
    status: z.enum(['deprecated', 'beta']).optional(),
  })
  for (const [provider, models] of Object.entries(registry)) {
    expect(Object.values(ModelProviderEnum)).toContain(provider)
    // The key of an entry and the id inside it must agree, because the lookup goes by the key and
    // the comparison of models by the id.
    for (const [modelId, model] of Object.entries(models)) expect(Entry.parse(model).modelId).toBe(modelId)
  }
  expect(Object.keys(registry.deepseek!)).toHaveLength(5)
  for (const { id, modelsDevProviderId } of getAllProviders()) {
    // A provider that names a source in the catalogue must have at least one model; the id is
    // passed along so that a failure shows which one.
    if (modelsDevProviderId) expect(Object.keys(registry[id] ?? {}), id).not.toEqual([])
  }
  // A second load must return early and keep the object, since readers may tie what they derive to
  // its identity.
  await loadBuiltInRegistry()
  expect(getRegistry()).toBe(registry)
})
