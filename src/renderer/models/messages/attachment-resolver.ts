import { LRUCache } from 'lru-cache'
import { storage } from '../../platform/storage'
import { isBlobRecentlyWritten, LONGEST_WINDOW } from '../../platform/storage/recent-blob-writes'

export interface AttachmentResolver {
  /** The text of an attached file or link; null for one that is gone. */
  read(storageKey: string): Promise<string | null>
}

/** Every request of a conversation sends its files again. A page that is fetched anew gets another text. */
const texts = new LRUCache<string, { text: string; readAt: number }>({
  maxSize: 32 * 1024 * 1024,
  sizeCalculation: ({ text }) => text.length + 1,
  ttl: LONGEST_WINDOW,
})

export const attachmentResolver: AttachmentResolver = {
  async read(storageKey) {
    const known = texts.get(storageKey)
    const readAt = Date.now()
    if (known && !isBlobRecentlyWritten(storageKey, readAt - known.readAt)) return known.text
    const text = await storage.getBlob(storageKey).catch(() => null) // The storage logs why.
    if (text !== null) texts.set(storageKey, { text, readAt })
    return text
  },
}
