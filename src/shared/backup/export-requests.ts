import { z } from 'zod'
import { BackupJsonEntrySchema, BackupResourceEntrySchema } from './manifest'

/** A stored file that goes into a backup. */
export const BackupFileRequestSchema = z.object({
  storageKey: z.string(),
  /** Its path without the extension, which only shows when the file is read. */
  path: z.string(),
  /** What whoever uses it knows of it. */
  mimeType: z.string().nullish(),
  filename: z.string().nullish(),
})
export type BackupFileRequest = z.input<typeof BackupFileRequestSchema>

const BackupFileEntrySchema = BackupJsonEntrySchema.extend(
  BackupResourceEntrySchema.pick({ encoding: true, mimeType: true }).shape,
)
export type BackupFileEntry = z.infer<typeof BackupFileEntrySchema>

/** `isKnown`: an earlier file has the same content, and its entry stands for both. Or why the file could not be read. */
export type BackupFileReply = (BackupFileEntry & { isKnown: boolean }) | { problem: string }
