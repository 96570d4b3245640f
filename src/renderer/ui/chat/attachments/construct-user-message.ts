import type { Message, MessageFile } from '../../../../shared/session/message'
import { getKnownFilePath } from '../../../platform/storage/file-paths'
import type { PreprocessedFile } from '../../../platform/ui-state/draft-files'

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
    ...(files.length > 0 && { files: files.map(describeFile) }),
  }
}

/** All but the text, which is read again for each request. */
function describeFile({ file, content: _, error: __, ...prepared }: PreprocessedFile): MessageFile {
  const { name, type: fileType } = file
  return { id: prepared.storageKey, name, fileType, localPath: getKnownFilePath(file) || undefined, ...prepared }
}
