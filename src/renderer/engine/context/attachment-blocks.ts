// The blocks that tell a model of attached files and links, behind the text of their message.
import type { MessageFile } from '../../../shared/session/message'
import { MAX_INLINE_FILE_LINES } from '../../core/session/attachment-limits'
import { type AttachmentText, getAttachmentTexts, getContentStats } from '../../core/session/attachment-texts'
import { escapeXmlText, formatFileSize } from './attachment-text'

type Attachment = Pick<AttachmentText, 'index' | 'name' | 'key'>

/** With the text itself. Where the model can read files, a long one is cut to its beginning. */
export function buildAttachment({ canReadFiles, ...attachment }: Attachment & { text: string; canReadFiles: boolean }) {
  const stats = getContentStats(attachment.text)
  const isTruncated = canReadFiles && stats.lineCount > MAX_INLINE_FILE_LINES
  const { prefix, content, suffix } = getAttachmentTexts({ ...attachment, stats }, isTruncated)
  return prefix + content + suffix
}

/** How far a file is that is searched instead of being written out. */
export interface FileIndex {
  status: string
  blockedReason?: string
}

export function buildRetrievalAttachment({ fileIndex, ...attachment }: Attachment & { fileIndex: FileIndex }): string {
  return buildBlock({
    ...nameAttachment(attachment),
    FILE_CONTENT: NO_CONTENT,
    ...describeIndex(fileIndex),
    SYSTEM_REMINDER: `This uploaded file is indexed for retrieval, not inlined in the conversation. ${HOW_TO_SEARCH} If the user asks something unrelated to the uploaded file, answer normally without retrieval.`,
  })
}

export interface SandboxPlace {
  byteLength: number | undefined
  path: string
  /** Where the text of the file lies beside it. */
  parsedPath: string | undefined
  fileIndex: FileIndex | undefined
}

/** By its place in the sandbox. Names and paths are written so that no tag begins or ends in them. */
export function buildSandboxAttachment({
  byteLength,
  path,
  parsedPath,
  fileIndex,
  ...attachment
}: Attachment & SandboxPlace) {
  const elements = {
    ...nameAttachment(attachment),
    FILE_SIZE: formatFileSize(byteLength),
    FILE_CONTENT: NO_CONTENT,
    SANDBOX_MODE: 'true',
    SANDBOX_PATH: path,
    PARSED_SANDBOX_PATH: parsedPath,
    ...(fileIndex && describeIndex(fileIndex)),
    SYSTEM_REMINDER: getSandboxReminder(parsedPath, fileIndex),
  }
  return buildBlock(elements, escapeXmlText)
}

/** Of a file on this machine that only the model's tools read. */
export function buildToolOnlyAttachment(attachment: Attachment): string {
  return buildBlock({
    ...nameAttachment(attachment),
    FILE_CONTENT: NO_CONTENT,
    TRUNCATED: `Content preview unavailable. Use read_file or search_file_content tool with FILE_KEY="${attachment.key}" to inspect this file.`,
  })
}

/** Of a file or a link. */
export function getAttachmentKey(attachment: Pick<MessageFile, 'sessionAttachmentId' | 'storageKey' | 'id'>): string {
  const { sessionAttachmentId, storageKey, id } = attachment
  return sessionAttachmentId === undefined ? storageKey || id : `session-attachment:${sessionAttachmentId}`
}

/** The text of each tag, in this order. */
type Elements = Record<string, string | undefined>

const NO_CONTENT = '\n'
const HOW_TO_SEARCH =
  'For document-specific questions about this file, use query_session_attachment and then read_session_attachment_parents before answering.'

function nameAttachment({ index, name, key }: Attachment): Elements {
  return { FILE_INDEX: String(index), FILE_NAME: name, FILE_KEY: key }
}

function describeIndex({ status, blockedReason }: FileIndex): Elements {
  return { RETRIEVAL_MODE: 'session_attachment_rag', INDEX_STATUS: status, BLOCKED_REASON: blockedReason || undefined }
}

function getSandboxReminder(parsedPath: string | undefined, fileIndex: FileIndex | undefined): string {
  if (fileIndex) {
    return `This uploaded file is indexed for retrieval and is also available in the sandbox working directory. ${HOW_TO_SEARCH} Use code_execution or read_file when direct file processing is needed.`
  }
  const place = 'This uploaded file is available in the sandbox working directory, not inlined in the conversation.'
  return parsedPath
    ? `${place} Use read_file on PARSED_SANDBOX_PATH for extracted text, or code_execution on SANDBOX_PATH for the original binary. Use those paths exactly — uploads that share a filename live in distinct subdirectories.`
    : `${place} Use read_file or code_execution on SANDBOX_PATH to inspect it. Use that path exactly — uploads that share a filename live in distinct subdirectories.`
}

function buildBlock(elements: Elements, write = (text: string) => text): string {
  const lines = Object.entries(elements).flatMap(([tag, text]) =>
    text === undefined ? [] : `<${tag}>${write(text)}</${tag}>`,
  )
  return `\n\n${['<ATTACHMENT_FILE>', ...lines, '</ATTACHMENT_FILE>'].join('\n')}\n`
}
