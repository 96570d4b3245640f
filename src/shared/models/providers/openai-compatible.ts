import type { ToolUseScope } from '../../session/model-call-result'
import type { ProviderOptions } from '../../settings/session-settings'
import { isDeepSeekWeakToolUse } from '../reasoning/model-families'
import { CustomOpenAI } from './custom-openai'

/** A built-in provider that speaks OpenAI's chat completions, with fields of its own for the reasoning. */
export class OpenAICompatible extends CustomOpenAI {
  override isSupportToolUse(scope?: ToolUseScope): boolean {
    return !isDeepSeekWeakToolUse(this.modelId, scope) && super.isSupportToolUse(scope)
  }

  protected override getReasoningOptions(options: ProviderOptions | undefined) {
    return options?.openaiCompatible
  }
}
