// Whether the first message of a chat should rather be answered in work mode: the question to a model, and its answer.
import { z } from 'zod'
import { lenient } from '../../../../shared/lenient'
import { createMessage, type Message } from '../../../../shared/session/message'
import { AGENT_MODE_SUGGESTION_PROMPT } from '../../../../shared/settings/prompts'
import { getMessageText } from '../../../core/session/message-text'

const DecisionSchema = z.object({
  suggest: z.boolean(),
  /** For the user to read. */
  reason: lenient(z.string()),
})
export type WorkModeDecision = z.infer<typeof DecisionSchema>

export function askAboutWorkMode(userMessage: Message): Message[] {
  return [
    createMessage('system', AGENT_MODE_SUGGESTION_PROMPT),
    createMessage('user', describeUserMessageForAgentModeDecision(userMessage)),
  ]
}

/** Files and links by their names alone: what they hold is not needed to decide. */
export function describeUserMessageForAgentModeDecision(message: Message): string {
  const { files = [], links = [] } = message
  const sections = [
    ['User message:', getMessageText(message).trim() || '(empty)'],
    ['Attached files:', ...files.map(({ name, fileType }) => `- ${name}${fileType ? ` (${fileType})` : ''}`)],
    ['Attached links:', ...links.map(({ url }) => `- ${url}`)],
  ]
  return sections
    .filter(lines => lines.length > 1)
    .map(lines => lines.join('\n'))
    .join('\n\n')
}

/** Models like to put a word before the object that they are asked for. */
export function parseAgentModeSuggestionDecision(answer: string): WorkModeDecision | undefined {
  try {
    return DecisionSchema.safeParse(JSON.parse(/\{.*\}/s.exec(answer)?.[0] ?? '')).data
  } catch {
    return undefined // Whatever it says, it suggests nothing.
  }
}
