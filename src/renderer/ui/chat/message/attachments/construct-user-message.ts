import type { Message } from '../../../../../shared/session/message'
import type { PreprocessedFile } from '../../../../platform/ui-state/draft-files'
import { describePreparedFile } from '../../../../platform/ui-state/stored-attachments'

/** The message that a draft becomes. The text goes first, the pictures follow in their order. */
export function constructUserMessage(
  draftMessageId: string | undefined,
  text: string,
  pictureKeys: readonly string[] = [],
  files: readonly PreprocessedFile[] = [],
): Message {
  return {
    id: draftMessageId ?? crypto.randomUUID(),
    role: 'user',
    timestamp: Date.now(),
    contentParts: [
      ...(text ? [{ type: 'text' as const, text }] : []),
      ...pictureKeys.map(storageKey => ({ type: 'image' as const, storageKey })),
    ],
    ...(files.length > 0 && { files: files.map(describePreparedFile) }),
  }
}
