// The catalogue that ships with the program. It is large: `loadBuiltInRegistry` brings it when it is needed.
import { getAllProviders } from '../../providers/registry'
import type { ModelRegistry, ProviderModels } from './model-registry'
import snapshot from './models-dev.json'

/** The file's texts have wider types than the records; its test holds every record against them. */
const stored = snapshot as ModelRegistry

/** The file has each list once, and two of our providers may have the same models. */
const byCatalogueKey = new Map<string | undefined, ProviderModels>()
for (const { id, modelsDevProviderId: key } of getAllProviders()) {
  const models = stored[id]
  if (key && models) byCatalogueKey.set(key, models)
}

export const MODELS_DEV_SNAPSHOT: ModelRegistry = Object.fromEntries(
  getAllProviders().flatMap(({ id, modelsDevProviderId: key }) => {
    const models = byCatalogueKey.get(key)
    return models ? [[id, models]] : []
  }),
)
