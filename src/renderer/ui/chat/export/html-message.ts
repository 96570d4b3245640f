/*
 * Writes one message as HTML: its role, then texts, images and tool calls in the order of the
 * parts, and the names of attachments last. Texts go through the Markdown renderer, while names,
 * image addresses and tool data are escaped here. Other kinds of parts, protocol-only texts and
 * images without a storage key are left out.
 */
import type { Message, MessageImagePart } from '../../../../shared/session/message'
import {
  collectToolCallSummaries,
  getAttachmentNames,
  stringifyDataForExport,
  type ToolCallSummary,
} from '../../../core/export/message-data'
import { blobToDataUrl } from '../../../core/images/image-sources'
import { storage } from '../../../platform/storage'
import { renderText } from './static-text'

/** One message of an exported page. */
export async function renderMessageHtml(message: Message, sessionId?: string): Promise<string> {
  const calls = collectToolCallSummaries(message)
  const parts: string[] = []
  for (const part of message.contentParts) {
    if (part.type === 'text' && !part.protocolOnly) parts.push(await renderText(part.text, sessionId))
    else if (part.type === 'image' && part.storageKey) parts.push(await renderImage(part))
    else if (part.type === 'tool-call') {
      const call = calls.get(part.toolCallId)
      if (call) parts.push(renderToolCallHtml(call))
      // A call is drawn where its id first appears. If a later part has the same id, the lookup
      // finds nothing and adds no second box.
      calls.delete(part.toolCallId)
    }
  }
  const names = getAttachmentNames(message)
  if (names.length) {
    const items = names.map(name => `<li>${escapeHtml(name)}</li>`)
    parts.push(`<div><b>Attachments:</b><ul>${items.join('')}</ul></div>`)
  }
  const role = `<p class="role" data-role="${message.role}">${message.role.toUpperCase()}: </p>`
  return `<div class="parlane-export-message">${role}${parts.join('\n')}</div>`
}

/**
 * Embeds the stored picture as a data URL, so that the page can show it away from the program's
 * storage. If the blob is missing or reading it fails, the `url` of the part is used, and without
 * that an empty address.
 */
async function renderImage({ storageKey, url = '' }: MessageImagePart): Promise<string> {
  const blob = await storage.getBlob(storageKey).catch(() => null)
  return `<img src="${escapeHtml(blob ? blobToDataUrl(blob) : url)}" alt="">`
}

export function renderToolCallHtml({ toolName, state, args, result }: ToolCallSummary): string {
  // A value that comes out as empty text gets neither a label nor a box; the empty list simply
  // vanishes in the spread.
  const section = (label: string, value: unknown) => {
    const text = stringifyDataForExport(value)
    return text ? [`<small>${label}</small>`, `<pre>${escapeHtml(text)}</pre>`] : []
  }
  return [
    '<div class="tool-call">',
    `<b>${escapeHtml(toolName)}</b> <small>(state: ${escapeHtml(state)})</small>`,
    ...section('Args', args),
    ...section('Result', result),
    '</div>',
  ].join('\n')
}

/**
 * Quotes are covered too, so the result can also stand in an attribute such as `src`. A single
 * pass keeps new ampersands from being escaped again: `<b>` becomes `&lt;b&gt;`.
 */
export const escapeHtml = (text: string) => text.replace(/[&<>"']/g, character => ENTITIES[character] ?? character)

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
