// What frames a file that is written out in a request. Its values stand there as they are.

export interface AttachmentHeader {
  /** From 1 on. */
  attachmentIndex: number
  fileName: string
  fileKey: string
  fileLines: number
  /** In bytes. */
  fileSize: number
}

/**
 * Leaves FILE_CONTENT and ATTACHMENT_FILE open, so it needs buildAttachmentWrapperSuffix after the
 * content.
 */
export function buildAttachmentWrapperPrefix(header: AttachmentHeader): string {
  const { attachmentIndex, fileName, fileKey, fileLines, fileSize } = header
  return `

<ATTACHMENT_FILE>
<FILE_INDEX>${attachmentIndex}</FILE_INDEX>
<FILE_NAME>${fileName}</FILE_NAME>
<FILE_KEY>${fileKey}</FILE_KEY>
<FILE_LINES>${fileLines}</FILE_LINES>
<FILE_SIZE>${fileSize} bytes</FILE_SIZE>
<FILE_CONTENT>
`
}

/**
 * The optional values matter only when isTruncated is set.
 */
export interface AttachmentCut {
  isTruncated: boolean
  previewLines?: number
  totalLines?: number
  fileKey?: string
}

/**
 * Starts without a line break; getAttachmentTexts puts one before it.
 */
export function buildAttachmentWrapperSuffix({
  isTruncated,
  previewLines,
  totalLines,
  fileKey,
}: AttachmentCut): string {
  // A count of 0 or an empty key drops the note, even for a truncated file. The content itself is
  // not cut here.
  const note =
    isTruncated && previewLines && totalLines && fileKey
      ? `<TRUNCATED>Content truncated. Showing first ${previewLines} of ${totalLines} lines. Use read_file or search_file_content tool with FILE_KEY="${fileKey}" to read more content.</TRUNCATED>\n`
      : ''
  return `</FILE_CONTENT>\n${note}</ATTACHMENT_FILE>\n`
}
