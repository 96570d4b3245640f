// What messages cost as part of a request, from the counts that are stored with them.
import type { Message, MessageFile, MessageLink } from '../../../shared/session/message'
import { getMessageText, isEmptyMessage } from '../../core/session/message-text'
import { estimateMessageToolCallTokens } from '../../core/session/tool-call-tokens'
import { reportError } from '../../platform/crash-reports/report-error'
import { type AttachmentRules, CHARACTERS_PER_TOKEN, sumAttachmentTokens } from './attachment-counts'
import { estimateTokens } from './estimate-tokens'
import { getTokenizerType, type TokenizerType, type TokenModel } from './tokenizer-type'

/** What frames each message in a request. */
const MESSAGE_TOKENS = 3

/** Counts nothing anew, so that it can be asked before every message. */
export function sumCachedTokensFromMessages(
  messages: readonly Message[],
  model?: TokenModel,
  rules: AttachmentRules = {},
): number {
  const tokenizerType = getTokenizerType(model)
  return sumOf(messages, message => {
    const toolCallTokens = estimateMessageToolCallTokens(message)
    if (toolCallTokens === 0 && isEmptyMessage(message)) return 0
    const attachmentTokens = sumAttachmentTokens(listAttachments(message), model, rules)
    return (
      getFrameTokens(message, model) + getKnownTextTokens(message, tokenizerType) + toolCallTokens + attachmentTokens
    )
  })
}

/** What is known of a text without reading it: its count, the estimate of when it was written, or only its length. */
export function getKnownTextTokens(message: Message, tokenizerType: TokenizerType): number {
  const { tokenCountMap, tokenCount } = message
  return tokenCountMap?.[tokenizerType] ?? tokenCount ?? Math.ceil(getTextLength(message) / CHARACTERS_PER_TOKEN)
}

export function getTextLength({ contentParts = [] }: { contentParts?: Message['contentParts'] }): number {
  return sumOf(contentParts, part => ('text' in part ? part.text.length : 0))
}

/** Estimates what has no count yet; "input" leaves out the thoughts. */
export function estimateTokensFromMessages(
  messages: readonly Message[],
  mode: 'output' | 'input' = 'output',
  model?: TokenModel,
): number {
  try {
    return sumOf(messages, message => {
      if (isEmptyMessage(message)) return 0
      const attachmentTokens = sumAttachmentTokens(listAttachments(message), model)
      return getFrameTokens(message, model) + estimateMessageTextTokens(message, mode, model) + attachmentTokens
    })
  } catch (error) {
    reportError(error, { domain: 'token-estimation', operation: 'estimate_messages' })
    return 0
  }
}

export function estimateMessageTextTokens(message: Message, mode: 'output' | 'input', model?: TokenModel): number {
  const counted = message.tokenCountMap?.[getTokenizerType(model)]
  return counted || estimateTokens(getMessageText(message, false, mode === 'output'), model)
}

const listAttachments = ({ files = [], links = [] }: Message): (MessageFile | MessageLink)[] => [...files, ...links]

function getFrameTokens({ role, name }: Message, model?: TokenModel): number {
  // Every role is one token to the default tokenizer.
  const roleTokens = getTokenizerType(model) === 'default' ? 1 : estimateTokens(role, model)
  return MESSAGE_TOKENS + roleTokens + (name ? estimateTokens(name, model) + 1 : 0)
}

function sumOf<Item>(items: readonly Item[], count: (item: Item) => number): number {
  return items.reduce((sum, item) => sum + count(item), 0)
}
