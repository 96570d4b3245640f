// Tools hand over a picture as the storage key of a blob inside their result.
import { isRecord } from '../records'
import type { MessageToolCallPart } from './message'

/**
 * The optional fields are left out when the tool gave no usable value.
 */
export interface ToolResultImageReference {
  storageKey: string
  mediaType?: string
  filePath?: string
}

/** The picture, and the result without its key. */
export function extractToolResultImage(
  result: unknown,
): { reference: ToolResultImageReference; storedResult: Record<string, unknown> } | null {
  if (!isRecord(result)) return null
  // The rest pattern copies the other keys, so the tool's own result stays unchanged, and
  // `media_type` and `file_path` remain in the stored part.
  const { image_storage_key, ...storedResult } = result
  const storageKey = nonEmptyString(image_storage_key)
  return storageKey ? { reference: describeImage(storageKey, result), storedResult } : null
}

/**
 * The key on the part wins; without one, the result is searched for a key still inside it.
 */
export function getToolResultImageReference(part: MessageToolCallPart): ToolResultImageReference | null {
  const storageKey = nonEmptyString(part.resultImageStorageKey)
  if (!storageKey) return extractToolResultImage(part.result)?.reference ?? null
  const reference = describeImage(storageKey, isRecord(part.result) ? part.result : {})
  // A media type on the part overrides the one that the result names.
  return part.resultImageMediaType ? { ...reference, mediaType: part.resultImageMediaType } : reference
}

function describeImage(storageKey: string, result: Record<string, unknown>): ToolResultImageReference {
  const mediaType = nonEmptyString(result.media_type)
  const filePath = nonEmptyString(result.file_path)
  // Spreading undefined adds nothing, so a missing value leaves no key behind.
  return { storageKey, ...(mediaType && { mediaType }), ...(filePath && { filePath }) }
}

/**
 * An empty string counts as missing, like any other type.
 */
function nonEmptyString(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}
