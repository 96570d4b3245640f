import type { Bridge } from '../../../bridge/bridge'
import { isTextFilePath } from '../../../shared/files/file-kinds'
import { KNOWN_LOCAL_PARSER_ERROR_CODES, type LocalParseResult } from '../../../shared/files/local-parser'
import type { MineruParseResult } from '../../../shared/knowledge-base/requests'
import { createAbortError } from '../../../shared/requests/abort-error'
import { getLogger } from '../logging/logger'
import { rememberFileNativePath } from '../storage/file-paths'
import { trackBlobWrite } from '../storage/recent-blob-writes'

const log = getLogger('desktop-platform')

interface ParseOptions {
  signal?: AbortSignal
  /** The blob that is to hold the text. */
  storeAs?: string
  /** The file goes to the hosted service, which reads more kinds. */
  hosted?: { mimeType: string }
}

/** What the main process reads of files: their texts, and copies of them. */
export function parsingPlatform(ipc: Bridge) {
  async function parsePath(
    filePath: string,
    { signal, storeAs, hosted }: ParseOptions = {},
  ): Promise<LocalParseResult> {
    const parseId = crypto.randomUUID()
    const result = await stoppable(
      signal,
      () => ipc.invoke('parser:cancel-local-parse', parseId),
      () => {
        if (storeAs) trackBlobWrite(storeAs)
        return ipc.invoke('parseFileLocally', JSON.stringify({ filePath, parseId, storeAs, hosted }))
      },
    )
    return JSON.parse(result)
  }

  const getPath = async (file: File) => rememberFileNativePath(file, await ipc.getPathForFile(file))

  return {
    /** The signal ends the work; the parse then fails with an `AbortError`. */
    async parseFileLocally(file: File, options: ParseOptions = {}): Promise<LocalParseResult> {
      const path = await getPath(file)
      const result = path ? await parsePath(path, options) : await readInPage(file)
      if (!result.isSupported) {
        const details = `(path=${path || 'none'}, errorCode=${result.errorCode ?? 'none'})`
        log.error(`parseFileLocally: unsupported file "${file.name}" ${details}`)
      }
      return result
    },
    /** The same by a service on the web. */
    async parseFileWithMineru(file: File, apiToken: string, signal?: AbortSignal): Promise<MineruParseResult> {
      const filePath = await getPath(file)
      if (!filePath) return { success: false, error: 'File path is required for MinerU parsing' }
      return stoppable(
        signal,
        () => ipc.invoke('parser:cancel-mineru-parse', filePath),
        () =>
          ipc.invoke('parser:parse-file-with-mineru', { filePath, filename: file.name, mimeType: file.type, apiToken }),
      )
    },
    /** Null when the file can't be read as text, or has none. */
    async readLocalFileContent(path: string): Promise<string | null> {
      const result = await parsePath(path)
      return (result.isSupported && result.text) || null
    },
    /** Keeps the file itself as a blob. False when it has no path, so that only the page can make the copy. */
    async storeRawCopy(file: File, key: string): Promise<boolean> {
      const path = await getPath(file)
      if (!path) return false
      trackBlobWrite(key)
      await ipc.invoke('copyFileToBlob', key, path, file.type || 'application/octet-stream')
      return true
    },
  }
}

/** Asks for the end of the work when the signal fires. What still comes of it counts for nothing. */
async function stoppable<Result>(
  signal: AbortSignal | undefined,
  stop: () => Promise<unknown>,
  work: () => Promise<Result>,
): Promise<Result> {
  if (signal?.aborted) throw createAbortError()
  const end = () => void stop().catch(() => {}) // it may have ended
  signal?.addEventListener('abort', end)
  try {
    const result = await work()
    if (signal?.aborted) throw createAbortError()
    return result
  } finally {
    signal?.removeEventListener('abort', end)
  }
}

/** A file that was made in the page has no path, and in a plain browser none has. */
async function readInPage(file: File): Promise<LocalParseResult> {
  try {
    if (/\.pdf$/i.test(file.name)) {
      const { parsePdfFileLocally } = await import('../attachments/parse-pdf-file-locally')
      return { isSupported: true, text: await parsePdfFileLocally(file) }
    }
    if (!isTextFilePath(file.name)) return { isSupported: false }
    return { isSupported: true, text: new TextDecoder('utf-8', { fatal: true }).decode(await file.arrayBuffer()) }
  } catch (error) {
    // Wrong letters would be worse than none.
    const code = error instanceof Error ? error.message : ''
    return KNOWN_LOCAL_PARSER_ERROR_CODES.has(code) ? { isSupported: false, errorCode: code } : { isSupported: false }
  }
}
