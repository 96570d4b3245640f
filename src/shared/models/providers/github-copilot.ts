import { stampGitHubCopilotCatalog } from '../../providers/api-styles'
import { OpenAI } from './openai'
import { OpenAIResponses } from './openai-responses'

// The list of models doesn't say in which of the two formats each one answers.

export class GitHubCopilotChat extends OpenAI {
  override async listModels() {
    return stampGitHubCopilotCatalog(await super.listModels())
  }
}

export class GitHubCopilotResponses extends OpenAIResponses {
  /** As it is: the service has no versions in its addresses. */
  protected override readonly endpoint = { apiHost: this.options.apiHost, apiPath: '/responses' }

  override async listModels() {
    return stampGitHubCopilotCatalog(await super.listModels())
  }
}
