import { createMessage } from '../../../../shared/session/message'
import type { ImageSource, Session } from '../../../../shared/session/session'
import { type SessionSettings, SessionSettingsSchema } from '../../../../shared/settings/session-settings'
import { findMessageLocation } from '../../../core/session/lookup'
import { countAnew } from '../../../core/session/message-text'
import { applyMessageRemoval } from '../../../core/session/remove-message'
import { applyMessageUpdate } from '../../../core/session/update-message'

/** What people changed in a chat's settings, and nothing else: the chat itself may change while they are at it. */
export interface ChatEdits {
  name?: string
  /** The picture that people chose for the assistant, or that there is none any more. */
  assistantPicture?: { storageKey: string | undefined }
  /** The picture behind the chat, in the same way. */
  background?: { source: ImageSource | undefined }
  /** The new instructions, and the message that held those on screen. */
  instructions?: { text: string; messageId: string | undefined }
  /** A field without a value is cleared. */
  settings?: Partial<SessionSettings>
}

/** The chat itself when nothing changes. */
export function applySessionEdits(
  session: Session,
  { name, assistantPicture, background, instructions, settings }: ChatEdits,
): Session {
  const edited = instructions ? changeInstructions(session, instructions) : session
  if (name === undefined && !assistantPicture && !background && !settings) return edited
  return {
    ...edited,
    ...(name !== undefined && { name }),
    ...(assistantPicture && { assistantAvatarKey: assistantPicture.storageKey }),
    ...(background && { backgroundImage: background.source }),
    ...(settings && { settings: { ...edited.settings, ...settings } }),
  }
}

/** Those that were on screen, also when their thread has been put aside since. */
function changeInstructions(
  session: Session,
  { text, messageId = '' }: NonNullable<ChatEdits['instructions']>,
): Session {
  const { list } = findMessageLocation(session, messageId) ?? { list: session.messages }
  const instructions = list.filter(({ role }) => role === 'system')
  if (!text) return instructions.reduce((rest, { id }) => applyMessageRemoval(rest, session.id, id), session)
  const [first] = instructions
  if (!first) return { ...session, messages: [createMessage('system', text), ...session.messages] }
  const contentParts = [{ type: 'text' as const, text }]
  const edited = { ...first, contentParts }
  return applyMessageUpdate(session, session.id, first.id, { contentParts, ...countAnew(edited) })
}

/** The chat keeps its model, where it looks for answers, and what the agent is and may do in it. */
const KEPT_BY_RESET: ReadonlySet<string> = new Set([
  'provider',
  'modelId',
  'webBrowsing',
  'knowledgeBase',
  'agentMode',
  'sessionPromptContextSnapshot',
  'workingDirectories',
  'commandApprovalMode',
  'agentFullAccess',
] satisfies (keyof SessionSettings)[])

/** Clears what a chat has chosen for its model. */
export const settingsReset: Partial<SessionSettings> = Object.fromEntries(
  SessionSettingsSchema.keyof()
    .options.filter(key => !KEPT_BY_RESET.has(key))
    .map(key => [key, undefined]),
)
