// Reads files whose size may change meanwhile, and never more of them than allowed.
import { constants } from 'node:buffer'
import type { FileHandle } from 'node:fs/promises'
import { withOpenFile } from './with-open-file'

/** The whole text is in memory while it is edited. */
export const FS_EDIT_MAX_BYTES = 64 * 1024 * 1024
/** The buffer grows by no less. */
const MIN_GROWTH_BYTES = 65_536

export type BoundedRead =
  { success: true; bytes: Buffer } | { success: false; reason: 'not-regular-file' } | TooLargeRead

interface TooLargeRead {
  success: false
  reason: 'too-large'
  maxBytes: number
  /** Where it was known before reading. */
  size?: number
}

export function readRegularFileBytesBounded(path: string, maxBytes?: number): Promise<BoundedRead> {
  return withOpenFile(path, file => readOpenFileBounded(file, maxBytes))
}

/** Without a limit, the whole file. */
export async function readOpenFileBounded(file: FileHandle, maxBytes?: number): Promise<BoundedRead> {
  const stats = await file.stat()
  if (!stats.isFile()) return { success: false, reason: 'not-regular-file' }
  if (maxBytes === undefined) return { success: true, bytes: await file.readFile() }
  validateMaxBytes(maxBytes)
  if (stats.size > maxBytes) return { success: false, reason: 'too-large', maxBytes, size: stats.size }
  return readFileHandleBytesBounded(file, maxBytes, stats.size)
}

/** The size is only a hint. */
export async function readFileHandleBytesBounded(
  file: FileHandle,
  maxBytes: number,
  knownSize: number,
): Promise<BoundedRead> {
  // The one byte more shows that the file goes on.
  const mostBytes = maxBytes + 1
  let buffer = Buffer.allocUnsafe(Math.min(knownSize + 1, mostBytes))
  let length = 0
  while (length <= maxBytes) {
    if (length === buffer.length) {
      const larger = Buffer.allocUnsafe(Math.min(Math.max(length * 2, length + MIN_GROWTH_BYTES), mostBytes))
      buffer.copy(larger)
      buffer = larger
    }
    const { bytesRead } = await file.read(buffer, length, buffer.length - length, null)
    if (bytesRead === 0) return { success: true, bytes: buffer.subarray(0, length) }
    length += bytesRead
  }
  return { success: false, reason: 'too-large', maxBytes }
}

export function validateMaxBytes(maxBytes: number): void {
  if (Number.isSafeInteger(maxBytes) && maxBytes >= 0 && maxBytes < constants.MAX_LENGTH) return
  throw new RangeError(`Invalid file read limit: ${maxBytes}`)
}

export function formatTooLargeFileRead({ size, maxBytes }: TooLargeRead, label: string): string {
  return size === undefined
    ? `${label} exceeded the maximum size while reading (max ${maxBytes})`
    : `${label} is too large (${size} bytes, max ${maxBytes})`
}
