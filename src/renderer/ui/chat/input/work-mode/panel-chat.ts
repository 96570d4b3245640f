import type { ChosenModel } from '../../../../engine/sessions/new-chat-model'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import type { WorkModeStatus } from './work-mode-status'

/** What the panel's features need to know of their chat. */
export interface PanelChat {
  /** "new" for a chat that does not exist yet. */
  sessionId: string
  model: ChosenModel | undefined
  status: WorkModeStatus
  /** That of a chat which does not exist yet. */
  draftCopilot: { id: string; name: string } | undefined
  onSkillSelect: (name: string) => void
  /** Of the panel. */
  close: () => void
}

export function leaveForSettings(chat: PanelChat, path?: string): void {
  chat.close()
  settingsNavigation.navigateToSettings(path)
}
