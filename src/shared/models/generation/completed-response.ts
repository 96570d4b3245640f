import type { MessageContentPart } from '../../session/message'
import { isDeepSeekReasoningModel } from '../reasoning/model-families'

type Normalizer = (
  parts: MessageContentPart[],
  finishReason: string | undefined,
  modelId: string,
) => MessageContentPart[]

const normalizers: readonly Normalizer[] = [normalizeDeepSeekCompletedResponse]

/** Mends what a model family is known to misplace in a finished reply. */
export function normalizeCompletedResponse(
  parts: MessageContentPart[],
  finishReason: string | undefined,
  modelId: string,
): MessageContentPart[] {
  return normalizers.reduce((current, normalize) => normalize(current, finishReason, modelId), parts)
}

/** These models sometimes write the whole answer as reasoning: it becomes the reply's text. */
export function normalizeDeepSeekCompletedResponse(
  parts: MessageContentPart[],
  finishReason: string | undefined,
  modelId: string,
): MessageContentPart[] {
  if (finishReason !== 'stop' || !isDeepSeekReasoningModel(modelId)) return parts
  const [answer, ...others] = parts.filter(part => !isBlank(part))
  if (answer?.type !== 'reasoning' || others.length > 0) return parts
  return parts.map(part => (part === answer ? { type: 'text', text: answer.text } : part))
}

function isBlank(part: MessageContentPart): boolean {
  return (part.type === 'text' || part.type === 'reasoning') && part.text.trim() === ''
}
