import { cutText, endOfText } from '../../../../shared/cut-text'
import type { Message } from '../../../../shared/session/message'
import { escapeSearchInput } from '../../../core/session/search-messages'

/** In characters; a text up to this length stays whole. */
const LONGEST_TEXT = 500
/** What stands before the words where a paragraph is cut. */
const LEAD = 120

/** What a result shows of a message: the parts that hold the words, and of a long one only what stands around them. */
export function cutToWords({ id, role, timestamp, model, contentParts }: Message, words: string): Message {
  const pattern = new RegExp(escapeSearchInput(words), 'i')
  const parts = contentParts.flatMap((part): Message['contentParts'] => {
    if (part.type === 'image') return pattern.test('[image]') ? [part] : []
    if (part.type !== 'text' || part.protocolOnly) return []
    const match = pattern.exec(part.text)
    return match ? [{ type: 'text', text: cutAround(part.text, match.index, match[0].length) }] : []
  })
  return { id, role, timestamp, model, contentParts: parts }
}

/** The paragraph in which the words stand, and those below it that fit as well. */
function cutAround(text: string, at: number, length: number): string {
  if (text.length <= LONGEST_TEXT) return text
  const before = text.lastIndexOf('\n\n', at)
  const start = before < 0 ? 0 : before + 2
  const fence = findOpenFence(text.slice(0, start))
  const rest = text.slice(start)
  const paragraph = endOfParagraph(rest, at - start + length)
  if (paragraph > LONGEST_TEXT) return fence + cutParagraph(rest.slice(0, paragraph), at - start)
  let end = paragraph
  for (let next = end; next <= LONGEST_TEXT && end < rest.length; next = endOfParagraph(rest, end + 2)) end = next
  return fence + rest.slice(0, end)
}

function endOfParagraph(text: string, from: number): number {
  const end = text.indexOf('\n\n', from)
  return end < 0 ? text.length : end
}

function cutParagraph(text: string, at: number): string {
  const from = Math.max(0, at - LEAD)
  // Whole words, where the language has blanks between them.
  const start = from === 0 ? 0 : from + (text.slice(from, at).match(/^\S{0,30}\s+/)?.[0].length ?? 0)
  const piece = cutText(endOfText(text, text.length - start), LONGEST_TEXT)
  return `${start > 0 ? '… ' : ''}${piece}${start + piece.length < text.length ? ' …' : ''}`
}

/** The line that opens the code block in which the text ends, so that code is still shown as code. */
function findOpenFence(text: string): string {
  let open = ''
  for (const [line, fence = ''] of text.matchAll(/^ {0,3}(`{3,}|~{3,}).*$/gm)) {
    if (!open) open = line
    else if (line.trim() === fence && open.trim().startsWith(fence)) open = ''
  }
  return open && `${open}\n`
}
