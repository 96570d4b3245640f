import { expect, test } from 'vitest'
import { ORVENNA_PROVIDER } from '../../../shared/providers/orvenna'
import type { ProviderModelInfo } from '../../../shared/providers/provider-records'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import { getOfferedProviders, groupFavoriteModels, resolveFavoriteModels } from './offered-providers'

const withModels = (models: ProviderModelInfo[]) => ({
  customProviders: [ORVENNA_PROVIDER, { ...ORVENNA_PROVIDER, id: 'my-service' }],
  providers: { orvenna: { models, apiKey: 'secret' }, 'my-service': { models } },
})

test('a new user is offered the models of the standard service', () => {
  const [provider, ...others] = getOfferedProviders(createDefaultSettings())
  expect(provider?.id).toBe('orvenna')
  expect(provider?.models.length).toBeGreaterThan(5)
  expect(others).toEqual([])
})

test('only that service is offered, while it has models, and no list holds its key', () => {
  const providers = getOfferedProviders(withModels([{ modelId: 'a' }]))
  expect(providers.map(({ id }) => id)).toEqual(['orvenna'])
  expect(JSON.stringify(providers)).not.toContain('secret')
  expect(getOfferedProviders(withModels([]))).toEqual([])
})

test('favourites keep their order, and those without a model are not shown', () => {
  const providers = getOfferedProviders(withModels([{ modelId: 'a' }, { modelId: 'b' }]))
  const stored = ['b', 'gone', 'a'].map(model => ({ provider: 'orvenna', model }))
  const favorites = resolveFavoriteModels([...stored, { provider: 'my-service', model: 'a' }], providers)
  expect(favorites.map(({ model }) => model.modelId)).toEqual(['b', 'a'])
  expect([...groupFavoriteModels([{ model: { modelId: 'x' } }, ...favorites]).keys()]).toEqual(['unknown', 'orvenna'])
  expect(groupFavoriteModels(undefined).size).toBe(0)
})
