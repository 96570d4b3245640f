/*
 * Builds one factory from stubs and calls it twice, to see what is read anew for each model.
 */
import { expect, test, vi } from 'vitest'
import type { Settings } from '../../shared/settings/settings'
import { ModelFactory } from './model-factory'

test('a model is made with the settings of the moment, and own dependencies only when none are given', async () => {
  let language = 'en'
  const createDependencies = vi.fn(async () => 'own')
  const factory = new ModelFactory({
    settingsRepository: { getSettings: () => ({ language }) as Settings },
    loadConfig: async () => 'config',
    createDependencies,
    // Hands back its arguments as the model, so their order can be compared.
    resolveModel: (...parts) => parts,
  })
  expect(await factory.createModel({ modelId: 'm' }, 'given')).toEqual([
    { modelId: 'm' },
    { language },
    'config',
    'given',
  ])
  expect(createDependencies).not.toHaveBeenCalled()
  // The second call must see this change, so settings can't be kept from the first.
  language = 'de'
  expect(await factory.createModel({})).toEqual([{}, { language: 'de' }, 'config', 'own'])
})
