/*
 * Turns an image record into the trimmed object that a model reads. Prompt, error and picture
 * sources are cut to fixed lengths, and inline picture data gives way to a short placeholder.
 * Pictures that people already see are replaced by numbered notes. For an unfinished record a last
 * field tells how it goes on, which depends on the id that the shared image store holds as
 * generating at that moment.
 */
import { cutText } from '../../../../shared/cut-text'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import { imageGenerationStore } from '../../../engine/pictures/current-generation'

const MOST_IMAGES = 4
const LONGEST_PROMPT = 500
const LONGEST_TEXT = 1000

const SHOWN_INLINE =
  'Parlane already displays these generated images to the user inline at the originating tool call in this chat. Do not render them again: no markdown images and no image links. A brief text confirmation is enough.'

/** What a model reads of a request for pictures. Those that people see in its chat need no showing again. */
export function describeRecord(record: ImageGeneration, isShownInChat = false) {
  const { id, status, prompt, model, aspectRatio, imageGenerateNum = 1, createdAt, error, taskId } = record
  const { generatedImages, generatedImageThumbnails } = record
  // A record without pictures counts as not shown even in its own chat, so it never carries a note
  // about pictures on screen.
  const isShown = isShownInChat && generatedImages.length > 0
  return {
    id,
    status,
    prompt: cutText(prompt, LONGEST_PROMPT),
    model,
    aspectRatio,
    imageGenerateNum,
    createdAt,
    error: error && cutText(error, LONGEST_TEXT),
    taskId,
    generatedImages: isShown
      ? generatedImages
          .slice(0, MOST_IMAGES)
          .map((_, index) => `[image ${index + 1} already shown to the user in this chat]`)
      : shorten(generatedImages),
    generatedImageThumbnails: isShown || !generatedImageThumbnails ? undefined : shorten(generatedImageThumbnails),
    note: isShown ? SHOWN_INLINE : undefined,
    wait: describeWait(record),
  }
}

const shorten = (sources: readonly string[]) =>
  sources.slice(0, MOST_IMAGES).map(source => {
    if (source.startsWith('data:')) return '[inline image omitted]'
    // One character is held back for the ellipsis, so the limit of 1000 covers the mark too.
    return source.length > LONGEST_TEXT ? `${cutText(source, LONGEST_TEXT - 1)}…` : source
  })

function describeWait({ id, status, taskId }: ImageGeneration) {
  if (status !== 'pending' && status !== 'generating') return undefined
  const wait = { managedBy: 'parlane', modelShouldPoll: false }
  // Only the record being generated right now leads to a callback. Another unfinished one needs
  // people: with a task id they can resume it, without one they must approve a new order.
  if (imageGenerationStore.getState().currentGeneratingId === id) return { mode: 'callback', ...wait }
  return taskId
    ? { mode: 'manual_resume', ...wait, location: 'original chat or Image Creator' }
    : { mode: 'manual_retry', ...wait, requiresNewApproval: true }
}
