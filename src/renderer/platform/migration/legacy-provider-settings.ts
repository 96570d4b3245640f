// Once the settings were flat: each provider had fields of its own among all others.
import { isNil, omitBy, uniqBy } from 'es-toolkit'
import { openai } from '../../../shared/providers/built-in/openai'
import {
  type CustomProviderBaseInfo,
  ModelProviderEnum,
  ModelProviderType,
  type ProviderModelInfo,
  type ProviderSettings,
} from '../../../shared/providers/provider-records'
import { getLogger } from '../logging/logger'

type Fields = Readonly<Record<string, unknown>>

/** The field that held the model chosen for a provider. */
export const LEGACY_PROVIDER_MODEL_KEYS: Readonly<Record<string, string>> = {
  [ModelProviderEnum.ParlaneAI]: 'parlaneAIModel',
  [ModelProviderEnum.OpenAI]: 'model',
  [ModelProviderEnum.Claude]: 'claudeModel',
  [ModelProviderEnum.Gemini]: 'geminiModel',
  [ModelProviderEnum.Ollama]: 'ollamaModel',
  [ModelProviderEnum.LMStudio]: 'lmStudioModel',
  [ModelProviderEnum.DeepSeek]: 'deepseekModel',
  [ModelProviderEnum.SiliconFlow]: 'siliconCloudModel',
  [ModelProviderEnum.Azure]: 'azureDeploymentName',
  [ModelProviderEnum.XAI]: 'xAIModel',
  [ModelProviderEnum.Perplexity]: 'perplexityModel',
  [ModelProviderEnum.Groq]: 'groqModel',
  [ModelProviderEnum.GLM]: 'chatglmModel',
  [ModelProviderEnum.Custom]: 'model',
}

/** Today's field of a provider's settings, and what held its value. */
const LEGACY_FIELDS: Readonly<Record<string, Partial<Record<keyof ProviderSettings, string>>>> = {
  [ModelProviderEnum.OpenAI]: { apiHost: 'apiHost', apiKey: 'openaiKey' },
  [ModelProviderEnum.Claude]: { apiKey: 'claudeApiKey', apiHost: 'claudeApiHost' },
  [ModelProviderEnum.Gemini]: { apiKey: 'geminiAPIKey', apiHost: 'geminiAPIHost' },
  [ModelProviderEnum.DeepSeek]: { apiKey: 'deepseekAPIKey' },
  [ModelProviderEnum.SiliconFlow]: { apiKey: 'siliconCloudKey' },
  [ModelProviderEnum.Azure]: {
    apiKey: 'azureApikey',
    endpoint: 'azureEndpoint',
    dalleDeploymentName: 'azureDalleDeploymentName',
    apiVersion: 'azureApiVersion',
  },
  [ModelProviderEnum.XAI]: { apiKey: 'xAIKey' },
  [ModelProviderEnum.Ollama]: { apiHost: 'ollamaHost' },
  [ModelProviderEnum.LMStudio]: { apiHost: 'lmStudioHost' },
  [ModelProviderEnum.Perplexity]: { apiKey: 'perplexityApiKey' },
  [ModelProviderEnum.Groq]: { apiKey: 'groqAPIKey' },
  [ModelProviderEnum.GLM]: { apiKey: 'chatglmApiKey' },
}

const log = getLogger('migration')

/**
 * A custom provider is in both: its name and type in the list, its settings in `providers` under
 * the same id.
 */
export interface MigratedProviderSettings {
  providers: Record<string, ProviderSettings>
  customProviders: CustomProviderBaseInfo[]
}

/** One provider that can't be read takes no other with it. */
export function migrateLegacyProviderSettings(settings: Fields): MigratedProviderSettings {
  const providers: Record<string, ProviderSettings> = {}
  const customProviders: CustomProviderBaseInfo[] = []

  for (const [id, fields] of Object.entries(LEGACY_FIELDS)) {
    attempt(id, () => {
      // `||` rather than `??`, so that an emptied field counts as none: with `claudeApiKey` '' and
      // `claudeApiHost` 'h', the Claude entry becomes { apiHost: 'h' }.
      const values = Object.entries(fields).map(([name, legacy]) => [name, settings[legacy] || undefined])
      const models = readModels(id, settings)
      const provider: ProviderSettings = omitBy({ ...Object.fromEntries(values), models }, isNil)
      // Storing comes last, so a provider that fails on the way leaves no half entry. One without
      // any value gets no entry at all.
      if (Object.keys(provider).length > 0) providers[id] = provider
    })
  }
  attempt('customProviders', () => {
    for (const { name, key, host, path, useProxy, model, modelOptions } of readList<LegacyProvider>(
      settings.customProviders,
    )) {
      // The old records carry no id, so each gets a random one. Two runs over the same settings
      // give different ids, and the record and its settings must therefore come from the same run.
      const id = `custom-provider-${crypto.randomUUID()}`
      // The chosen model may be missing from the options, so it is added at the end; `toModels`
      // drops it again if it is there already. Options a and b with the model c give a, b, c, and
      // with the model a they stay a, b.
      const models = toModels([...readList<string>(modelOptions), model])
      // Only null and undefined are left out here: an empty host or `useProxy: false` is kept as
      // it was, and so is an empty list of models.
      providers[id] = omitBy({ apiKey: key, apiHost: host, apiPath: path, useProxy, models }, isNil)
      customProviders.push({ id, name: name ?? '', isCustom: true, type: ModelProviderType.OpenAI })
    }
  })
  return { providers, customProviders }
}

/**
 * What the old list is taken to hold. Nobody checks the fields when reading; only the model names
 * are filtered, by `toModels`.
 */
interface LegacyProvider {
  name?: string
  key?: string
  host?: string
  path?: string
  useProxy?: boolean
  model?: string
  modelOptions?: string[]
}

/** Nothing where people had named none of their own. */
function readModels(provider: string, settings: Fields): ProviderModelInfo[] | undefined {
  // For Azure the models are the names of the deployments, and there are no defaults to add them
  // to.
  if (provider === ModelProviderEnum.Azure) {
    const models = toModels(readList(settings.azureDeploymentNameOptions))
    return models.length > 0 ? models : undefined
  }
  // The remaining providers had no list of models in the flat settings, so their entries get no
  // `models` field.
  if (provider !== ModelProviderEnum.OpenAI) return undefined
  const own = toModels([settings.openaiCustomModel, ...readList(settings.openaiCustomModelOptions)])
  // The defaults come first and `uniqBy` keeps the first of equal ids, so a default model that
  // people also named themselves keeps its full record instead of a bare `modelId`.
  return own.length > 0 ? uniqBy([...openai.defaultSettings.models, ...own], ({ modelId }) => modelId) : undefined
}

/**
 * Whatever is not an array counts as empty. The item type is only the caller's word for it: no
 * item is looked at.
 */
const readList = <Item>(value: unknown): Item[] => (Array.isArray(value) ? value : [])

/**
 * Keeps the order and drops repeated ids, empty ones and all that is not text: 'a', '', 'a', 3,
 * 'b' gives the records of a and b.
 */
const toModels = (ids: readonly unknown[]): ProviderModelInfo[] =>
  [...new Set(ids)].flatMap(modelId => (typeof modelId === 'string' && modelId ? { modelId } : []))

/**
 * Logs a failure and goes on. `read` has to be synchronous, as a rejected promise would not be
 * caught here; it hands over its result by writing to the caller's variables.
 */
function attempt(name: string, read: () => void): void {
  try {
    read()
  } catch (error) {
    log.error(`The old settings of "${name}" can't be read:`, error)
  }
}
