import type { ProviderModelInfo } from '../../providers/provider-records'
import type { ChatCallOptions, ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import type { ApiEndpoint } from '../wire/api-hosts'
import { fetchRemoteModels } from '../wire/remote-models'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'
import { getHostHeaders } from './provider-headers'

export interface OpenAIFormatOptions extends ModelOptions {
  /** Names the provider in errors. */
  name?: string
  apiKey: string
  apiHost: string
  apiPath: string
  useProxy?: boolean
  /** Takes the place of the process's own requests. */
  customFetch?: typeof globalThis.fetch
  /** Sent in place of those by which some hosts know the program. */
  extraHeaders?: Record<string, string>
  /** The models of a service that gives no list of them. */
  listModelsFallback?: ProviderModelInfo[]
  /** The service is not even asked for its list. */
  skipRemoteModelList?: boolean
}

/** A service that speaks one of OpenAI's formats. */
export abstract class OpenAIFormatModel extends AbstractAISDKModel<OpenAIFormatOptions> {
  protected abstract readonly endpoint: ApiEndpoint

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  protected getSecrets() {
    return [this.options.apiKey]
  }

  protected getRequestHeaders(_options?: ChatCallOptions): Record<string, string> {
    return this.options.extraHeaders ?? getHostHeaders(this.endpoint.apiHost)
  }

  async listModels(): Promise<ProviderModelInfo[]> {
    const { apiKey, useProxy, customFetch, signIn, extraHeaders, listModelsFallback, skipRemoteModelList } =
      this.options
    if (skipRemoteModelList && listModelsFallback) return listModelsFallback
    const { apiHost } = this.endpoint
    const service = { apiHost, apiKey, useProxy, customFetch: customFetch ?? signIn?.fetch, extraHeaders }
    try {
      return await this.explainErrors(() => fetchRemoteModels(service, this.dependencies))
    } catch (error) {
      if (!listModelsFallback) throw error
      console.warn(`[${this.name}] Failed to fetch remote models for ${apiHost}, using fallback.`)
      return listModelsFallback
    }
  }

  protected get fetch(): typeof globalThis.fetch {
    const { customFetch, signIn, useProxy } = this.options
    return customFetch ?? signIn?.fetch ?? createFetchWithProxy(useProxy, this.dependencies)
  }

  /** Chats go to the path that the user gave. Embeddings have one of the SDK's own, so they take the plain `fetch`. */
  protected get chatFetch(): typeof globalThis.fetch {
    const { apiHost, apiPath } = this.endpoint
    return (_url, init) => this.fetch(`${apiHost}${apiPath}`, init)
  }
}
