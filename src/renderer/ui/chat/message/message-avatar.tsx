/*
 * Draws the face beside a message and makes it a way into settings. The user's own face leads to
 * the chat page of the settings, that of another role to the dialog for this session. The
 * assistant's face comes from the context, which is empty without a provider.
 */
import { createContext, use } from 'react'
import type { Message } from '../../../../shared/session/message'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { type AssistantFace, Avatar } from '../../render/avatar/avatar'
import { openChatSettings } from './message-actions/open-chat-settings'
import { runAction } from './message-actions/run-action'

const openOwnPicture = () => settingsNavigation.navigateToSettings('/chat')

/** The face of the chat's assistant. Read once for all of its messages. */
export const AssistantFaceContext = createContext<AssistantFace>({})

export function MessageAvatar({ msg: { role, generating }, sessionId }: { msg: Message; sessionId: string }) {
  return (
    <Avatar
      role={role}
      generating={generating}
      assistant={use(AssistantFaceContext)}
      className="mt-1"
      onClick={role === 'user' ? openOwnPicture : runAction(() => openChatSettings(sessionId))}
    />
  )
}
