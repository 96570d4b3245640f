// Stored files are texts, many of them data URLs. A backup holds the bytes that those stand for, so that people can open
// a picture or a document in it.
import { decodeBase64, encodeBase64 } from '../base64'
import type { BackupEncoding } from './manifest'

/** The media type, and the bytes in base64. */
export const DATA_URL_BASE64_PATTERN = /^data:([^;,]+)(?:;[^,]*)?;base64,(.*)$/is

export const MIME_EXTENSION: Readonly<Record<string, string>> = {
  'application/json': 'json',
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document': 'docx',
  'application/vnd.openxmlformats-officedocument.presentationml.presentation': 'pptx',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet': 'xlsx',
  'image/gif': 'gif',
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/svg+xml': 'svg',
  'image/webp': 'webp',
  'text/html': 'html',
  'text/markdown': 'md',
  'text/plain': 'txt',
}

/** What whoever uses the file knows of it. */
export interface BlobHints {
  mimeType?: string | null | undefined
  filename?: string | null | undefined
}

export interface BlobForm {
  encoding: BackupEncoding
  mimeType: string
  extension: string
}

/** `dataUrlType` is the media type that the text names if it is a data URL in base64. */
export function describeStoredBlob(dataUrlType: string | undefined, { mimeType, filename }: BlobHints): BlobForm {
  const isDataUrl = dataUrlType !== undefined
  const type = isDataUrl ? dataUrlType.toLowerCase() : mimeType || 'text/plain'
  const known = Object.hasOwn(MIME_EXTENSION, type) ? MIME_EXTENSION[type] : undefined
  return {
    encoding: isDataUrl ? 'data-url-base64' : 'utf8',
    mimeType: type,
    extension: known ?? extensionFromFilename(filename) ?? (isDataUrl ? 'bin' : 'txt'),
  }
}

export function encodeStoredBlob(text: string, hints: BlobHints = {}): BlobForm & { bytes: Uint8Array<ArrayBuffer> } {
  const [, type, base64 = ''] = DATA_URL_BASE64_PATTERN.exec(text) ?? []
  const bytes = type === undefined ? new TextEncoder().encode(text) : decodeBase64(base64)
  return { ...describeStoredBlob(type, hints), bytes }
}

/** Fails for bytes that are no UTF-8, rather than putting something in their place. */
export function decodeStoredBlob(bytes: Uint8Array, encoding: BackupEncoding, mimeType: string): string {
  if (encoding === 'data-url-base64') return `data:${mimeType};base64,${encodeBase64(bytes)}`
  return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
}

/** Without the dot, in small letters. */
export function extensionFromFilename(name: string | null | undefined): string | undefined {
  return /\.([a-z\d]{1,10})$/i.exec(name ?? '')?.[1]?.toLowerCase()
}

/** The others are packed already. */
export function shouldCompressMimeType(type: string): boolean {
  return type.startsWith('text/') || ['application/json', 'application/xml', 'image/svg+xml'].includes(type)
}
