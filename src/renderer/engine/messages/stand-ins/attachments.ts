import type { Message } from '../../../../shared/session/message'

/** Stands in until large files are indexed: the message stays as it is. */
export async function attachLargeFileRagMetadata(_sessionId: string, message: Message): Promise<Message> {
  return message
}
