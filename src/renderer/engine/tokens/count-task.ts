/*
 * Turns a single task into a token count. The text of a message goes to the worker at low
 * priority; if that fails without an abort, a quick estimate marked as approximate takes its
 * place. An attachment is first read from storage, then counted as two texts, its wrapper and its
 * content. Both kinds share one counting closure, bound to the tokenizer of the task and to the
 * signal.
 */
import type { MessageFile, MessageLink } from '../../../shared/session/message'
import { PREVIEW_LINES } from '../../core/session/attachment-limits'
import { buildAttachmentWrapperPrefix, buildAttachmentWrapperSuffix } from '../../core/session/attachment-wrapper'
import { getMessageText } from '../../core/session/message-text'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage/storage'
import type { ContentMode, TokenTask } from './analyze-tokens'
import { estimateDraftTokensImmediately } from './estimate-tokens'
import { recordExactTokenizationFallback } from './exact-count-failures'
import { tokenizeDraftOffMainThread } from './tokenize-draft'

export interface TokenCount {
  tokens: number
  /** The text could only be estimated. */
  isApproximate?: boolean
  /** Of an attachment. */
  size?: { lineCount: number; byteLength: number }
}

const log = getLogger('token-estimation:executor')

export async function countTask(task: TokenTask, signal: AbortSignal): Promise<TokenCount> {
  const count = (text: string) => tokenizeDraftOffMainThread(text, task.tokenizerType, signal, { lowPriority: true })
  if (task.type === 'attachment') return countAttachment(task.attachment, task.contentMode, count)
  const text = getDraftTokenizationText(task)
  try {
    return { tokens: await count(text) }
  } catch (error) {
    // An abort ends up here too. It is thrown on, so that giving up is neither recorded as a
    // failure nor answered with an estimate.
    signal.throwIfAborted()
    log.debug('Draft tokenizer worker unavailable for message text; keeping the bounded estimate', error)
    // Kept by the identity of the array: after two failures canRetryExactTokenization says no,
    // until the message gets a new one.
    recordExactTokenizationFallback(task.contentParts)
    return { tokens: estimateDraftTokensImmediately(text, task.tokenizerType), isApproximate: true }
  }
}

/** What a message counts as: its text and thoughts, and a word for each picture. */
export function getDraftTokenizationText(message: Parameters<typeof getMessageText>[0]): string {
  return getMessageText(message, true, true)
}

async function countAttachment(
  attachment: MessageFile | MessageLink,
  contentMode: ContentMode,
  count: (text: string) => Promise<number>,
): Promise<TokenCount> {
  const { storageKey: fileKey = '' } = attachment
  // One that is gone counts as empty, or it would be looked for again and again.
  const text = await storage.getBlob(fileKey).catch(() => null)
  if (!text) return { tokens: 0, size: { lineCount: 0, byteLength: 0 } }
  const lines = text.split('\n')
  // Bytes in UTF-8, not characters: an "ö" adds one to the length of the text but two here.
  const size = { lineCount: lines.length, byteLength: new Blob([text]).size }
  const isTruncated = contentMode === 'preview'
  const wrapper =
    buildAttachmentWrapperPrefix({
      attachmentIndex: 1,
      fileName: 'name' in attachment ? attachment.name : attachment.title,
      fileKey,
      fileLines: size.lineCount,
      fileSize: size.byteLength,
    }) + buildAttachmentWrapperSuffix({ isTruncated, previewLines: PREVIEW_LINES, totalLines: lines.length, fileKey })
  // A preview shortens only what is counted; the size still describes the whole file.
  const content = isTruncated ? lines.slice(0, PREVIEW_LINES).join('\n') : text
  return { tokens: (await count(wrapper)) + (await count(content)), size }
}
