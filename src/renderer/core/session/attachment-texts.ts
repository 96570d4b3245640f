// What a file or a link takes in a request: its text, or the beginning of a long one, and what frames it.
import { PREVIEW_LINES } from './attachment-limits'
import { buildAttachmentWrapperPrefix, buildAttachmentWrapperSuffix } from './attachment-wrapper'

export interface ContentStats {
  lineCount: number
  /** In UTF-8. */
  byteLength: number
  previewContent: string
}

export function getContentStats(text: string): ContentStats {
  let lineCount = 1
  let previewEnd = text.length
  for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', end + 1)) {
    if (lineCount === PREVIEW_LINES) previewEnd = end
    lineCount++
  }
  return { lineCount, byteLength: countBytes(text), previewContent: text.slice(0, previewEnd) }
}

/** In UTF-8. The browser's encoder would hold up the page for a long text. */
function countBytes(text: string): number {
  let bytes = text.length
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index)
    if (code > 0x7f) bytes += code > 0x7ff && (code & 0xf800) !== 0xd800 ? 2 : 1 // two halves make a letter of four
  }
  return bytes
}

export interface AttachmentText {
  /** Its place among those of the message, from 1 on. */
  index: number
  name: string
  /** By which the model's tools know it. */
  key: string
  text: string
  stats: ContentStats
}

/** In this order they make the block of a request. */
export function getAttachmentTexts(attachment: AttachmentText, isTruncated: boolean) {
  const { index: attachmentIndex, name: fileName, key: fileKey, text, stats } = attachment
  const { lineCount: fileLines, byteLength: fileSize, previewContent } = stats
  const cut = { isTruncated, previewLines: PREVIEW_LINES, totalLines: fileLines, fileKey }
  return {
    prefix: buildAttachmentWrapperPrefix({ attachmentIndex, fileName, fileKey, fileLines, fileSize }),
    content: isTruncated ? previewContent : text,
    suffix: `\n${buildAttachmentWrapperSuffix(cut)}`,
  }
}

/** The frame and the content, which is counted in pieces where it is long. */
export function getCountedTexts(text: Omit<AttachmentText, 'index'>, isTruncated: boolean): [string, string] {
  const { prefix, content, suffix } = getAttachmentTexts({ ...text, index: 1 }, isTruncated)
  return [prefix + suffix, content]
}
