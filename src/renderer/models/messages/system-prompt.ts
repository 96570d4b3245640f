import type { Message, MessageRole } from '../../../shared/session/message'
import { SYSTEM_REMINDER_PROMPT_INSTRUCTION } from '../../core/agent-texts/system-reminder'
import { formatTimestampWithZone } from '../../core/agent-texts/timestamp'
import { getMessageText } from '../../core/session/message-text'

interface ConversationStart {
  conversationStartedAt?: number
  conversationStartUtcOffsetMinutes?: number
}

/** What the model should know about the moment. It stays the same for a whole conversation, so it can be cached. */
export function buildModelSystemPrompt(
  modelName: string,
  additionalInfo: string,
  { conversationStartedAt = Date.now(), conversationStartUtcOffsetMinutes }: ConversationStart = {},
): string {
  return [
    `Additional info for this conversation: ${additionalInfo}`,
    '',
    '## Runtime',
    `Current model: ${modelName}`,
    `Conversation started: ${formatTimestampWithZone(conversationStartedAt, conversationStartUtcOffsetMinutes)}`,
    SYSTEM_REMINDER_PROMPT_INSTRUCTION,
  ].join('\n')
}

/** Adds the prompt to the first message of the role, or puts a message with it in front. */
export function injectModelSystemPrompt(
  modelId: string,
  messages: readonly Message[],
  instructions: string,
  role: MessageRole = 'system',
  prompt: string = buildModelSystemPrompt(modelId, instructions),
): Message[] {
  const index = messages.findIndex(message => message.role === role)
  const found = messages[index]
  const now = Date.now()
  if (!found) return [{ id: `injected-system-prompt-${now}`, role, timestamp: now, ...textParts(prompt) }, ...messages]
  const text = getMessageText(found)
  return messages.toSpliced(index, 1, { ...found, ...textParts(text ? `${text}\n\n${prompt}` : prompt) })
}

const textParts = (text: string): Pick<Message, 'contentParts'> => ({
  contentParts: [{ type: 'text', text: text.trimEnd() }],
})
