/*
 * Hands the key and host from Gemini's own option names to the Google format, which does all the
 * rest.
 */
import type { ModelOptions } from '../call/model-call'
import { GoogleFormatModel } from './google-format-model'

export interface GeminiOptions extends ModelOptions {
  geminiAPIKey: string
  geminiAPIHost: string
}

/** Google's own service. */
export class Gemini extends GoogleFormatModel<GeminiOptions> {
  override readonly name = 'Google Gemini'

  protected getAccess() {
    return { apiHost: this.options.geminiAPIHost, apiKey: this.options.geminiAPIKey }
  }
}
