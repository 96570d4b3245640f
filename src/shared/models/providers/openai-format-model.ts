import type { ProviderModelInfo } from '../../providers/provider-records'
import { AbstractAISDKModel } from '../call/abstract-ai-sdk-model'
import type { ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import type { ApiEndpoint } from '../wire/api-hosts'
import { fetchRemoteModels } from '../wire/remote-models'

export interface CustomOpenAIOptions extends ModelOptions {
  apiKey: string
  apiHost: string
  apiPath: string
  useProxy?: boolean
}

/** A service that the user named and that speaks one of OpenAI's formats. */
export abstract class OpenAIFormatModel extends AbstractAISDKModel<CustomOpenAIOptions> {
  protected abstract readonly endpoint: ApiEndpoint

  static override isSupportTextEmbedding(): boolean {
    return true
  }

  protected getSecrets() {
    return [this.options.apiKey]
  }

  listModels(): Promise<ProviderModelInfo[]> {
    const { apiKey, useProxy } = this.options
    const { apiHost } = this.endpoint
    return this.explainErrors(() => fetchRemoteModels({ apiHost, apiKey, useProxy }, this.dependencies))
  }

  protected get fetch(): typeof globalThis.fetch {
    return createFetchWithProxy(this.options.useProxy, this.dependencies)
  }

  /** Chats go to the path that the user gave. Embeddings have one of the SDK's own, so they take the plain `fetch`. */
  protected get chatFetch(): typeof globalThis.fetch {
    const { apiHost, apiPath } = this.endpoint
    return (_url, init) => this.fetch(`${apiHost}${apiPath}`, init)
  }
}
