import { cutText } from '../../../../../shared/cut-text'
import type { Message } from '../../../../../shared/session/message'

export const MINIMAP_PREVIEW_MAX_LENGTH = 300
/** Of a long message that is folded. */
export const COLLAPSED_PREVIEW_MAX_LENGTH = 600

/** The beginning of what a message says, without reading all of a long one. */
export function getMessagePreviewText(
  message: Pick<Message, 'contentParts'>,
  maxLength = MINIMAP_PREVIEW_MAX_LENGTH,
): string {
  const pieces: string[] = []
  let left = maxLength
  for (const part of message.contentParts) {
    if (left <= 0) break
    if (part.type !== 'text' && part.type !== 'image') continue
    const text = part.type === 'text' ? part.text : '[image]'
    pieces.push(cutText(text, left))
    left -= text.length
  }
  return pieces.join('\n').trim()
}
