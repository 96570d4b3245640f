// Turns the messages of a chat into those that the SDK sends. The chat's own are not changed.
import type { AssistantContent, ModelMessage, ToolResultPart, UserContent } from 'ai'
import { asRecord, parseRecord } from '../../../shared/records'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import { type ProviderMetadata, pickPersistableProviderMetadata } from '../../../shared/session/provider-metadata'
import { getToolResultImageReference } from '../../../shared/session/tool-result-image'
import {
  buildViewImageToolResultContent,
  buildViewImageUserMessage,
  type ViewedImage,
  viewImageAttachmentNotice,
} from '../../core/agent-texts/view-image'
import { getMessageText } from '../../core/session/message-text'
import { DEFAULT_TOOL_RESULT_IMAGE_INLINE_LIMIT } from '../../core/session/streaming'
import { type ImageLoader, resolveImageData } from './image-data'
import {
  hasGoogleThoughtSignature,
  isCompletedToolCall,
  isSameToolCallBatch,
  withGoogleThoughtSignatureBypass,
} from './tool-call-batches'
import {
  appendTruncatedResultNotice,
  stringifyErrorResult,
  type ToolResultOutput,
  toSafeJSONValue,
  truncatedToolResultOutput,
} from './tool-results'

export interface ConversionOptions {
  /** Absent counts as true. Without it the text that was read out of a picture goes in its place. */
  modelSupportVision?: boolean
  /** Replays the reasoning of earlier replies. */
  preserveReasoning?: unknown
  /** Only reasoning that its provider has signed. */
  signedReasoningOnly?: boolean
  /** The format puts the texts of a reply together into one, as chat completions do. */
  hasOneText?: boolean
  /** Google accepts no tool call without a thought signature. */
  ensureGoogleFunctionCallSignatures?: boolean
  /** Whether tool results can hold pictures, or a user message has to follow; absent sends none. */
  supportToolResultImages?: boolean
  /** The newest pictures of tools that go along; older results are sent without. */
  maxInlineToolResultImages?: number
}

type ReasoningMode = 'text' | 'signed-only' | false

interface AssistantOptions extends Omit<ConversionOptions, 'preserveReasoning' | 'maxInlineToolResultImages'> {
  preserveReasoning: ReasoningMode
  /** The parts whose tool-result picture goes along. */
  inlineToolResultImagePartIndexes?: ReadonlySet<number>
}

type AssistantParts = Exclude<AssistantContent, string>

export async function convertToModelMessages(
  messages: readonly Message[],
  loadImage: ImageLoader,
  options: ConversionOptions = {},
): Promise<ModelMessage[]> {
  const { preserveReasoning, signedReasoningOnly, supportToolResultImages } = options
  const reasoning = preserveReasoning ? (signedReasoningOnly ? 'signed-only' : 'text') : false
  const imageLimit = options.maxInlineToolResultImages ?? DEFAULT_TOOL_RESULT_IMAGE_INLINE_LIMIT
  const images = collectRecentToolResultImagePositions(messages, supportToolResultImages === undefined ? 0 : imageLimit)

  const converted: ModelMessage[] = []
  for (const [index, message] of messages.entries()) {
    if (message.role === 'system') converted.push({ role: 'system', content: getMessageText(message) })
    else if (message.role === 'user') {
      converted.push({ role: 'user', content: await convertContentParts(message.contentParts, loadImage, options) })
    } else if (message.role === 'assistant') {
      const inlineToolResultImagePartIndexes = images.get(index)
      const assistantOptions = { ...options, preserveReasoning: reasoning, inlineToolResultImagePartIndexes } as const
      converted.push(...(await emitAssistantMessages(message.contentParts, loadImage, assistantOptions)))
    } else if (message.role !== 'tool') throw new Error(`Unknown role: ${message.role}`)
  }
  return converted
}

/** Services refuse a user message without content, which is what a lost picture leaves behind. */
export function hasSendableContent({ role, content }: ModelMessage): boolean {
  if (role !== 'user' || typeof content === 'string') return true
  return content.some(part => part.type !== 'text' || part.text) // The SDK drops empty texts.
}

export async function convertContentParts(
  parts: readonly MessageContentPart[],
  loadImage: ImageLoader,
  { modelSupportVision }: Pick<ConversionOptions, 'modelSupportVision'> = {},
): Promise<Exclude<UserContent, string>> {
  const converted = parts.map(async (part): Promise<Exclude<UserContent, string>> => {
    if (part.type === 'text') return [{ type: 'text', text: part.text }]
    if (part.type !== 'image') return []
    if (modelSupportVision === false) {
      return [{ type: 'text', text: `This is an image, OCR Result: \n${part.ocrResult ?? ''}` }]
    }
    const image = await resolveImageData(part.storageKey, loadImage)
    return image ? [{ type: 'image', image: image.base64Data, mediaType: image.mediaType }] : []
  })
  return (await Promise.all(converted)).flat()
}

/**
 * One reply can have several steps: each becomes a message with its calls and one with their results, and what the
 * model wrote after the last step a message of its own.
 */
export async function emitAssistantMessages(
  parts: readonly MessageContentPart[],
  loadImage: ImageLoader,
  options: AssistantOptions,
): Promise<ModelMessage[]> {
  const messages: ModelMessage[] = []
  let cursor = 0
  for (;;) {
    const start = parts.findIndex((part, index) => index >= cursor && isCompletedToolCall(part))
    const batch = start < 0 ? [] : takeBatch(parts, start)
    const [first, ...others] = batch
    const isUnsigned = first && options.ensureGoogleFunctionCallSignatures && !hasGoogleThoughtSignature(first)
    const calls = isUnsigned ? [withGoogleThoughtSignatureBypass(first), ...others] : batch
    const before = parts.slice(cursor, first ? start : undefined)
    const converted = await convertAssistantContentParts([...before, ...calls], loadImage, options)
    const content = options.hasOneText ? keepTextsApart(converted) : converted
    if (content.length) messages.push({ role: 'assistant', content })
    if (!first) return messages

    const results = await Promise.all(
      batch.map((part, index) => {
        const inlineImage = options.inlineToolResultImagePartIndexes?.has(start + index) ?? false
        return convertToolResult(part, loadImage, { ...options, inlineImage })
      }),
    )
    messages.push({ role: 'tool', content: results.map(({ result }) => result) })
    const images = results.flatMap(({ injection }) => injection ?? [])
    if (images.length) messages.push(buildViewImageUserMessage(images))
    cursor = start + batch.length
  }
}

export async function convertAssistantContentParts(
  parts: readonly MessageContentPart[],
  loadImage: ImageLoader,
  { preserveReasoning }: Pick<AssistantOptions, 'preserveReasoning'>,
): Promise<AssistantParts> {
  const converted = parts.map(async (part): Promise<AssistantParts> => {
    switch (part.type) {
      case 'text':
        return part.text && !part.protocolOnly ? [{ type: 'text', text: part.text }] : []
      case 'reasoning': {
        const signature = pickPersistableProviderMetadata(part.providerMetadata)
        if (!preserveReasoning || (!signature && (preserveReasoning === 'signed-only' || !part.text))) return []
        return [{ type: 'reasoning', text: part.text, ...(signature && { providerOptions: asOptions(signature) }) }]
      }
      case 'image': {
        const image = await resolveImageData(part.storageKey, loadImage)
        return image ? [{ type: 'file', data: image.base64Data, mediaType: image.mediaType }] : []
      }
      case 'tool-call': {
        // The model never hears of a call that has not run, and would wait for its result.
        if (!isCompletedToolCall(part)) return []
        const { toolCallId, toolName, args, providerExecuted, providerMetadata } = part
        const providerOptions = asOptions(providerMetadata)
        return [{ type: 'tool-call', toolCallId, toolName, input: asInput(args), providerExecuted, providerOptions }]
      }
      default:
        return []
    }
  })
  return (await Promise.all(converted)).flat()
}

/** The picture of a tool's result; nothing when it stays behind. */
export async function toToolResultImageOutput(
  part: MessageToolCallPart,
  loadImage: ImageLoader,
  options: { modelSupportVision?: boolean; supportToolResultImages?: boolean; inlineImage: boolean },
): Promise<{ output: ToolResultOutput; injection?: ViewedImage } | undefined> {
  const { modelSupportVision, supportToolResultImages, inlineImage } = options
  if (modelSupportVision === false || supportToolResultImages === undefined || !inlineImage) return undefined
  const reference = getToolResultImageReference(part)
  const data = reference && (await resolveImageData(reference.storageKey, loadImage))
  if (!data) return undefined
  const mediaType = reference.mediaType ?? data.mediaType
  const image = { filePath: reference.filePath ?? part.toolName, base64Data: data.base64Data, mediaType }
  if (supportToolResultImages) return { output: buildViewImageToolResultContent(image) }
  return { output: { type: 'text', value: viewImageAttachmentNotice(image.filePath) }, injection: image }
}

/** Message index → indexes of the parts whose picture is among the newest. */
export function collectRecentToolResultImagePositions(
  messages: readonly Message[],
  limit: number,
): Map<number, Set<number>> {
  const positions = new Map<number, Set<number>>()
  let rest = Math.max(0, Math.floor(limit))
  for (let index = messages.length - 1; index >= 0 && rest > 0; index--) {
    const parts = messages[index]?.contentParts ?? []
    for (let partIndex = parts.length - 1; partIndex >= 0 && rest > 0; partIndex--) {
      const part = parts[partIndex]
      if (part?.type !== 'tool-call' || part.state !== 'result' || !getToolResultImageReference(part)) continue
      positions.set(index, (positions.get(index) ?? new Set()).add(partIndex))
      rest--
    }
  }
  return positions
}

/** "There are 4" and "2 are blue" would be read as "There are 42 are blue". */
function keepTextsApart(parts: AssistantParts): AssistantParts {
  const first = parts.findIndex(part => part.type === 'text')
  return parts.map((part, index) =>
    part.type === 'text' && index > first ? { ...part, text: `\n\n${part.text}` } : part,
  )
}

function takeBatch(parts: readonly MessageContentPart[], start: number): MessageToolCallPart[] {
  const batch: MessageToolCallPart[] = []
  for (const part of parts.slice(start)) {
    const [first] = batch
    if (!isCompletedToolCall(part) || (first && !isSameToolCallBatch(first, part))) break
    batch.push(part)
  }
  return batch
}

async function convertToolResult(
  part: MessageToolCallPart,
  loadImage: ImageLoader,
  options: Parameters<typeof toToolResultImageOutput>[2],
): Promise<{ result: ToolResultPart; injection?: ViewedImage }> {
  const { toolCallId, toolName, resultProviderMetadata } = part
  const asResult = (output: ToolResultOutput) =>
    ({ type: 'tool-result', toolCallId, toolName, output, providerOptions: asOptions(resultProviderMetadata) }) as const

  if (part.state === 'error')
    return { result: asResult({ type: 'error-text', value: stringifyErrorResult(part.result) }) }
  const image = await toToolResultImageOutput(part, loadImage, options)
  if (image) {
    const output = part.resultStorageKey ? appendTruncatedResultNotice(image.output, part) : image.output
    return { result: asResult(output), injection: image.injection }
  }
  if (part.resultStorageKey) return { result: asResult(truncatedToolResultOutput(part)) }
  return { result: asResult({ type: 'json', value: toSafeJSONValue(part.result) }) }
}

/** Old messages have the arguments as text, and a call that never got any has none. */
function asInput(args: unknown): object {
  return (typeof args === 'string' ? parseRecord(args) : asRecord(args)) ?? {}
}

/** Metadata is stored as JSON, which is what the SDK takes. */
const asOptions = (metadata: ProviderMetadata | undefined) => metadata as ToolResultPart['providerOptions']
