// The catalogue that ships with the program. It is large: `loadBuiltInRegistry` brings it when it is needed.

import type { ModelRegistry } from './model-registry'
import snapshot from './models-dev.json'

/** The file's texts have wider types than the records; its test holds every record against them. */
export const MODELS_DEV_SNAPSHOT = snapshot as ModelRegistry
