/*
 * Maps the id of each built-in provider to a function that turns a creation context into a model
 * object. Most entries layer option objects: the shared ones from `readOpenAIOptions` come first,
 * then what the provider fixes for itself, and the later spread wins. `compatible` and
 * `createOpenCodeModel` run while the table is built and return the creators that run later, once
 * per model. The constants below the table may therefore be read only inside functions; read
 * directly in an entry, they would throw, since they aren't initialised yet.
 */
import { addresses } from '../../addresses'
import { ApiError } from '../../errors/errors'
import { getOpenCodeGoApiStyle, getOpenCodeZenApiStyle } from '../../providers/api-styles'
import type { BuiltInProviderId } from '../../providers/built-in'
import { bedrock } from '../../providers/built-in/bedrock'
import { qwenPortal } from '../../providers/built-in/qwen-portal'
import { getProviderDefinition } from '../../providers/registry'
import { AzureOpenAI } from './azure-openai'
import { Bedrock } from './bedrock'
import { Claude } from './claude'
import { DeepSeek } from './deepseek'
import { Gemini } from './gemini'
import { GitHubCopilotChat, GitHubCopilotResponses } from './github-copilot'
import { MistralAI } from './mistral-ai'
import { type ModelCreationContext, type ModelObject, readSessionOptions } from './model-object'
import { Ollama } from './ollama'
import { OpenAI } from './openai'
import { OpenAICompatible } from './openai-compatible'
import type { OpenAIFormatOptions } from './openai-format-model'
import { OpenAIResponses } from './openai-responses'
import { defineOpenCodeModelClasses, type OpenCodeGateway } from './opencode'
import { OpenRouter } from './openrouter'
import { ParlaneAI } from './parlane-ai'
import { Perplexity } from './perplexity'
import { VercelAIGateway } from './vercel-ai-gateway'

/** Only builds the object: nothing is sent, and missing settings show when the first request fails. */
type CreateModel = (context: ModelCreationContext) => ModelObject

/** How each built-in provider is asked; `shared/providers/built-in` says what it is. */
export const MODEL_CREATORS: Readonly<Record<string, CreateModel>> = {
  'parlane-ai': context => {
    const { settings, globalSettings, config, dependencies } = context
    // The key and the language come from the global settings, not from the provider's own record.
    const { serviceKey = '', language } = globalSettings
    const { dalleStyle = 'vivid' } = settings
    return new ParlaneAI({ ...readSessionOptions(context), serviceKey, language, dalleStyle }, config, dependencies)
  },
  openai: context => {
    // With a sign-in the second spread adds the known models and turns the remote list off;
    // without one it is empty.
    const options = { ...readOpenAIOptions(context), ...readSignedInModels(context) }
    if (!context.signIn) return new OpenAI(options, context.dependencies)
    return new OpenAIResponses({ ...options, apiPath: '/responses' }, context.dependencies)
  },
  'openai-responses': context => {
    const { formattedApiPath, signIn, dependencies } = context
    // A path that the user set counts only without a sign-in.
    const apiPath = signIn ? '/responses' : formattedApiPath
    return new OpenAIResponses({ ...readOpenAIOptions(context), ...readSignedInModels(context), apiPath }, dependencies)
  },
  gemini: context => {
    const { effectiveApiKey: geminiAPIKey, formattedApiHost: geminiAPIHost, dependencies } = context
    return new Gemini({ ...readSessionOptions(context), geminiAPIKey, geminiAPIHost }, dependencies)
  },
  claude: context => {
    const { effectiveApiKey: claudeApiKey, formattedApiHost: claudeApiHost, settings, dependencies } = context
    const promptCacheTTL = settings.claudePromptCacheTTL
    return new Claude({ ...readSessionOptions(context), claudeApiKey, claudeApiHost, promptCacheTTL }, dependencies)
  },
  deepseek: compatible('DeepSeek', () => ({ apiHost: addresses.deepseekApiOrigin }), DeepSeek),
  qwen: compatible('Qwen', readKnownModels),
  'qwen-portal': compatible('Qwen Portal', context => ({
    ...readKnownModels(context),
    customFetch: context.signIn || context.effectiveApiKey ? undefined : refuseWithoutSignIn,
  })),
  minimax: compatible('MiniMax Global', readKnownModels),
  'minimax-cn': compatible('MiniMax CN', readKnownModels),
  moonshot: compatible('Moonshot AI', readKnownModels),
  'moonshot-cn': compatible('Moonshot CN', readKnownModels),
  siliconflow: compatible('SiliconFlow', () => ({ apiHost: `${addresses.siliconflowApiOrigin}/v1` })),
  openrouter: context => {
    // The fixed host stands after the spread and so replaces whatever address the context carries.
    const options = { ...readOpenAIOptions(context), apiHost: `${addresses.openrouterOrigin}/api/v1` }
    return new OpenRouter(options, context.dependencies)
  },
  // People type the address of a local server without its version.
  ollama: compatible('Ollama', context => ({ apiPath: '', apiKey: context.effectiveApiKey || 'ollama' }), Ollama),
  'lm-studio': compatible('LM Studio', () => ({ apiPath: '' })),
  azure: context => {
    const { providerSetting, effectiveApiKey: azureApikey, dependencies } = context
    // `||` also passes over empty text: an `endpoint` of '' falls through to `apiHost`. The
    // version below uses `??`, so an empty version stays empty.
    const azureEndpoint = providerSetting.endpoint || providerSetting.apiHost || ''
    const azureApiVersion = providerSetting.apiVersion ?? ''
    const options = { ...readSessionOptions(context), azureEndpoint, azureApikey, azureApiVersion, useProxy: true }
    return new AzureOpenAI(options, dependencies)
  },
  groq: compatible('Groq', () => ({ apiHost: `${addresses.groqApiOrigin}/openai/v1` })),
  xAI: context => {
    // A copy, so the context keeps its own record. The style is set to Responses whatever that
    // record says, to agree with the class built below.
    const model = { ...context.model, apiStyle: 'openai-responses' as const }
    const options = { ...readOpenAIOptions(context), name: 'xAI', apiHost: `${addresses.xaiApiOrigin}/v1`, model }
    return new OpenAIResponses(options, context.dependencies)
  },
  'mistral-ai': context => {
    const options = { ...readOpenAIOptions(context), apiHost: `${addresses.mistralApiOrigin}/v1` }
    return new MistralAI(options, context.dependencies)
  },
  perplexity: compatible('Perplexity', () => ({ ...WITHOUT_LIST, apiHost: addresses.perplexityApiOrigin }), Perplexity),
  volcengine: compatible('VolcEngine', () => ({
    ...WITHOUT_LIST,
    apiHost: `${addresses.volcengineApiOrigin}/api/v3`,
  })),
  'chatglm-6b': compatible('GLM', () => ({ ...WITHOUT_LIST, apiHost: `${addresses.zhipuApiOrigin}/api/paas/v4` })),
  'github-copilot': context => {
    // These options serve both classes. The Responses class has an endpoint of its own with the
    // path '/responses', so the chat path here matters to the chat class only.
    const options = {
      ...readOpenAIOptions(context),
      name: 'GitHub Copilot',
      apiHost: addresses.copilotApiOrigin,
      apiPath: CHAT_PATH, // which keeps the host as it is
      extraHeaders: { 'Openai-Intent': 'conversation-edits' },
      ...readSignedInModels(context),
    }
    // A model without a known style is asked through chat completions.
    const Model = context.model.apiStyle === 'openai-responses' ? GitHubCopilotResponses : GitHubCopilotChat
    return new Model(options, context.dependencies)
  },
  'opencode-go': createOpenCodeModel({ name: 'OpenCode Go', getApiStyle: getOpenCodeGoApiStyle }),
  'opencode-zen': createOpenCodeModel({ name: 'OpenCode Zen', getApiStyle: getOpenCodeZenApiStyle }),
  bedrock: context => {
    const { accessKey = '', secretKey = '', sessionToken, region } = context.providerSetting
    // `Bedrock` refuses a region with anything but letters, digits and hyphens, so a pasted '
    // us-east-1 ' has to be trimmed first. Blank text trims to '', which `||` replaces with the
    // default region; `??` would let it through.
    const credentials = { accessKey, secretKey, sessionToken, region: region?.trim() || bedrock.defaultSettings.region }
    return new Bedrock({ ...readSessionOptions(context), ...credentials, useProxy: true }, context.dependencies)
  },
  'vercel-ai-gateway': context => new VercelAIGateway(readOpenAIOptions(context), context.dependencies),
  'tencent-hunyuan': compatible('Tencent Hunyuan'),
  'xiaomi-mimo': compatible('Xiaomi MiMo'),
  longcat: compatible('LongCat'),
  'zhipu-glm-coding-plan': compatible('GLM Coding Plan', () => WITHOUT_LIST),
} satisfies Record<BuiltInProviderId, CreateModel>

/**
 * The path that `compatible` sets unless an entry overrides it.
 */
const CHAT_PATH = '/chat/completions'

/** For services without a list of their models. */
const WITHOUT_LIST = { skipRemoteModelList: true, listModelsFallback: [] }

/** A provider that speaks OpenAI's chat completions, at the user's address or its own unless `more` names the only one. */
function compatible(
  name: string,
  more?: (context: ModelCreationContext) => Partial<OpenAIFormatOptions>,
  Model = OpenAICompatible,
): CreateModel {
  return context => {
    // `more` comes last and can replace any of the options before it. For Ollama, `apiPath` starts
    // as '', becomes '/chat/completions' here and ends as '' again. For Groq, the user's `apiHost`
    // gives way to the fixed one. Without `more`, the spread of undefined adds nothing.
    const options = { ...readOpenAIOptions(context), name, apiPath: CHAT_PATH, ...more?.(context) }
    return new Model(options, context.dependencies)
  }
}

/**
 * The classes are defined once for each gateway, and every model then picks one of them by its
 * style. `getApiStyle` may only return styles that have a class in that set.
 */
function createOpenCodeModel(gateway: OpenCodeGateway): CreateModel {
  const classes = defineOpenCodeModelClasses(gateway)
  return context => {
    const apiStyle = gateway.getApiStyle(context.model.modelId) // whatever the user's record of the model says
    // Both spreads come first, so that the host and the model below win. All slashes at the end of
    // the host go, so '/v1//' becomes '/v1'. The chosen style is written into a copy of the
    // model's record, so that the object and its class agree on the format.
    const options = {
      ...readOpenAIOptions(context),
      ...readKnownModels(context),
      apiHost: context.formattedApiHost.replace(/\/+$/, ''),
      model: { ...context.model, apiStyle },
    }
    return new classes[apiStyle](options, context.dependencies)
  }
}

/** The requests leave through the main process: many services refuse those of a page. */
function readOpenAIOptions(context: ModelCreationContext): OpenAIFormatOptions {
  const { effectiveApiKey: apiKey, formattedApiHost: apiHost } = context
  // The base layer for the creators above. The empty path is a starting value, so callers have to
  // spread this before their own `apiPath`, or theirs is lost.
  return { ...readSessionOptions(context), apiKey, apiHost, apiPath: '', useProxy: true }
}

/** The list that the user has, for services that don't always give theirs. */
function readKnownModels({ settings, providerSetting }: ModelCreationContext): Partial<OpenAIFormatOptions> {
  const standard = getProviderDefinition(settings.provider ?? '')?.defaultSettings?.models
  // Only a missing list falls back to the provider's standard models. An empty list that the user
  // has stays empty. A provider without a definition, or without default models, gives undefined.
  return { listModelsFallback: providerSetting.models ?? standard }
}

/** With a sign-in these services give no list. */
const readSignedInModels = (context: ModelCreationContext): Partial<OpenAIFormatOptions> =>
  context.signIn ? { ...readKnownModels(context), skipRemoteModelList: true } : {}

/**
 * Takes the place of fetch for Qwen Portal when there is neither a sign-in nor a key. The model
 * can still be built, and each request then fails with the provider's description as its message.
 * It is a function, so that the rejection arises when a request is made and not while the module
 * loads.
 */
const refuseWithoutSignIn = () => Promise.reject(new ApiError(qwenPortal.description))
