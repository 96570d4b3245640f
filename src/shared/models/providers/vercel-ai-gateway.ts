/*
 * Reaches chat models of many makers through the AI SDK's gateway and lists them. Chatting and
 * listing each build a fresh client from the options, whose fetch goes through the dependencies
 * and, if chosen, the proxy. What a listed model can do is guessed from its maker.
 */
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { createGateway } from 'ai'
import type { ModelCapability, ProviderModelInfo } from '../../providers/provider-records'
import type { CallSettings, ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'

interface VercelAIGatewayOptions extends ModelOptions {
  apiKey: string
  apiHost: string
  useProxy?: boolean
}

/** Models of many makers, all in the SDK's own format. */
export class VercelAIGateway extends AbstractAISDKModel<VercelAIGatewayOptions> {
  override readonly name = 'Vercel AI Gateway'

  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  protected getProvider() {
    const { apiKey, apiHost, useProxy } = this.options
    return createGateway({
      apiKey: apiKey || 'none', // Without one the SDK would look for credentials that only the gateway's own machines have.
      baseURL: apiHost,
      fetch: createFetchWithProxy(useProxy, this.dependencies),
    })
  }

  protected getChatModel(): LanguageModelV4 {
    return this.getProvider().languageModel(this.modelId)
  }

  protected override getCallSettings(): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    return { temperature, topP, maxOutputTokens }
  }

  protected getSecrets() {
    return [this.options.apiKey]
  }

  async listModels(): Promise<ProviderModelInfo[]> {
    const { models } = await this.explainErrors(() => this.getProvider().getAvailableModels())
    // An entry without a type counts as a language model; other types are left out.
    return models
      .filter(({ modelType }) => !modelType || modelType === 'language')
      .map(({ id, name, specification }) => {
        // If no provider is named, the part before the first slash is the maker:
        // anthropic/claude-opus-5 gives anthropic.
        const capabilities = guessCapabilities(specification.provider || id.replace(/\/.*/, ''))
        // For an empty list this spreads the number 0, which adds nothing, so the key is absent.
        return { modelId: id, nickname: name, type: 'chat', ...(capabilities.length && { capabilities }) }
      })
  }
}

/** The list says nothing of them, but the maker tells most. */
function guessCapabilities(maker: string): ModelCapability[] {
  if (/perplexity/i.test(maker)) return []
  return /anthropic|openai|google|xai|meta/i.test(maker) ? ['tool_use', 'vision'] : ['tool_use']
}
