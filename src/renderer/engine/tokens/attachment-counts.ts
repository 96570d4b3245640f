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
const SANDBOX_METADATA_BASE_TOKENS = 40
const SANDBOX_METADATA_PER_ITEM_TOKENS = 15

/** Of one message. */
export function sumAttachmentTokens(
  attachments: readonly (MessageFile | MessageLink)[],
  model: TokenModel | undefined,
  rules: AttachmentRules = {},
): number {
  if (rules.sandboxMode) return getSandboxAttachmentTokens(attachments.length)
  return attachments.reduce((sum, attachment) => sum + getTokenCountForModel(attachment, model, rules), 0)
}

export function getSandboxAttachmentTokens(count: number): number {
  return count > 0 ? SANDBOX_METADATA_BASE_TOKENS + SANDBOX_METADATA_PER_ITEM_TOKENS * count : 0
}

/** From the count that is stored, or from its size. */
function getTokenCountForModel(
  attachment: MessageFile | MessageLink,
  model: TokenModel | undefined,
  rules: AttachmentRules,
): number {
  if (isOnlySearched(attachment)) return 0
  const { byteLength = 0, lineCount = 0 } = attachment
  const share = getContentMode(attachment, rules) === 'preview' ? PREVIEW_LINES / lineCount : 1
  return findTokenCount(attachment, model, rules) ?? Math.ceil((byteLength * share) / CHARACTERS_PER_TOKEN)
}

/** Undefined for one that could only be estimated. */
export function findTokenCount(
  attachment: MessageFile | MessageLink,
  model: TokenModel | undefined,
  rules: AttachmentRules,
): number | undefined {
  return attachment.tokenCountMap?.[getTokenCacheKey(getTokenizerType(model), getContentMode(attachment, rules))]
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
