import { readFile, stat } from 'node:fs/promises'
import { isEpubFilePath, isOfficeFilePath, isPdfFilePath } from '../../../../shared/files/file-kinds'
import { log } from './log'
import { assertReadable } from './text-pieces'

/** The text of a file. What is no document of a known kind is read as text. */
export async function parseFile(path: string): Promise<string> {
  try {
    const file = await stat(path)
    if (!file.isFile()) throw new Error('There is no file') // a pipe would never end
    return await parseByKind(path, file.size)
  } catch (error) {
    log.error(`Failed to parse ${path}:`, error)
    throw error
  }
}

/** Loads no more than this file needs: each is read in a thread that begins with nothing. */
async function parseByKind(path: string, size: number): Promise<string> {
  if (isPdfFilePath(path)) return (await import('./parse-pdf')).parsePdf(path)
  if (isOfficeFilePath(path)) return (await import('./parse-office')).parseOffice(path)
  if (isEpubFilePath(path)) return (await import('./parse-epub')).parseEpub(path)
  assertReadable(size)
  const bytes = await readFile(path)
  if (bytes.toString('latin1', 0, 5) === '{\\rtf') return (await import('./parse-rtf')).parseRtf(bytes)
  const { decodeText } = await import('./decode-text')
  const { text, encoding } = decodeText(bytes)
  log.debug(`Detected encoding for ${path}: ${encoding}`)
  return text
}
