/*
 * Runs the grouped list of hosted models through the filter for pickers and through the conversion
 * to provider models. Both work on one shared list, whose odd entries serve as the edge cases.
 */
import { expect, test } from 'vitest'
import { type HostedModel, listHostedModels, modelListToProviderModels } from './hosted-models'

const model = (modelId: string, modelName: string, more: Partial<HostedModel> = {}): [string, HostedModel] => [
  modelId,
  { modelId, modelName, costLevel: '', description: '', access: { available: true }, ...more },
]
/**
 * "missing" is named by a group but has no model, the context window of "big" is 0, and "small"
 * has an empty name.
 */
const list = {
  provider: { id: 'parlane', name: 'ParlaneAI' },
  groups: [
    { id: 'advanced', modelIds: ['big', 'missing', 'painter'] },
    { id: 'basic', modelIds: ['small'] },
  ],
  models: Object.fromEntries([
    model('big', 'Big One', { contextWindow: 0 }),
    model('painter', 'Painter', { type: 'image' }),
    model('small', '', { contextWindow: 8000 }),
  ]),
}

// Each row gives a title, what differs from a plain query, and the ids expected per group. In the
// favourites row "big" belongs to another provider, so "advanced" ends up empty and is left out
// altogether.
test.each([
  ['everything', {}, { advanced: ['big', 'painter'], basic: ['small'] }],
  ['groups without a match keep their header', { search: 'big' }, { advanced: ['big'], basic: [] }],
  ['the name of the service matches all', { search: 'parlaneai' }, { advanced: ['big', 'painter'], basic: ['small'] }],
  ['models taken off the list', { excludedModels: ['small'] }, { advanced: ['big', 'painter'], basic: [] }],
  [
    'favourites of this service only',
    {
      tab: 'favorite' as const,
      favoritedModels: [
        { provider: 'parlane', model: 'small' },
        { provider: 'other', model: 'big' },
      ],
    },
    { basic: ['small'] },
  ],
])('%s', (_, query, groups) => {
  // Compared as an object, so the order of models within a group counts, but not that of the
  // groups.
  const found = listHostedModels(list, { tab: 'all', search: '', ...query })
  expect(Object.fromEntries(found.map(({ id, models }) => [id, models.map(({ modelId }) => modelId)]))).toEqual(groups)
})

// A context window of 0 comes out as undefined, and the id without a model yields no entry.
test('as provider models they leave out what is unknown', () => {
  const models = modelListToProviderModels(list)
  expect(models.map(({ modelId, contextWindow }) => [modelId, contextWindow])).toEqual([
    ['big', undefined],
    ['painter', undefined],
    ['small', 8000],
  ])
})
