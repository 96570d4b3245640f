import { storage } from '../../platform/storage/storage'

/** Reads the texts of attached files and links; null for one that is gone. */
export function createAttachmentResolver() {
  return { read: (storageKey: string): Promise<string | null> => storage.getBlob(storageKey).catch(() => null) }
}
