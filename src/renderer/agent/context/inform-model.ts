import type { Message } from '../../../shared/session/message'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { isTimestamped } from '../../core/agent-texts/system-reminder'
import { buildModelSystemPrompt, injectModelSystemPrompt } from '../../models/messages/system-prompt'
import { insertTimeGapReminders } from './time-gap-reminders'

interface ModelInformation {
  modelId: string
  /** How to use the tools. */
  instructions: string
  /** The whole conversation, of which the model may see only a part. */
  messages: readonly Message[]
  /** Whether the model shall know its own name and the time. */
  withMetadata: boolean
  /** What the chat's prompt is built from, if it needs any. */
  snapshot?: Pick<SessionPromptContextSnapshot, 'capturedAt' | 'capturedUtcOffsetMinutes'>
}

/** The conversation with what a model is told beside it. */
export function informModel(context: Message[], information: ModelInformation): Message[] {
  const { modelId, instructions, messages, withMetadata, snapshot } = information
  const inject = (prompt: string) => injectModelSystemPrompt(modelId, context, instructions, 'system', prompt)
  if (!withMetadata) return instructions ? inject(instructions) : context
  // The instructions of a copilot have no time, and with that of the request no prompt would begin like the one before:
  // no service could answer from its cache.
  const startedAt = snapshot?.capturedAt ?? messages.find(({ timestamp }) => isTimestamped(timestamp))?.timestamp
  const start = {
    conversationStartedAt: startedAt,
    conversationStartUtcOffsetMinutes: snapshot?.capturedUtcOffsetMinutes,
  }
  const prompted = inject(buildModelSystemPrompt(modelId, instructions, start))
  return insertTimeGapReminders(prompted, { anchorTimestamp: startedAt })
}
