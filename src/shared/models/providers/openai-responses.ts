import { CustomOpenAIResponses } from './custom-openai-responses'

/** OpenAI's newer format, from itself or from another built-in provider. */
export class OpenAIResponses extends CustomOpenAIResponses {
  override readonly name = this.options.name ?? 'OpenAI Responses'
}
