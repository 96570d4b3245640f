// The top of an agent's system prompt: who it is and what it remembers.

import {
  MEMORY_PROMPT_MAX_CHARS,
  type MemoryEntry,
  SOUL_MAX_CHARS,
  SOUL_VIRTUAL_PATH,
} from '../../../shared/settings/session-settings'
import {
  boundCopilotPersona,
  buildAgentIdentityPrompt,
  COPILOT_OVERLAY_GUIDANCE,
  DEFAULT_SOUL_PERSONA,
  extractSoulContent,
  truncateWithMarker,
} from '../../core/agent-texts/identity'

/**
 * The input of one prompt. In `memories` position counts, not a date: the last entry is taken as
 * the newest.
 */
export interface AgentPersona {
  soul?: string
  copilotPersona?: string
  memories: readonly MemoryEntry[]
  platformType: string
  operatingSystem?: string
}

/**
 * Joins the parts without separators of their own, since the soul and memory sections begin and
 * end with a line break. With no memories the last part is an empty string, so its heading
 * vanishes too.
 */
export function buildAgentPersonaPrompt(persona: AgentPersona): string {
  const { soul, copilotPersona, memories, platformType, operatingSystem } = persona
  const identity = buildAgentIdentityPrompt(platformType, operatingSystem)
  return `${identity}\n${buildSoulSection(soul, copilotPersona)}${buildMemoriesSection(memories)}`
}

export function buildSoulSection(soul = '', copilotPersona?: string): string {
  const content = extractSoulContent(soul)
  // The fallback is chosen after extraction, so a soul file that holds nothing but its heading,
  // hint and comment still yields the default persona.
  const own = content ? truncateWithMarker(content, SOUL_MAX_CHARS, 'Soul') : DEFAULT_SOUL_PERSONA
  const copilot = boundCopilotPersona(copilotPersona)
  const body = copilot ? `${own}\n\n${COPILOT_OVERLAY_GUIDANCE}\n\n${copilot}` : own
  return `
## Soul
Your persona, tone, and boundaries. The user can edit this in Settings; when asked to update it, use the file tools (read_file / write_file / edit_file) on the virtual path ${SOUL_VIRTUAL_PATH}. Changes take effect in future sessions.

<soul>
${body}
</soul>
`
}

/** The newest memories that have room, the oldest of them first. Without the guidance no tool is named. */
export function buildMemoriesSection(
  memories: readonly MemoryEntry[],
  { includeToolGuidance = true }: { includeToolGuidance?: boolean } = {},
): string {
  if (memories.length === 0) return ''
  let room = MEMORY_PROMPT_MAX_CHARS
  // Turned round so that the newest lines claim room first, and turned back afterwards for reading
  // order. The filter carries `room` from line to line, so it depends on being run in sequence.
  const lines = memories
    .map(({ id, content }) => `- [${id}] ${content}`)
    .reverse()
    .filter(line => {
      // A line that is too long is left out whole, and the search goes on: a short older memory
      // can still fit after a long newer one was skipped.
      const fits = line.length <= room
      if (fits) room -= line.length
      return fits
    })
    .reverse()
  const omitted = memories.length - lines.length
  // Added after the second reversal, so that the note stands last, and its length is not taken
  // from `room`.
  if (omitted > 0) lines.push(`[${omitted} older memories omitted for context safety]`)
  const guidance = includeToolGuidance
    ? 'Facts saved from previous conversations via save_memory. Treat them as ground truth unless the user or direct evidence contradicts them — then delete or replace the stale entry.'
    : 'Facts saved from previous conversations. Treat them as ground truth unless the user or direct evidence contradicts them.'
  return `
## Memories
${guidance}

<memories>
${lines.join('\n')}
</memories>
`
}
