// Messages of old versions had their text, pictures and web searches in fields of their own.
import type {
  Message,
  MessageContentPart,
  MessageFile,
  MessageLink,
  MessagePicture,
  MessageStatusEntry,
  MessageToolCallPart,
} from '../../../shared/session/message'
import { getMessageText } from './message-text'

/** A message as any version, or a damaged disk, may have left it. */
export interface StoredMessage extends Omit<Partial<Message>, 'contentParts' | 'files' | 'links' | 'status'> {
  contentParts?: StoredList<MessageContentPart>
  files?: StoredList<MessageFile>
  links?: StoredList<MessageLink>
  status?: StoredList<MessageStatusEntry>
  content?: unknown
  pictures?: StoredList<MessagePicture>
  webBrowsing?: { query: string[]; links: { title: string; url: string }[] }
}

export type StoredList<Item> = (Item | null)[] | null

/** The list itself when it is sound. */
export function readList<Item>(stored: StoredList<Item> | undefined): Item[] {
  if (!Array.isArray(stored)) return []
  return isWithoutGaps(stored) ? stored : stored.filter(item => item !== null)
}

/** The message itself when it is in today's form. What was taken over from an old field goes from there. */
export function migrateMessage(stored: StoredMessage): Message {
  if (isCurrent(stored)) return stored
  const { webBrowsing, content: _, pictures, files, links, status, timestamp, ...fields } = stored
  const { id = '', role = 'user' } = stored
  const parts = readList(stored.contentParts)
  const restored = hasOldContent(stored) ? restoreContent(parts, stored) : parts
  return {
    ...fields,
    ...(files && { files: readList(files) }),
    ...(links && { links: readList(links) }),
    ...(status && { status: readList(status) }),
    ...(isTime(timestamp) && { timestamp }),
    id,
    role,
    contentParts: webBrowsing ? [describeWebSearch(id, webBrowsing), ...restored] : restored,
  }
}

function isCurrent(stored: StoredMessage): stored is Message {
  const { id, role, contentParts, files = [], links = [], status = [], timestamp } = stored
  if (id === undefined || role === undefined || hasOldContent(stored) || stored.webBrowsing) return false
  const lists: (StoredList<unknown> | undefined)[] = [contentParts, files, links, status]
  return lists.every(isWithoutGaps) && (timestamp === undefined || isTime(timestamp))
}

const hasOldContent = (stored: StoredMessage) => 'content' in stored || 'pictures' in stored

function isWithoutGaps<Item>(stored: StoredList<Item> | undefined): stored is Item[] {
  return Array.isArray(stored) && !stored.includes(null)
}

/** Whoever writes a date that no calendar has fails, and with it every later reply of the chat. */
const LAST_DAY = Date.UTC(9999, 11, 31)
const isTime = (value: unknown) => typeof value === 'number' && Math.abs(value) <= LAST_DAY

/** The old text and pictures, where the parts say nothing yet. */
function restoreContent(parts: MessageContentPart[], { content, pictures }: StoredMessage): MessageContentPart[] {
  const partsText = getMessageText({ contentParts: parts })
  if (partsText !== '' && partsText !== '...') return parts
  const others = parts.filter(part => part.type !== 'text')
  const text = String(content ?? '')
  const images = readList(pictures)
    .filter(picture => picture.storageKey || picture.url)
    .map(({ storageKey = '', url }) => ({ type: 'image' as const, storageKey, url }))
  return [...others, ...(text || others.length === 0 ? [{ type: 'text' as const, text }] : []), ...images]
}

function describeWebSearch(
  messageId: string,
  { query, links }: NonNullable<StoredMessage['webBrowsing']>,
): MessageToolCallPart {
  const queryText = query.join(', ')
  return {
    type: 'tool-call',
    state: 'result',
    toolCallId: `web_search_${messageId}`,
    toolName: 'web_search',
    args: { query: queryText },
    result: {
      query: queryText,
      searchResults: links.map(({ title, url }) => ({ title, link: url, snippet: title })),
    },
  }
}
