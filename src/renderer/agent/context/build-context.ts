import type { Message } from '../../../shared/session/message'
import { type AttachmentOptions, injectAttachments } from '../../engine/context/inject-attachments'
import { type ContextPreparation, prepareContextMessages } from '../../engine/context/prepare-context-messages'

/** The messages that a model is given, with their attachments. */
export function buildContext(
  messages: readonly Message[],
  options: ContextPreparation & AttachmentOptions = {},
): Promise<Message[]> {
  return injectAttachments(prepareContextMessages(messages, options), options)
}
