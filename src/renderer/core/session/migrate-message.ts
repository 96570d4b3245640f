// Messages of old versions had their text, pictures and web searches in fields of their own.
import type { Message, MessageContentPart, MessagePicture, MessageToolCallPart } from '../../../shared/session/message'
import { getMessageText } from './message-text'

/** A message as any version may have stored it. */
export interface StoredMessage extends Partial<Message> {
  content?: unknown
  pictures?: MessagePicture[]
  webBrowsing?: { query: string[]; links: { title: string; url: string }[] }
}

/** Runs at every read and the old fields stay on the record, so a second run must find nothing to do. */
export function migrateMessage(stored: StoredMessage): Message {
  const { webBrowsing, ...fields } = stored
  const { id = '', role = 'user', contentParts = [] } = stored
  const restored = 'content' in stored ? restoreContent(contentParts, stored) : contentParts
  const parts = webBrowsing ? [describeWebSearch(id, webBrowsing), ...restored] : restored
  return isCurrent(stored) && parts === contentParts ? stored : { ...fields, id, role, contentParts: parts }
}

function isCurrent(stored: StoredMessage): stored is Message {
  return stored.id !== undefined && stored.role !== undefined && stored.contentParts !== undefined
}

/** The old text and pictures, where the parts say nothing yet. */
function restoreContent(parts: MessageContentPart[], { content, pictures = [] }: StoredMessage): MessageContentPart[] {
  const partsText = getMessageText({ contentParts: parts })
  if (partsText !== '' && partsText !== '...') return parts
  const others = parts.filter(part => part.type !== 'text')
  const text = String(content ?? '')
  if (others.length > 0 && !text) return parts
  const images = pictures
    .filter(picture => picture.storageKey || picture.url)
    .map(({ storageKey = '', url }) => ({ type: 'image' as const, storageKey, url }))
  return [...others, { type: 'text', text }, ...images]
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
