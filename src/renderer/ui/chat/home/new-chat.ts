// The chat that the home page prepares: nothing of it is stored before it begins.
import { once } from 'es-toolkit'
import { createMessage } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import type { SessionSettings, WorkModeEntry } from '../../../../shared/settings/session-settings'
import type { Copilot } from '../../../agent/copilots/copilot'
import type { ScenarioContent } from '../../../content/scenarios/scenarios'
import { UNTITLED_SESSION_NAME } from '../../../core/session/auto-title'
import { switchCurrentSession } from '../../../engine/actions/switch-session'
import { getSessionAgentModeEntry } from '../../../engine/actions/work-mode-entry'
import { submitNewUserMessage } from '../../../engine/sending/send-message'
import { recordCopilotUsage } from '../../../models/hosted/copilots'
import { rendererApplication } from '../../../platform/application'
import { moveDraft } from '../../../platform/ui-state/drafts'
import { getCurrentPath } from '../../../platform/ui-state/navigation'
import { NEW_SESSION, uiStore } from '../../../platform/ui-state/ui-store'
import type { SubmitPayload } from '../input/use-send-draft'

export type NewChat = Omit<Session, 'id'>

/** What a copilot brings into the chat. */
export function applyCopilot(chat: NewChat, copilot: Copilot): NewChat {
  const { id, name, prompt, avatar, picUrl, backgroundImage, isToldByOthers } = copilot
  return {
    ...chat,
    copilotId: id,
    name: name || UNTITLED_SESSION_NAME,
    messages: [{ ...createMessage('system', prompt), timestamp: undefined, ...(isToldByOthers && { isToldByOthers }) }],
    assistantAvatarKey: avatar?.type === 'storage-key' ? avatar.storageKey : undefined,
    picUrl: avatar?.type === 'url' ? avatar.url : picUrl,
    backgroundImage,
  }
}

/**
 * Begins the chat with its first message, and goes there when the message can be read in it. A message that was not
 * stored waits there in its box. Who has gone elsewhere meanwhile stays there.
 */
export async function beginChat(
  chat: NewChat,
  submitted: SubmitPayload,
  settings?: Partial<SessionSettings>,
): Promise<void> {
  const { constructedMessage, needGenerating, onUserMessageReady } = submitted
  const { id } = await createSessionFromDraft(chat, settings)
  const goThere = once(() => {
    if (getCurrentPath() === '/') switchCurrentSession(id)
  })
  try {
    await submitNewUserMessage(id, {
      newUserMsg: constructedMessage,
      needGenerating,
      onUserMessageReady() {
        onUserMessageReady()
        goThere()
      },
    })
  } finally {
    goThere()
  }
}

const SCENARIO_AGENT_MODE: WorkModeEntry = { value: 'on', locked: false, lockReason: null }

/** Begins the chat with what the scenario asks, in work mode, whatever people have chosen before. */
export async function beginScenario(chat: NewChat, content: ScenarioContent): Promise<void> {
  const { sessionTitle, firstUserMessage, systemPrompt } = content
  const messages = [createMessage('system', systemPrompt)]
  const constructedMessage = createMessage('user', firstUserMessage)
  await beginChat(
    { ...chat, name: sessionTitle, threadName: sessionTitle, messages },
    { constructedMessage, needGenerating: true, onUserMessageReady() {} },
    { agentMode: SCENARIO_AGENT_MODE },
  )
}

/** Stores the chat with all that was chosen for it, and takes the draft along. `settings` count above that. */
export async function createSessionFromDraft(chat: NewChat, settings?: Partial<SessionSettings>): Promise<Session> {
  const ui = uiStore.getState()
  const { knowledgeBase, agentFullAccess, ...chosen } = ui.newSessionState
  const commandApprovalMode = chosen.commandApprovalMode ?? ui.newSessionCommandApprovalModeDefault
  const workingDirectories = chosen.workingDirectories ?? ui.newSessionWorkingDirectoriesDefault
  const webBrowsing = ui.newSessionWebBrowsingDefault
  const hasFullAccess = commandApprovalMode ? commandApprovalMode === 'full_access' : agentFullAccess
  const session = await rendererApplication.sessions.createSession({
    ...chat,
    settings: {
      ...chat.settings,
      agentMode: getSessionAgentModeEntry(NEW_SESSION),
      ...(workingDirectories?.length && { workingDirectories }),
      ...(commandApprovalMode && { commandApprovalMode }),
      ...(hasFullAccess && { agentFullAccess: true }),
      ...(chosen.providerOptionsByModel && { providerOptionsByModel: chosen.providerOptionsByModel }),
      ...(knowledgeBase && { knowledgeBase }),
      ...(webBrowsing !== undefined && { webBrowsing }),
      ...settings,
    },
  })

  if (chat.copilotId) void recordCopilotUsage({ id: chat.copilotId, action: 'create_session' })
  ui.setNewSessionState({})
  ui.clearSessionAgentMode(NEW_SESSION)
  moveDraft(NEW_SESSION, session.id)
  return session
}
