// Keeps what is attached to messages that have not been sent, as their texts are kept. Pictures and the texts of files
// lie in the blob store already, so that their names are enough.
import { z } from 'zod'
import { type MessageFile, MessageFileSchema } from '../../../shared/session/message'
import { getKnownFilePath, rememberFileNativePath } from '../storage/file-paths'
import { recallPickedFile } from '../storage/storage-keys'
import type { DraftAttachments, DraftFile, PreprocessedFile } from './draft-files'
import { keepTwice } from './kept-twice'

const PREFIX = 'draft-attachments-'

/** Without the id of the message: after a crash it may have been sent, and two of one id would stand in the chat. */
const StoredAttachmentsSchema = z.object({
  pictures: z.array(z.object({ id: z.string(), storageKey: z.string() })),
  files: z.array(MessageFileSchema),
})
type StoredAttachments = z.infer<typeof StoredAttachmentsSchema>

/** Only what is ready: files that failed, or are still being read, are attached again by people themselves. */
export function storeAttachments(chatId: string, { pictures, files }: DraftAttachments): void {
  const stored: StoredAttachments = {
    pictures: pictures.flatMap(({ id, storageKey }) => (storageKey ? { id, storageKey } : [])),
    files: files.flatMap(({ prepared }) => (prepared && !prepared.error ? describePreparedFile(prepared) : [])),
  }
  const isEmpty = stored.pictures.length + stored.files.length === 0
  keepTwice(PREFIX + chatId, isEmpty ? null : JSON.stringify(stored))
}

export function readAttachments(chatId: string): DraftAttachments | undefined {
  const stored = localStorage.getItem(PREFIX + chatId)
  if (!stored) return undefined
  const { pictures, files } = StoredAttachmentsSchema.parse(JSON.parse(stored))
  return { pictures, files: files.map(recallFile) }
}

export function listChatsWithAttachments(): string[] {
  return Object.keys(localStorage).flatMap(key => (key.startsWith(PREFIX) ? key.slice(PREFIX.length) : []))
}

/** As a message names it: all but the text, which is read again for each request. */
export function describePreparedFile({ file, content: _, error: __, ...prepared }: PreprocessedFile): MessageFile {
  const { name, type: fileType } = file
  return { id: prepared.storageKey, name, fileType, localPath: getKnownFilePath(file) || undefined, ...prepared }
}

function recallFile({ id: key, name, fileType, localPath = '', ...prepared }: MessageFile): DraftFile {
  const file = recallPickedFile(name, fileType, key)
  rememberFileNativePath(file, localPath)
  return { key, file, status: 'completed', prepared: { ...prepared, file, storageKey: key } }
}
