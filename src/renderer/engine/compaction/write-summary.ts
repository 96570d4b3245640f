import { isExpectedGenerationError } from '../../../shared/models/generation/expected-errors'
import type { Message } from '../../../shared/session/message'
import { languageNameMap } from '../../../shared/settings/languages'
import { summarizeConversation } from '../../core/compaction/compaction-prompt'
import type { SummaryRequest, SummaryResult } from '../../core/compaction/compaction-service'
import { getMessageText } from '../../core/session/message-text'
import { rendererApplication } from '../../platform/application'
import { reportError } from '../../platform/crash-reports/report-error'
import { getRemoteConfig } from '../../platform/ui-state/remote-config'
import { injectAttachments } from '../context/inject-attachments'
import { askForText } from '../sessions/ask-for-text'
import { estimateTokens } from '../tokens/estimate-tokens'

/** Room for the summary itself, and for thinking about it. */
const ANSWER_TOKENS = 8000

/** A fast model writes it where one is known, else the chat's own. */
export async function generateSummaryWithStream(request: SummaryRequest): Promise<SummaryResult> {
  const { sessionId, sessionSettings, language, prompt, onStreamUpdate, signal } = request
  try {
    // From now on the model knows the files of these messages from the summary alone.
    const messages = await injectAttachments(request.messages)
    const text = await askForText({
      session: { id: sessionId, settings: sessionSettings },
      messages: summarizeConversation(messages, languageNameMap[language], prompt),
      firstChoice: getRemoteConfig().fastModel ?? rendererApplication.settings.getSettings().threadNamingModel,
      tokens: estimateTextTokens(messages) + ANSWER_TOKENS,
      onTextChange: onStreamUpdate,
      signal,
    })
    return { success: true, summary: text.replaceAll(/<think>.*?<\/think>/gs, '').trim() }
  } catch (error) {
    if (!signal?.aborted && !isExpectedGenerationError(error)) {
      reportError(error, { domain: 'ai-generation', operation: 'generate_summary_stream' })
    }
    return { success: false, error }
  }
}

/** Of the texts as they are sent: the counts of the messages leave out tool calls that have become text. */
function estimateTextTokens(messages: readonly Message[]): number {
  return messages.reduce((sum, message) => sum + estimateTokens(getMessageText(message)), 0)
}
