// The way from stored messages to the model that every caller takes.

import type { ModelMessage } from 'ai'
import { LRUCache } from 'lru-cache'
import type { Message } from '../../../shared/session/message'
import { createModelDependencies } from '../dependencies/page-model-dependencies'
import { type ConversionOptions, convertToModelMessages as convert, hasSendableContent } from './convert-messages'

/** Every request of a conversation sends its pictures again. Their keys are never used for others. */
const images = new LRUCache<string, string>({
  maxSize: 64 * 1024 * 1024,
  sizeCalculation: dataUrl => dataUrl.length,
})

export async function convertToModelMessages(
  messages: readonly Message[],
  options?: ConversionOptions,
): Promise<ModelMessage[]> {
  const { storage } = await createModelDependencies()
  const loadImage = async (storageKey: string) => {
    const known = images.get(storageKey)
    if (known) return known
    const dataUrl = await storage.getImage(storageKey)
    if (dataUrl) images.set(storageKey, dataUrl)
    return dataUrl
  }
  return (await convert(messages, loadImage, options)).filter(hasSendableContent)
}
