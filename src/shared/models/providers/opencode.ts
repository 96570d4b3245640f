// One gateway, one key, and the models of many makers, each asked in its maker's format.
import type { ModelApiStyle, ProviderModelInfo } from '../../providers/provider-records'
import type { ChatCallOptions } from '../call/model-call'
import { fetchRemoteModels } from '../wire/remote-models'
import { CustomClaude } from './custom-claude'
import { CustomGemini } from './custom-gemini'
import { CustomOpenAI } from './custom-openai'
import type { ModelObject } from './model-object'
import { OpenAIResponses } from './openai-responses'

export interface OpenCodeGateway {
  name: string
  /** The format of a model, which its id tells. */
  getApiStyle: (modelId: string) => ModelApiStyle
}

/**
 * The four classes share the constructor parameters of `CustomOpenAI`, so a caller can pick one by
 * format and construct it without knowing which it got.
 */
type ModelClass = new (...parameters: ConstructorParameters<typeof CustomOpenAI>) => ModelObject

/** One class for each format. All mark their requests with the chat, and their lists with the formats. */
export function defineOpenCodeModelClasses({ name, getApiStyle }: OpenCodeGateway): Record<ModelApiStyle, ModelClass> {
  // The format is spread last, so it replaces one that the list may have brought. The models are
  // copied, not changed in place.
  const stamp = (models: ProviderModelInfo[]) =>
    models.map(model => ({ ...model, apiStyle: getApiStyle(model.modelId) }))

  class Chat extends CustomOpenAI {
    override readonly name = name

    protected override getRequestHeaders(options?: ChatCallOptions) {
      return mergeOpenCodeSessionHeaders(super.getRequestHeaders(options), options?.sessionId)
    }

    override async listModels() {
      return stamp(await super.listModels())
    }
  }

  class Responses extends OpenAIResponses {
    override readonly name = name

    protected override getRequestHeaders(options?: ChatCallOptions) {
      return mergeOpenCodeSessionHeaders(super.getRequestHeaders(options), options?.sessionId)
    }

    override async listModels() {
      return stamp(await super.listModels())
    }
  }

  class Claude extends CustomClaude {
    override readonly name = name

    protected override getRequestHeaders(options?: ChatCallOptions) {
      return mergeOpenCodeSessionHeaders(super.getRequestHeaders(options), options?.sessionId)
    }

    /**
     * Asks for the list with `fetchRemoteModels` itself instead of going through `super`, so
     * `explainErrors` has to be applied here as well.
     */
    override async listModels() {
      return stamp(await this.explainErrors(() => fetchRemoteModels(this.options, this.dependencies)))
    }
  }

  class Gemini extends CustomGemini {
    override readonly name = name

    /**
     * The address is taken as the options give it, in place of the one that the parent class would
     * use.
     */
    protected override getBaseUrl() {
      return this.options.apiHost
    }

    protected override getRequestHeaders(options?: ChatCallOptions) {
      return mergeOpenCodeSessionHeaders(super.getRequestHeaders(options), options?.sessionId)
    }

    override async listModels() {
      return stamp(await this.explainErrors(() => fetchRemoteModels(this.options, this.dependencies)))
    }
  }

  return { openai: Chat, 'openai-responses': Responses, anthropic: Claude, google: Gemini }
}

/** The gateway keeps the requests of one chat together. */
export function mergeOpenCodeSessionHeaders(headers: Record<string, string>, sessionId = ''): Record<string, string> {
  // Trimming comes first, or blanks at the ends would turn into dashes: ' chat 1/a ' becomes
  // 'chat-1-a'. The cut to 128 characters comes last and bounds what is sent.
  const id = sessionId
    .trim()
    .replace(/[^A-Za-z0-9_.:-]/g, '-')
    .slice(0, 128)
  // An id that is missing or blank ends up empty here and is replaced, so the header is present in
  // either case. Standing last, it wins over a header of the same spelling in `headers`.
  return { ...headers, 'x-opencode-session': id || 'parlane' }
}
