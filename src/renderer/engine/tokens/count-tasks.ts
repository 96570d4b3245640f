/*
 * Counts a batch of tasks in one request to the worker and falls back to quick estimates when the
 * worker fails. The first task decides the way: an attachment is read, framed and counted with its
 * size, while message texts are sent as one list. An abort is passed on to the caller in both
 * cases and leaves no estimate behind.
 */
import { getContentStats, getCountedTexts } from '../../core/session/attachment-texts'
import { getMessageText } from '../../core/session/message-text'
import { attachmentResolver } from '../../models/messages/attachment-resolver'
import { getLogger } from '../../platform/logging/logger'
import type { TokenTask } from './analyze-tokens'
import { estimateDraftTokensImmediately } from './estimate-tokens'
import { recordExactTokenizationFallback } from './exact-count-failures'
import { tokenizeTextsOffMainThread } from './tokenize-draft'

export interface TokenCount {
  tokens: number
  /** The text could only be estimated. */
  isApproximate?: boolean
  /** Of an attachment. */
  size?: { lineCount: number; byteLength: number }
}

const log = getLogger('token-estimation:executor')

/** One count for each task: short texts go to the worker together, everything else goes alone. */
export async function countTasks(tasks: readonly TokenTask[], signal: AbortSignal): Promise<TokenCount[]> {
  const [first] = tasks
  if (first?.type === 'attachment') return [await countAttachment(first, signal)]
  return countTexts(
    tasks.filter(task => task.type === 'message-text'),
    signal,
  )
}

type TextTask = Extract<TokenTask, { type: 'message-text' }>

async function countTexts(tasks: readonly TextTask[], signal: AbortSignal): Promise<TokenCount[]> {
  const texts = tasks.map(getDraftTokenizationText)
  // An empty batch has no first task to take the tokenizer from, so the default one stands in.
  const [{ tokenizerType } = { tokenizerType: 'default' as const }] = tasks
  try {
    const counts = await tokenizeTextsOffMainThread(texts, tokenizerType, signal, { lowPriority: true })
    // The counts keep the order of the texts. The queue relies on it when it pairs counts and
    // tasks by index.
    return counts.map(tokens => ({ tokens }))
  } catch (error) {
    // Without this, a count that was given up would be recorded as a failure and replaced by an
    // estimate.
    signal.throwIfAborted()
    log.debug('Draft tokenizer worker unavailable for message text; keeping the bounded estimate', error)
    for (const { contentParts } of tasks) recordExactTokenizationFallback(contentParts)
    // One failure rejects the whole request, so every text in it is estimated. "Hello" has 5
    // characters at 0.25 each, 1.25 in all, which is rounded up to 2.
    return texts.map(text => ({ tokens: estimateDraftTokensImmediately(text, tokenizerType), isApproximate: true }))
  }
}

/** What a message counts as: its text and thoughts, and a word for each picture. */
export function getDraftTokenizationText(message: Parameters<typeof getMessageText>[0]): string {
  return getMessageText(message, true, true)
}

async function countAttachment(
  { attachment, contentMode, tokenizerType }: Extract<TokenTask, { type: 'attachment' }>,
  signal: AbortSignal,
): Promise<TokenCount> {
  const { storageKey = '' } = attachment
  // One that is gone counts as empty, or it would be looked for again and again.
  const text = await attachmentResolver.read(storageKey)
  // An empty file ends here as well. The zeros are a full result that can be stored like any
  // other.
  if (!text) return { tokens: 0, size: { lineCount: 0, byteLength: 0 } }
  const name = 'name' in attachment ? attachment.name : attachment.title
  const stats = getContentStats(text)
  const texts = getCountedTexts({ name, key: storageKey, text, stats }, contentMode === 'preview')
  const { lineCount, byteLength } = stats
  const size = { lineCount, byteLength }
  try {
    // Frame and content travel in one request but are counted apart, so no token spans the two.
    const [frame = 0, content = 0] = await tokenizeTextsOffMainThread(texts, tokenizerType, signal, {
      lowPriority: true,
    })
    return { tokens: frame + content, size }
  } catch (error) {
    signal.throwIfAborted()
    log.warn(`The tokens of "${name}" are estimated`, error)
    // The size stays exact even now, because it comes from the text and not from the worker.
    return { tokens: estimateDraftTokensImmediately(texts.join(''), tokenizerType), size }
  }
}
