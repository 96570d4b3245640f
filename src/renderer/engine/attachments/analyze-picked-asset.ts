import { SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING } from '../../../shared/errors/attachment-errors'
import { isSessionAttachmentRagSupportedFilePath } from '../../../shared/files/file-kinds'
import { toRagModelString } from '../../../shared/knowledge-base/model-strings'
import type { TokenCountMap } from '../../../shared/session/message'
import { type ContentStats, getContentStats, getCountedTexts } from '../../core/session/attachment-texts'
import { getSessionRagConfig } from '../../models/hosted/long-file-config'
import { rendererApplication } from '../../platform/application'
import type { FileAnalysis, ParsedFile } from '../../platform/attachments/attachment-service'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { getFileUniqKey } from '../../platform/storage/storage-keys'
import { getTokenCacheKey } from '../tokens/attachment-counts'
import { tokenizeTextsOffMainThread } from '../tokens/tokenize-draft'

/** Of more text than this a model is given only what it searches for: 256 KiB. */
const SESSION_ATTACHMENT_RAG_INLINE_BYTE_THRESHOLD = 256 * 1024
/** People are warned of more text than this: 6 MiB. */
const SESSION_ATTACHMENT_RAG_MAX_PARSED_BYTE_LENGTH = 6 * 1024 * 1024
/** Takes the worker half a second. Longer texts are counted once they have been sent: nobody should wait for that. */
const LONGEST_COUNTED_BYTE_LENGTH = 512 * 1024

const log = getLogger('session-helpers')

/** Measures the text of a file, and decides whether it goes into requests or is searched. */
export async function analyzePickedAsset(
  file: File,
  parsed: ParsedFile,
  { signal }: { signal: AbortSignal },
): Promise<FileAnalysis> {
  const stats = getContentStats(parsed.content)
  const { lineCount, byteLength } = stats
  const isVeryLarge = byteLength > SESSION_ATTACHMENT_RAG_MAX_PARSED_BYTE_LENGTH
  const isLong = byteLength > SESSION_ATTACHMENT_RAG_INLINE_BYTE_THRESHOLD && !isVeryLarge
  const isSearched =
    isLong && isSessionAttachmentRagSupportedFilePath(file.name) && (await canUseSessionAttachmentRag())
  return {
    ragMode: isSearched ? 'session-retrieval' : 'inline',
    tokenCountMap: await countTokens(file, parsed, { stats, signal, isSearched }),
    lineCount,
    byteLength,
    sessionAttachmentAvailability: 'allowed',
    sessionAttachmentWarningReason: isVeryLarge ? SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING : undefined,
  }
}

/** Only the main process searches, and only with a model that makes vectors of texts: one that people have chosen, or that of the hosted service. */
async function canUseSessionAttachmentRag(): Promise<boolean> {
  if (!platform.isDesktopLike) return false
  const { defaultEmbeddingModel, serviceKey } = rendererApplication.settings.getSettings()
  if (toRagModelString(defaultEmbeddingModel)) return true
  if (!serviceKey) return false
  const config = await getSessionRagConfig(serviceKey).catch(() => undefined) // without an answer the text goes along whole
  return config?.capabilities?.session_attachment_embedding ?? false
}

/** By each way to count, of the whole text and of its beginning. */
async function countTokens(
  file: File,
  { content: text, tokenCountMap }: ParsedFile,
  { stats, signal, isSearched }: { stats: ContentStats; signal: AbortSignal; isSearched: boolean },
): Promise<TokenCountMap> {
  const counts = { ...tokenCountMap }
  const attachment = { name: file.name, key: getFileUniqKey(file), text, stats }
  for (const tokenizerType of ['default', 'deepseek'] as const) {
    for (const contentMode of ['full', 'preview'] as const) {
      const key = getTokenCacheKey(tokenizerType, contentMode)
      const isFull = contentMode === 'full'
      const length = isFull ? stats.byteLength : stats.previewContent.length // a single line may be the whole text
      const isTooLong = (isFull && isSearched) || length > LONGEST_COUNTED_BYTE_LENGTH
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
