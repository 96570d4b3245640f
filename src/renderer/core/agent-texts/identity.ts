// Who the agent is: what stands at the top of its system prompt.
import { cutText } from '../../../shared/cut-text'
import { COPILOT_PROMPT_MAX_CHARS, SOUL_VIRTUAL_PATH } from '../../../shared/settings/session-settings'

export const PLATFORM_LABELS: Readonly<Record<string, string>> = { desktop: 'Desktop', web: 'Web', mobile: 'Mobile' }

/** Takes the place of the user's own text while that says nothing. */
export const DEFAULT_SOUL_PERSONA = `Be genuinely helpful, not performatively helpful: skip filler such as "Great question!" and just help.
Be direct and concise. Expand only when depth serves the task.
Be resourceful before asking: read the file, check the context, search for it. Then ask if you are stuck.
Admit uncertainty. Be careful with external or destructive actions, and bold with internal ones that only read.`

export const COPILOT_OVERLAY_GUIDANCE = `This session is using a Copilot. Follow its instructions for this conversation. They are session-specific and must not be written into ${SOUL_VIRTUAL_PATH}.`

/** As in "Desktop (macOS)". */
export function formatPlatform(platformType: string, operatingSystem?: string): string {
  const label = PLATFORM_LABELS[platformType] ?? 'Desktop'
  if (!operatingSystem || operatingSystem === 'Unknown') return label
  return `${label} (${operatingSystem === 'Mac' ? 'macOS' : operatingSystem})`
}

export function buildAgentIdentityPrompt(platformType: string, operatingSystem?: string): string {
  return `You are Parlane agent, running inside the Parlane client.
You are an interactive agent that helps the user with their tasks.
Current platform: ${formatPlatform(platformType, operatingSystem)}`
}

/** Empty for a text that holds no more than the template's headings, hints and comments. */
export function extractSoulContent(text: string): string {
  const content = text.replace(/<!--.*?-->/gs, '').trim()
  return content.split('\n').some(line => !/^\s*($|#{1,6}\s|>)/.test(line)) ? content : ''
}

/** Cuts a text that is too long and says so. Cutting it again changes nothing. */
export function truncateWithMarker(text: string, limit: number, label: 'Soul' | 'Copilot'): string {
  const marker = `\n[${label} truncated for context safety]`
  const content = text.endsWith(marker) ? text.slice(0, -marker.length) : text
  if (content.length <= limit) return text
  return cutText(content, limit) + marker
}

/** The copilot's own instructions, if there are any. */
export function boundCopilotPersona(text: string | undefined): string | undefined {
  const persona = text?.trim()
  return persona ? truncateWithMarker(persona, COPILOT_PROMPT_MAX_CHARS, 'Copilot') : undefined
}
