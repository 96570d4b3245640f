import type { ModelOptions } from '../call/model-call'
import { AnthropicFormatModel } from './anthropic-format-model'

export interface CustomClaudeOptions extends ModelOptions {
  apiKey: string
  apiHost: string
  useProxy?: boolean
}

/** A service that the user named and that speaks Anthropic's messages. */
export class CustomClaude extends AnthropicFormatModel<CustomClaudeOptions> {
  override readonly name: string = 'Custom Claude'

  protected getAccess() {
    return this.options
  }
}
