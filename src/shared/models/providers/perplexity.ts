import type { CallSettings } from '../call/model-call'
import { OpenAICompatible } from './openai-compatible'

/** Models that search the web. They take nothing but the conversation, and always tell what it cost. */
export class Perplexity extends OpenAICompatible {
  static override isSupportTextEmbedding(): boolean {
    return false
  }

  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  protected override readonly includeUsage = false

  protected override getCallSettings(): CallSettings {
    return {}
  }
}
