import type { Message } from '../../../../shared/session/message'

/** The message that a draft becomes. The text goes first, the pictures follow in their order. */
export function constructUserMessage(
  draftMessageId: string | undefined,
  text: string,
  pictureKeys: readonly string[] = [],
): Message {
  return {
    id: draftMessageId ?? crypto.randomUUID(),
    role: 'user',
    timestamp: Date.now(),
    contentParts: [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...pictureKeys.map(storageKey => ({ type: 'image' as const, storageKey })),
    ],
  }
}
