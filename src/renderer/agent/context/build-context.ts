import type { Message } from '../../../shared/session/message'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { chooseToolCleanup } from '../../engine/context/context-pressure'
import { type AttachmentOptions, injectAttachments } from '../../engine/context/inject-attachments'
import { type ContextPreparation, prepareContextMessages } from '../../engine/context/prepare-context-messages'

interface ContextOptions
  extends AttachmentOptions,
    Pick<ContextPreparation, 'compactionPoints' | 'preserveToolCallMessageIds'> {
  settings: SessionSettings
  globalSettings: Settings
}

/**
 * What a model is given of a conversation, with its attachments; old tool results are left out when it nears the end of
 * the model's window.
 */
export function buildContext(
  messages: readonly Message[],
  { settings, globalSettings, ...options }: ContextOptions,
): Promise<Message[]> {
  const prepared = prepareContextMessages(messages, {
    ...options,
    maxContextMessageCount: settings.maxContextMessageCount,
    toolCleanupMode: chooseToolCleanup(settings, globalSettings, options),
  })
  return injectAttachments(prepared, options)
}
