/*
 * Narrows the OpenAI-compatible model to what DeepSeek offers: no embeddings, and reasoning
 * options only for models known to reason. `isSupportReasoning` decides both whether those options
 * are sent and whether sampling values are dropped.
 */
import type { ProviderOptions } from '../../settings/session-settings'
import type { CallSettings, ChatCallOptions } from '../call/model-call'
import { isDeepSeekReasoningModel } from '../reasoning/model-families'
import { pickDeepSeekReasoningOptions } from '../reasoning/provider-options'
import { OpenAICompatible } from './openai-compatible'

/** DeepSeek's own service. */
export class DeepSeek extends OpenAICompatible {
  static override isSupportTextEmbedding(): boolean {
    return false
  }

  override getTextEmbeddingModel(): undefined {
    return undefined
  }

  override isSupportReasoning(): boolean {
    return isDeepSeekReasoningModel(this.modelId)
  }

  protected override getReasoningOptions(options: ProviderOptions | undefined) {
    return this.isSupportReasoning() ? pickDeepSeekReasoningOptions(this.modelId, options) : undefined
  }

  override async listModels() {
    // `toSorted` returns a new array, so the list from the base class keeps its order.
    return (await super.listModels()).toSorted((a, b) => a.modelId.localeCompare(b.modelId))
  }

  /** A model that thinks takes no sampling values. */
  protected override getCallSettings(options: ChatCallOptions): CallSettings {
    const settings = super.getCallSettings(options)
    // Thinking counts as on unless it is disabled: with no option given, a temperature of 0.7
    // becomes undefined.
    const thinks = this.isSupportReasoning() && options.providerOptions?.deepseek?.thinking?.type !== 'disabled'
    return thinks ? { ...settings, temperature: undefined, topP: undefined } : settings
  }
}
