// How attachments are written into the text of a message.
import type { Message } from '../../../shared/session/message'

/** Adds to what the message says, which then stands behind all other parts. */
export function mergeAttachmentContent(message: Message, text: string): Message {
  const texts = message.contentParts.filter(part => part.type === 'text').map(part => part.text)
  const others = message.contentParts.filter(part => part.type !== 'text')
  return { ...message, contentParts: [...others, { type: 'text', text: `${texts.join('\n')}${text}` }] }
}

export function escapeXmlText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

/** As in "1.5KB", for models rather than people. */
export function formatFileSize(bytes: number | undefined): string {
  if (!bytes) return 'unknown'
  if (bytes < 1024) return `${bytes}B`
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)}KB` : `${(kilobytes / 1024).toFixed(1)}MB`
}
