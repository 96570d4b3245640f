/*
 * Checks which models a search, a filter or the favourites tab leaves of several providers, and
 * that the count agrees with the lists. All rows share one source and change only parts of the
 * query.
 */
import { expect, test } from 'vitest'
import { countModels, listProviderModels, type ModelQuery } from './model-search'
import type { OfferedProvider } from './offered-providers'

const provider = (id: string, name: string, models: OfferedProvider['models']): OfferedProvider => ({
  id,
  name,
  type: 'openai',
  models,
})
/**
 * "hammer-1" has no type and is listed like the chat model, while "vectors" turns up only when a
 * filter asks for embeddings.
 */
const forge = provider('forge', 'The Smithy', [
  { modelId: 'hammer-1', nickname: 'Hammer' },
  { modelId: 'tongs', type: 'chat' },
  { modelId: 'vectors', type: 'embedding' },
])
const mill = provider('mill', 'Mill', [{ modelId: 'hammer-mill' }])
/**
 * Its model would match a search for "hammer" and is a favourite too, yet no row expects it.
 */
const hosted = provider('parlane-ai', 'ParlaneAI', [{ modelId: 'hammer' }])
/**
 * The favourites name the mill before the forge, the reverse of the providers, so the expected
 * order shows which of the two is followed.
 */
const source = {
  providers: [hosted, forge, mill],
  favoritedModels: [
    { provider: mill, model: { modelId: 'hammer-mill' } },
    { provider: forge, model: { modelId: 'hammer-1', nickname: 'Hammer' } },
    { provider: hosted, model: { modelId: 'hammer' } },
  ],
}

test.each<[string, Partial<ModelQuery>, string[]]>([
  ['no search', {}, ['hammer-1', 'tongs', 'hammer-mill']],
  ['a nickname', { search: ' HAMMER ' }, ['hammer-1', 'hammer-mill']],
  ['a provider by name', { search: 'smith' }, ['hammer-1', 'tongs']],
  ['a provider by id', { search: 'forge' }, ['hammer-1', 'tongs']],
  ['a filter that asks for another kind', { modelFilter: ({ type }) => type === 'embedding' }, ['vectors']],
  ['favourites in their order', { tab: 'favorite' }, ['hammer-mill', 'hammer-1']],
  ['a search among them', { tab: 'favorite', search: 'smith' }, ['hammer-1']],
  ['nothing found', { search: 'anvil' }, []],
])('%s', (_, query, modelIds) => {
  // Flattened across providers, so a row checks the models and their order but not which provider
  // they are listed under.
  const lists = listProviderModels(source, { tab: 'all', search: '', ...query })
  expect(lists.flatMap(({ models }) => models.map(({ modelId }) => modelId))).toEqual(modelIds)
  expect(countModels(lists)).toBe(modelIds.length)
})
