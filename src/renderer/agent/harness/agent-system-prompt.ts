/*
 * Puts together the one system message of an agent chat: the persona, how to use the tools, then
 * the model and the time of capture. That time comes from the snapshot and not from the clock, and
 * the message's id is made from it too, so both stay the same from one request to the next.
 */
import type { Message } from '../../../shared/session/message'
import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import { SYSTEM_REMINDER_PROMPT_INSTRUCTION } from '../../core/agent-texts/system-reminder'
import { formatTimestampWithZone } from '../../core/agent-texts/timestamp'
import { getOS } from '../../platform/desktop/operating-system'
import { platform } from '../../platform/desktop/platform'
import { buildAgentPersonaPrompt } from '../instructions/identity'

/** Stands in place of all system messages of the chat. Nothing in it changes while the snapshot stays the same. */
export function buildAgentSystemMessage(
  snapshot: SessionPromptContextSnapshot,
  { modelId, instructions }: { modelId: string; instructions: string },
): Message {
  const { capturedAt, capturedUtcOffsetMinutes } = snapshot
  // The memories have to follow the spread to replace the snapshot's own. Only an explicit false
  // empties them: a snapshot that doesn't say keeps its memories.
  const persona = buildAgentPersonaPrompt({
    ...snapshot,
    memories: snapshot.memoryEnabled === false ? [] : snapshot.memories,
    platformType: platform.type,
    operatingSystem: getOS(),
  })
  const text = `${persona}
${instructions}
## Runtime
Current model: ${modelId}
Session context captured: ${formatTimestampWithZone(capturedAt, capturedUtcOffsetMinutes)}
${SYSTEM_REMINDER_PROMPT_INSTRUCTION}`
  return {
    id: `agent-system-prompt-${capturedAt}`,
    role: 'system',
    timestamp: capturedAt,
    contentParts: [{ type: 'text', text }],
  }
}
