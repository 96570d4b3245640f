// What a file or a link takes in a request: its text, or the beginning of a long one, and what frames it.
import { PREVIEW_LINES } from '../../core/session/attachment-limits'
import { buildAttachmentWrapperPrefix, buildAttachmentWrapperSuffix } from '../../core/session/attachment-wrapper'
import type { ContentMode } from './analyze-tokens'

export interface ContentStats {
  lineCount: number
  /** In UTF-8. */
  byteLength: number
  /**
   * The whole text when it has no more than `PREVIEW_LINES` lines.
   */
  previewContent: string
}

export function getContentStats(text: string): ContentStats {
  // Counts line breaks plus one, so an empty text has one line and 'a\nb\n' has three.
  let lineCount = 1
  let previewEnd = text.length
  for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', end + 1)) {
    // This break ends the last line of the preview, so the cut falls just before it and the
    // preview has no trailing line break.
    if (lineCount === PREVIEW_LINES) previewEnd = end
    lineCount++
  }
  // The blob encodes the text as UTF-8, so 'é' counts as two bytes though its length is 1.
  return { lineCount, byteLength: new Blob([text]).size, previewContent: text.slice(0, previewEnd) }
}

interface AttachmentText {
  name: string
  storageKey: string
  text: string
  stats: ContentStats
}

/**
 * Gives the frame and the content apart. Even for a preview, the frame states the size and line
 * count of the whole text.
 */
export function getAttachmentTexts(attachment: AttachmentText, contentMode: ContentMode): [string, string] {
  const { name: fileName, storageKey: fileKey, text, stats } = attachment
  const { lineCount, byteLength, previewContent } = stats
  const isTruncated = contentMode === 'preview'
  const frame =
    buildAttachmentWrapperPrefix({
      attachmentIndex: 1,
      fileName,
      fileKey,
      fileLines: lineCount,
      fileSize: byteLength,
    }) + buildAttachmentWrapperSuffix({ isTruncated, previewLines: PREVIEW_LINES, totalLines: lineCount, fileKey })
  return [frame, isTruncated ? previewContent : text]
}
