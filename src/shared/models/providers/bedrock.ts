import { type AmazonBedrockProvider, createAmazonBedrock } from '@ai-sdk/amazon-bedrock'
import type { LanguageModelV4 } from '@ai-sdk/provider'
import { addresses } from '../../addresses'
import { ApiError } from '../../errors/errors'
import type { CallSettings, ModelOptions } from '../call/model-call'
import { createFetchWithProxy } from '../fetch-with-proxy'
import { AbstractAISDKModel } from './abstract-ai-sdk-model'
import { pickSampling } from './anthropic-format-model'

interface BedrockOptions extends ModelOptions {
  accessKey: string
  secretKey: string
  /** Only for keys that are valid for some hours. */
  sessionToken?: string
  region: string
  useProxy?: boolean
}

/** Models of many makers in one region of AWS. Each request is signed, so that the secret key stays here. */
export class Bedrock extends AbstractAISDKModel<BedrockOptions> {
  override readonly name = 'AWS Bedrock'

  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  protected getProvider(): AmazonBedrockProvider {
    const { accessKey, secretKey, sessionToken, region, useProxy } = this.options
    // It becomes part of the host, and imported settings could lead the request elsewhere.
    if (!/^[a-z\d-]+$/i.test(region)) throw new ApiError(`"${region}" is no region of AWS`)
    return createAmazonBedrock({
      region,
      accessKeyId: accessKey,
      secretAccessKey: secretKey,
      sessionToken: sessionToken || undefined,
      // Given here, so that the SDK looks for neither in the environment.
      apiKey: '',
      baseURL: `https://bedrock-runtime.${region}.${addresses.awsDomain}`,
      fetch: createFetchWithProxy(useProxy, this.dependencies),
    })
  }

  protected getChatModel(): LanguageModelV4 {
    return this.getProvider().languageModel(this.modelId)
  }

  protected override getCallSettings(): CallSettings {
    const { temperature, topP, maxOutputTokens } = this.options
    if (!this.modelId.includes('claude-')) return { temperature, topP, maxOutputTokens }
    return { ...(!CLAUDE_WITHOUT_SAMPLING.test(this.modelId) && pickSampling(this.options)), maxOutputTokens }
  }

  protected getSecrets() {
    const { accessKey, secretKey, sessionToken } = this.options
    return [accessKey, secretKey, sessionToken]
  }
}

/** From Opus 4.7 on they refuse a request with sampling values. Anthropic's own SDK leaves them out, this one doesn't. */
const CLAUDE_WITHOUT_SAMPLING = /claude-[a-z]+-(4-[7-9]|[5-9])(?!\d)/
