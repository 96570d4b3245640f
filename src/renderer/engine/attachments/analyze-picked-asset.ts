import { SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING } from '../../../shared/errors/attachment-errors'
import type { TokenCountMap } from '../../../shared/session/message'
import { type ContentStats, getContentStats, getCountedTexts } from '../../core/session/attachment-texts'
import type { FileAnalysis, ParsedFile } from '../../platform/attachments/attachment-service'
import { getLogger } from '../../platform/logging/logger'
import { getFileUniqKey } from '../../platform/storage/storage-keys'
import { getTokenCacheKey } from '../tokens/attachment-counts'
import { tokenizeTextsOffMainThread } from '../tokens/tokenize-draft'

/** People are warned of more text than this: 6 MiB. */
const SESSION_ATTACHMENT_RAG_MAX_PARSED_BYTE_LENGTH = 6 * 1024 * 1024
/** Takes the worker half a second. Longer texts are counted once they have been sent: nobody should wait for that. */
const LONGEST_COUNTED_BYTE_LENGTH = 512 * 1024

const log = getLogger('session-helpers')

/** Measures the text of a file. All texts go into the request whole, until large ones can be indexed and searched. */
export async function analyzePickedAsset(
  file: File,
  parsed: ParsedFile,
  { signal }: { signal: AbortSignal },
): Promise<FileAnalysis> {
  const stats = getContentStats(parsed.content)
  const { lineCount, byteLength } = stats
  const isVeryLarge = byteLength > SESSION_ATTACHMENT_RAG_MAX_PARSED_BYTE_LENGTH
  return {
    ragMode: 'inline',
    tokenCountMap: await countTokens(file, parsed, stats, signal),
    lineCount,
    byteLength,
    sessionAttachmentAvailability: 'allowed',
    sessionAttachmentWarningReason: isVeryLarge ? SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING : undefined,
  }
}

/** By each way to count, of the whole text and of its beginning. */
async function countTokens(
  file: File,
  { content: text, tokenCountMap }: ParsedFile,
  stats: ContentStats,
  signal: AbortSignal,
): Promise<TokenCountMap> {
  const counts = { ...tokenCountMap }
  const attachment = { name: file.name, key: getFileUniqKey(file), text, stats }
  for (const tokenizerType of ['default', 'deepseek'] as const) {
    for (const contentMode of ['full', 'preview'] as const) {
      const key = getTokenCacheKey(tokenizerType, contentMode)
      const isTooLong = contentMode === 'full' && stats.byteLength > LONGEST_COUNTED_BYTE_LENGTH
      if (isTooLong || counts[key] !== undefined) continue
      try {
        const texts = getCountedTexts(attachment, contentMode === 'preview')
        const [frame = 0, content = 0] = await tokenizeTextsOffMainThread(texts, tokenizerType, signal)
        counts[key] = frame + content
      } catch (error) {
        signal.throwIfAborted()
        // It is counted in the background once it has been sent.
        log.warn('Failed to count the tokens of an attachment', error)
      }
    }
  }
  return counts
}
