// What a file or a link costs, which depends on how it travels: whole, as its beginning, or as no more than its name.
import type { MessageFile, MessageLink, TokenCacheKey } from '../../../shared/session/message'
import { MAX_INLINE_FILE_LINES, PREVIEW_LINES } from '../../core/session/attachment-limits'
import { getTokenizerType, type TokenizerType, type TokenModel } from './tokenizer-type'

export interface AttachmentRules {
  /** Long files are cut to a preview, since the model can read them itself. */
  modelSupportToolUseForFile?: boolean
  /** Files are only named. */
  sandboxMode?: boolean
}

export type ContentMode = 'full' | 'preview'

/** Of most languages that are written in letters. */
export const CHARACTERS_PER_TOKEN = 4

/** From the count that is stored, or from its size. */
export function getTokenCountForModel(
  attachment: MessageFile | MessageLink,
  model?: TokenModel,
  rules: AttachmentRules = {},
): number {
  if (isOnlySearched(attachment)) return 0
  const { tokenCountMap, byteLength = 0, lineCount = 0 } = attachment
  const mode = getContentMode(attachment, rules)
  const share = mode === 'preview' ? PREVIEW_LINES / lineCount : 1
  const counted = tokenCountMap?.[getTokenCacheKey(getTokenizerType(model), mode)]
  return counted ?? Math.ceil((byteLength * share) / CHARACTERS_PER_TOKEN)
}

export function getContentMode(
  { lineCount = 0 }: Pick<MessageFile, 'lineCount'>,
  { modelSupportToolUseForFile }: AttachmentRules,
): ContentMode {
  return modelSupportToolUseForFile && lineCount > MAX_INLINE_FILE_LINES ? 'preview' : 'full'
}

/** Where a count is kept. */
export function getTokenCacheKey(tokenizerType: TokenizerType, contentMode: ContentMode): TokenCacheKey {
  return contentMode === 'preview' ? `${tokenizerType}_preview` : tokenizerType
}

/** Such a file is not written out in the request. */
export function isOnlySearched(attachment: MessageFile | MessageLink): boolean {
  return 'ragMode' in attachment && attachment.ragMode === 'session-retrieval'
}
