import { isStorageQuotaError } from '../../../shared/errors/file-preprocess-errors'
import { isTextFilePath } from '../../../shared/files/file-kinds'
import type { MessageFile, TokenCountMap } from '../../../shared/session/message'
import { getLogger } from '../logging/logger'
import { getFileUniqKey } from '../storage/storage-keys'
import type { StoreStorage } from '../storage/store-storage'

export interface ParsedFile {
  content: string
  parserType: string
  /** The parser has put the text where it belongs. */
  isStored?: boolean
  /** What has been counted in it before. */
  tokenCountMap?: TokenCountMap
  /** The text only stands in place of a file that can't be read here. */
  skipAnalysisAndMetadata?: boolean
}

export type FileAnalysis = Pick<
  MessageFile,
  | 'ragMode'
  | 'tokenCountMap'
  | 'lineCount'
  | 'byteLength'
  | 'sessionAttachmentAvailability'
  | 'sessionAttachmentWarningReason'
>

export interface PreparedAttachment extends FileAnalysis {
  content: string
  storageKey: string
  /** Missing for texts, and when the file itself could not be kept. */
  rawStorageKey?: string
  parserType: string
}

export interface AttachmentParts<Options> {
  storage: Pick<StoreStorage, 'getBlob' | 'setBlob' | 'getItem' | 'setItem'>
  /** Keeps the file itself; true when it is there. */
  storeRawCopy(file: File, key: string): Promise<boolean>
  parse(file: File, options: Options): Promise<ParsedFile>
  analyze(file: File, parsed: ParsedFile, options: Options): Promise<FileAnalysis>
}

const log = getLogger('session-helpers')

export interface AttachmentOptions {
  signal: AbortSignal
  /** Fails where the file itself finds no room. Else its text is enough, if it has one. */
  needsRawCopy?: boolean
}

/** Reads each picked file only once: its text, and what was counted in it, are there the next time. */
export class AttachmentService<Options extends AttachmentOptions> {
  constructor(private readonly parts: AttachmentParts<Options>) {}

  async prepareOrThrow(file: File, options: Options): Promise<PreparedAttachment> {
    const storageKey = getFileUniqKey(file)
    const known = await this.readKnownText(storageKey)
    const parsed = known ?? (await this.parts.parse(file, options))
    options.signal.throwIfAborted()
    const [analysis, rawStorageKey] = await Promise.all([
      this.analyze(file, parsed, options),
      isTextFilePath(file.name) ? undefined : this.storeRawAsset(file, `${storageKey}_raw`, parsed, options),
      known || parsed.isStored ? undefined : this.parts.storage.setBlob(storageKey, parsed.content),
    ])
    return { content: parsed.content, storageKey, rawStorageKey, parserType: parsed.parserType, ...analysis }
  }

  /** Only a text that has a parser's name is the text of the file. */
  private async readKnownText(storageKey: string): Promise<ParsedFile | undefined> {
    const { storage } = this.parts
    const read = <Value>(key: string) => storage.getItem<Value | null>(key, null).catch(() => null)
    const parserType = await read<string>(`${storageKey}_parserType`)
    if (!parserType) return undefined
    const content = await storage.getBlob(storageKey).catch(() => null)
    if (!content?.trim()) return undefined
    const tokenCountMap = (await read<TokenCountMap>(`${storageKey}_tokenMap`)) ?? undefined
    return { content, parserType, tokenCountMap }
  }

  private async analyze(file: File, parsed: ParsedFile, options: Options): Promise<FileAnalysis> {
    if (parsed.skipAnalysisAndMetadata) return { ragMode: 'inline' }
    const analysis = await this.parts.analyze(file, parsed, options)
    const storageKey = getFileUniqKey(file)
    this.parts.storage.setItem(`${storageKey}_tokenMap`, analysis.tokenCountMap)
    this.parts.storage.setItem(`${storageKey}_parserType`, parsed.parserType)
    return analysis
  }

  /** The key, when the file is there. One that nobody could read is nothing without its copy. */
  private async storeRawAsset(
    file: File,
    key: string,
    { skipAnalysisAndMetadata: isUnread }: ParsedFile,
    { needsRawCopy }: AttachmentOptions,
  ) {
    try {
      if (await this.parts.storeRawCopy(file, key)) return key
      if (isUnread) throw new Error('A file without a path is not copied')
      return undefined
    } catch (error) {
      if (isUnread || (needsRawCopy && isStorageQuotaError(error))) throw error
      log.warn(`Failed to store raw attachment "${file.name}"`, error)
      return undefined
    }
  }
}
