/*
 * Builds the contents of a new chat, still without an id, from the general settings and the model
 * used last.
 */
import { createMessage } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { UNTITLED_SESSION_NAME } from '../../core/session/auto-title'
import { rendererApplication } from '../../platform/application'
import { getPresetModel } from './new-chat-model'

/** What a new chat begins with. Nothing is stored yet. */
export function initEmptyChatSession(): Omit<Session, 'id'> {
  const settings = rendererApplication.settings.getSettings()
  // A missing message count becomes the largest safe integer, in effect no limit, while 0 is kept.
  // Without any preset model the spread adds nothing, so the chat names none.
  const { defaultPrompt, maxContextMessageCount, temperature, topP } = settings
  return {
    name: UNTITLED_SESSION_NAME,
    type: 'chat',
    threadName: '',
    messages: defaultPrompt ? [createMessage('system', defaultPrompt)] : [],
    settings: {
      maxContextMessageCount: maxContextMessageCount ?? Number.MAX_SAFE_INTEGER,
      temperature,
      topP,
      ...getPresetModel(settings, rendererApplication.lastUsedModelStore.getState().chat),
    },
  }
}
