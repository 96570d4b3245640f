// Pictures for a model that sees none: another one reads them, once, and what it read stays with the message.
import { limitAsync, uniq } from 'es-toolkit'
import { OCRError } from '../../../shared/errors/errors'
import type { ModelDependencies } from '../../../shared/models/call/model-dependencies'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { createMessage, type Message, type MessageImagePart } from '../../../shared/session/message'
import type { Settings } from '../../../shared/settings/settings'
import { createModel } from '../../models/dependencies/create-model'
import { convertToModelMessages } from '../../models/messages/model-messages'

const READ_AT_ONCE = 3
const PROMPT =
  'OCR the following image into Markdown. Tables should be formatted as HTML. Do not surround your output with triple backticks.'

export interface OCRModel {
  model: ModelObject
  /** For error messages. */
  providerName: string
}

/** The one that people have chosen for it, else that of the hosted service for those who have its key. */
export async function getOCRModel(
  { ocrModel, serviceKey }: Pick<Settings, 'ocrModel' | 'serviceKey'>,
  dependencies: ModelDependencies,
): Promise<OCRModel | undefined> {
  if (ocrModel?.provider && ocrModel.model) {
    const model = await createModel({ provider: ocrModel.provider, modelId: ocrModel.model }, dependencies)
    return { model, providerName: ocrModel.provider }
  }
  if (!serviceKey) return undefined
  const model = await createModel({ provider: 'parlane-ai', modelId: 'parlane-ocr-1' }, dependencies)
  return { model, providerName: 'ParlaneAI' }
}

export const hasUnreadPicture = ({ contentParts }: Message): boolean => contentParts.some(isUnread)

interface Reading {
  ocr: OCRModel
  sessionId: string
  signal: AbortSignal
  /** Told of each text as it comes: no picture is paid for twice, not even when a later one fails. */
  onRead(storageKey: string, text: string): void
}

/** The messages with what their pictures say. A picture that is gone stays unread. */
export async function ocrImagesInMessages(messages: readonly Message[], reading: Reading): Promise<Message[]> {
  const unread = messages.flatMap(({ contentParts }) => contentParts.filter(isUnread))
  const texts = new Map<string, string>()
  const read = limitAsync(async (storageKey: string) => {
    const text = await readPicture(storageKey, reading)
    if (text === undefined) return
    texts.set(storageKey, text)
    reading.onRead(storageKey, text)
  }, READ_AT_ONCE)
  await Promise.all(uniq(unread.map(({ storageKey }) => storageKey)).map(read))
  return messages.map(message => addPictureTexts(message, texts))
}

/** The message itself where nothing was read of its pictures. */
export function addPictureTexts(message: Message, texts: ReadonlyMap<string, string>): Message {
  if (!message.contentParts.some(part => isUnread(part) && texts.has(part.storageKey))) return message
  const contentParts = message.contentParts.map(part =>
    isUnread(part) && texts.has(part.storageKey) ? { ...part, ocrResult: texts.get(part.storageKey) } : part,
  )
  return { ...message, contentParts }
}

/** A picture may hold no text at all: then it has been read, too. */
const isUnread = (part: Message['contentParts'][number]): part is MessageImagePart =>
  part.type === 'image' && part.ocrResult === undefined

async function readPicture(storageKey: string, { ocr, sessionId, signal }: Reading): Promise<string | undefined> {
  signal.throwIfAborted()
  const question = createMessage('user', PROMPT)
  question.contentParts.push({ type: 'image', storageKey })
  try {
    const messages = await convertToModelMessages([question], { modelSupportVision: true })
    if (!messages.some(({ content }) => Array.isArray(content) && content.some(({ type }) => type !== 'text'))) return
    const { contentParts } = await ocr.model.chat(messages, { sessionId, signal })
    return contentParts.map(part => (part.type === 'text' ? part.text : '')).join('')
  } catch (error) {
    signal.throwIfAborted()
    throw new OCRError(ocr.providerName, error instanceof Error ? error : new Error(String(error)))
  }
}
