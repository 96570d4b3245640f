import { createMessage } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { UNTITLED_SESSION_NAME } from '../../core/session/auto-title'
import { rendererApplication } from '../../platform/application'

/** What a new chat begins with. Nothing is stored yet. */
export function initEmptyChatSession(): Omit<Session, 'id'> {
  const { defaultChatModel, defaultPrompt, maxContextMessageCount, temperature, topP } =
    rendererApplication.settings.getSettings()
  const lastUsed = rendererApplication.lastUsedModelStore.getState().chat
  const model = defaultChatModel ? { provider: defaultChatModel.provider, modelId: defaultChatModel.model } : lastUsed
  return {
    name: UNTITLED_SESSION_NAME,
    type: 'chat',
    threadName: '',
    messages: defaultPrompt ? [createMessage('system', defaultPrompt)] : [],
    settings: {
      maxContextMessageCount: maxContextMessageCount ?? Number.MAX_SAFE_INTEGER,
      temperature: temperature || undefined,
      topP: topP || undefined,
      ...model,
    },
  }
}
