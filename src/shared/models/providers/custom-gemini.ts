import type { ProviderModelInfo } from '../../providers/provider-records'
import { extractStreamErrorMessage } from '../call/error-message'
import type { ModelOptions } from '../call/model-call'
import { GoogleFormatModel } from './google-format-model'

export interface CustomGeminiOptions extends ModelOptions {
  apiKey: string
  apiHost: string
  useProxy?: boolean
}

/** A service that the user named and that speaks Google's format. */
export class CustomGemini extends GoogleFormatModel<CustomGeminiOptions> {
  override readonly name: string = 'Custom Gemini'

  protected getAccess() {
    return this.options
  }

  /** Many such services have no list, and their models are typed by hand. */
  override async listModels(): Promise<ProviderModelInfo[]> {
    try {
      return await super.listModels()
    } catch (error) {
      console.error('Failed to fetch Gemini models:', extractStreamErrorMessage(error))
      return []
    }
  }
}
