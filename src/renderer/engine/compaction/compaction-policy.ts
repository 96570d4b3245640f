// When a conversation has outgrown its model, and what of it is then summarised.
import { loadBuiltInRegistry } from '../../../shared/models/registry/model-registry'
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import type { CompactionPolicyRequest } from '../../core/compaction/compaction-service'
import { getLogger } from '../../platform/logging/logger'
import { getAttachmentRules } from '../context/attachment-rules'
import { checkOverflow, chooseToolCleanup } from '../context/context-pressure'
import { getConfiguredContextWindow } from '../context/context-window'
import { getContextMessagesForTokenEstimation } from '../context/estimated-context'
import { prepareContextMessages } from '../context/prepare-context-messages'
import { getContextTokensCacheKey, getRememberedCount } from '../context/remembered-count'
import type { AttachmentRules } from '../tokens/attachment-counts'
import { estimateMessageTextTokens, sumCachedTokensFromMessages } from '../tokens/message-tokens'
import { getTokenizerType } from '../tokens/tokenizer-type'

const log = getLogger('compaction')

/** Judges by the figure that people see in the gauge. */
export async function shouldCompact({
  sessionId,
  session,
  sessionSettings,
  globalSettings,
}: CompactionPolicyRequest): Promise<boolean> {
  const model = findModel(sessionSettings, globalSettings)
  if (!model) return false
  // A message may be sent before the page has come to load it. Without it the window is taken for a small one.
  await loadBuiltInRegistry().catch(error => log.warn('No catalogue of models:', error))
  const messages = getContextMessagesForTokenEstimation(session, { settings: sessionSettings })
  const rules = getAttachmentRules(sessionSettings, model, globalSettings)
  const key = getContextTokensCacheKey({
    sessionId,
    maxContextMessageCount: sessionSettings.maxContextMessageCount,
    lastMessageId: messages.at(-1)?.id,
    compactionPoints: session.compactionPoints,
    tokenizerType: getTokenizerType(model),
    ...rules,
  })
  return checkOverflow({
    tokens: getRememberedCount(key)?.contextTokens ?? estimateContext(messages, model, rules),
    modelId: model.modelId,
    settings: globalSettings,
    contextWindow: getConfiguredContextWindow(globalSettings, model.provider, model.modelId),
  }).isOverflow
}

/** What the next request would send, without the message that it is for. */
export function getCompactionContext(
  { messages, compactionPoints }: Session,
  sessionSettings: SessionSettings,
  globalSettings: Settings,
  pendingMessage: Message = { id: 'compaction-current-input', role: 'user', contentParts: [] },
): Message[] {
  const model = findModel(sessionSettings, globalSettings) ?? {}
  const rules = getAttachmentRules(sessionSettings, model, globalSettings)
  const context = prepareContextMessages([...messages, pendingMessage], {
    compactionPoints,
    maxContextMessageCount: sessionSettings.maxContextMessageCount,
    toolCleanupMode: chooseToolCleanup(model, globalSettings, rules),
  })
  return context.filter(({ id }) => id !== pendingMessage.id)
}

function findModel({ provider = '', modelId }: SessionSettings, { defaultChatModel }: Settings) {
  if (modelId) return { provider, modelId }
  return defaultChatModel && { provider: defaultChatModel.provider, modelId: defaultChatModel.model }
}

/** Messages that were never counted, as in a chat that has just been opened, are estimated. */
function estimateContext(
  messages: readonly Message[],
  model: { provider: string; modelId: string },
  rules: AttachmentRules,
): number {
  const tokenizerType = getTokenizerType(model)
  return messages
    .filter(({ tokenCount, tokenCountMap }) => (tokenCountMap?.[tokenizerType] ?? tokenCount) === undefined)
    .reduce(
      (sum, message) => sum + estimateMessageTextTokens(message, 'output', model),
      sumCachedTokensFromMessages(messages, model, rules),
    )
}
