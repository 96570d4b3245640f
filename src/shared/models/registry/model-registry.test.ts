import { afterEach, expect, test } from 'vitest'
import { enrichModelFromRegistry, findModelInRegistry, type ModelMetadata, setRuntimeRegistry } from './model-registry'

const entry = (modelId: string, more: Partial<ModelMetadata> = {}): ModelMetadata => ({
  modelId,
  name: modelId,
  type: 'chat',
  capabilities: [],
  contextWindow: 0,
  maxOutput: 0,
  ...more,
})

const models = Object.fromEntries(
  ['gpt-4', 'gpt-4o', 'GPT-4O', 'gpt-4o-mini', 'qwen3'].map(modelId => [modelId, entry(modelId)]),
)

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

test('the registry fills in what it knows and leaves the names that people gave', () => {
  const seer = entry('seer', { name: 'Seer', capabilities: ['vision'], contextWindow: 8000, type: 'embedding' })
  setRuntimeRegistry({ openai: { seer } })
  expect(enrichModelFromRegistry({ modelId: 'seer-2', capabilities: ['tool_use'], maxOutput: 5 }, 'openai')).toEqual({
    modelId: 'seer-2',
    nickname: 'Seer',
    type: 'embedding',
    capabilities: ['vision'],
    contextWindow: 8000,
    maxOutput: 5,
  })
  const named = { modelId: 'seer', nickname: 'Mine', type: 'chat' as const }
  expect(enrichModelFromRegistry(named, 'openai')).toMatchObject(named)
  expect(enrichModelFromRegistry(named, 'claude')).toBe(named)
})
