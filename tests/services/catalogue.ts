/** The models that the stand-in offers: those that a fresh installation knows. */
export const models = [
  { id: 'claude-fable-5-1', name: 'Claude Fable 5.1', input: ['text', 'image'] },
  { id: 'gpt-6-astra', name: 'GPT-6 Astra', input: ['text', 'image'] },
  { id: 'claude-opus-5', name: 'Claude Opus 5', input: ['text', 'image'] },
  { id: 'gpt-6.1-sol', name: 'GPT-6.1 Sol', input: ['text', 'image'] },
  { id: 'claude-sonnet-5-5', name: 'Claude Sonnet 5.5', input: ['text', 'image'] },
  { id: 'gemini-3.1-pro-preview', name: 'Gemini 3.1 Pro (Preview)', input: ['text', 'image'] },
  { id: 'deepseek-v4.1-flash', name: 'DeepSeek V4.1 Flash', input: ['text'] },
  { id: 'mimo-v2.5', name: 'MiMo V2.5', input: ['text'] },
  { id: 'gpt-6-luna', name: 'GPT-6 Luna', input: ['text', 'image'] },
  { id: 'qwen3.8-flash', name: 'Qwen3.8 Flash', input: ['text'] },
]

/**
 * The default is an id from the list above, so whoever renames or removes that entry has to change
 * it here too.
 */
export const catalogue = { schemaVersion: 1, models, defaultModel: 'gpt-6-luna' }

/** Serves clients of the OpenAI and of the Anthropic list, which tell entries apart by `type`. */
export const modelList = {
  object: 'list',
  data: models.map(({ id, name, input }) => ({
    id,
    object: 'model',
    type: 'model',
    name,
    display_name: name,
    context_length: 128_000,
    architecture: { input_modalities: input },
  })),
}

/**
 * The same models in the form of the Gemini list, where a name carries a prefix: `gpt-6-luna`
 * becomes `models/gpt-6-luna`. The kinds of input are not passed on here.
 */
export const geminiModelList = {
  models: models.map(({ id, name }) => ({
    name: `models/${id}`,
    displayName: name,
    inputTokenLimit: 1_048_576,
    outputTokenLimit: 65_536,
    supportedGenerationMethods: ['generateContent'],
  })),
}

/**
 * The provider is what stands before the first slash, while modelId keeps the whole:
 * `perplexity/sonar` gives `perplexity` and `perplexity/sonar`.
 */
const gatewayEntry = (id: string, name: string, modelType = 'language') => {
  return { id, name, modelType, specification: { specificationVersion: 'v4', provider: id.split('/')[0], modelId: id } }
}

/**
 * Has its own entries instead of the shared ones, since these ids need a provider in front. One is
 * an embedding model, so that clients meet more than one modelType.
 */
export const gatewayModelList = {
  models: [
    gatewayEntry('anthropic/claude-opus-5', 'Claude Opus 5'),
    gatewayEntry('perplexity/sonar', 'Sonar'),
    gatewayEntry('openai/text-embedding-3-small', 'Embedding', 'embedding'),
  ],
}
