/*
 * Turns a picked file into text with the local parser, the hosted one or MinerU, depending on the
 * settings and the kind of file. parsePickedAsset chooses the way once, and the hosted parser only
 * gets its turn after the local one has failed. Each parser function returns text that is not
 * blank or throws, and the codes of its failures decide whether a fallback follows. The parserType
 * of a result tells which way the text came.
 */
import {
  DOCUMENT_PARSER_NOT_CONFIGURED_ERROR,
  EMPTY_ATTACHMENT_CONTENT_ERROR,
  FilePreprocessFailure,
  LOCAL_PARSER_FAILED_ERROR,
  MINERU_API_TOKEN_REQUIRED_ERROR,
  PARLANE_AI_PARSER_FAILED_ERROR,
  THIRD_PARTY_PARSER_FAILED_ERROR,
} from '../../../shared/errors/file-preprocess-errors'
import { isSupportedFile, isTextFilePath } from '../../../shared/files/file-kinds'
import { parseFileWithHostedService } from '../../models/hosted/parse-file'
import type { AttachmentOptions, ParsedFile } from '../../platform/attachments/attachment-service'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { getDocumentParser } from '../../platform/settings/current-settings'
import { getFileUniqKey } from '../../platform/storage/storage-keys'

const log = getLogger('attachments')

export interface PrepareOptions extends AttachmentOptions {
  /** In work mode the model gets the file itself, so that it need not be one that can be read here. */
  agentMode?: boolean
}

/** The text of a file, by the parser of the settings. */
export async function parsePickedAsset(file: File, { signal, agentMode }: PrepareOptions): Promise<ParsedFile> {
  const documentParser = getDocumentParser()
  // No file leaves this machine unless people have chosen the service's parser.
  const parse = documentParser.type === 'parlane-ai' ? parseFileWithHostedFallback : parseFileWithLocalParser
  // Plain text is settled before the checks for "none" and "mineru", so notes.md is read even with
  // no parser chosen, and never goes to MinerU.
  if (isTextFilePath(file.name)) return parse(file, signal)
  const isOff = documentParser.type === 'none'
  // This must come before the throw below: in work mode a parser that is switched off is no
  // failure, and the model gets a line with name and size instead of the text. A file of 2048
  // bytes is described as "2.0 KB".
  if (agentMode && (isOff || !isSupportedFile(file.name))) {
    const content = `[File: ${file.name} (${(file.size / 1024).toFixed(1)} KB)]`
    return { content, parserType: 'sandbox-raw', skipAnalysisAndMetadata: true }
  }
  if (isOff) throw new FilePreprocessFailure(DOCUMENT_PARSER_NOT_CONFIGURED_ERROR, 'parse')
  if (documentParser.type === 'mineru') {
    return parseFileWithMineruService(file, documentParser.mineru?.apiToken ?? '', signal)
  }
  return parse(file, signal)
}

/** What can be read here needs no service. */
async function parseFileWithHostedFallback(file: File, signal: AbortSignal): Promise<ParsedFile> {
  try {
    return await parseFileWithLocalParser(file, signal)
  } catch (error) {
    const code = error instanceof FilePreprocessFailure ? error.code : undefined
    // Only a general local failure or a blank text leads to the service. A more specific code,
    // such as the one for a PDF with a password, is thrown on, and so is an error that is no
    // FilePreprocessFailure.
    if (code !== LOCAL_PARSER_FAILED_ERROR && code !== EMPTY_ATTACHMENT_CONTENT_ERROR) throw error
    log.warn(`Falling back to ParlaneAI parser for "${file.name}": ${code}`)
    return parseFileWithParlaneAI(file, signal)
  }
}

async function parseFileWithParlaneAI(file: File, signal: AbortSignal): Promise<ParsedFile> {
  const options = { signal, storeAs: getFileUniqKey(file), hosted: { mimeType: file.type } }
  // On desktop the same platform call serves both parsers, and the hosted option is what tells
  // them apart. Elsewhere the renderer calls the service itself.
  const result = platform.isDesktopLike
    ? await platform.parseFileLocally(file, options)
    : await parseFileWithHostedService(file, signal)
  // A code that comes with the answer wins over the general one, so that people learn, for
  // example, that they have to sign in.
  if (!result.isSupported) throw new FilePreprocessFailure(result.errorCode ?? PARLANE_AI_PARSER_FAILED_ERROR, 'parse')
  if (!/\S/.test(result.text)) throw new FilePreprocessFailure(EMPTY_ATTACHMENT_CONTENT_ERROR, 'parse')
  return { content: result.text, parserType: 'parlane-ai', isStored: result.isStored }
}

async function parseFileWithLocalParser(file: File, signal: AbortSignal): Promise<ParsedFile> {
  const result = await platform.parseFileLocally(file, { signal, storeAs: getFileUniqKey(file) })
  if (!result.isSupported) {
    // The general code used here is one of the two that parseFileWithHostedFallback looks for. An
    // errorCode from the parser takes its place and may thereby rule out the fallback.
    throw new FilePreprocessFailure(result.errorCode ?? LOCAL_PARSER_FAILED_ERROR, 'local_parse')
  }
  if (!/\S/.test(result.text)) throw new FilePreprocessFailure(EMPTY_ATTACHMENT_CONTENT_ERROR, 'local_parse')
  return { content: result.text, parserType: 'local', isStored: result.isStored }
}

async function parseFileWithMineruService(file: File, apiToken: string, signal: AbortSignal): Promise<ParsedFile> {
  // A token of nothing but spaces counts as missing, and the file is then not handed over at all.
  if (!apiToken.trim()) throw new FilePreprocessFailure(MINERU_API_TOKEN_REQUIRED_ERROR, 'parse')
  // Success without any content gets the default and ends below as an empty attachment.
  const { success, content = '', error } = await platform.parseFileWithMineru(file, apiToken, signal)
  if (!success) {
    log.error(`MinerU parsing failed for "${file.name}":`, error)
    throw new FilePreprocessFailure(THIRD_PARTY_PARSER_FAILED_ERROR, 'parse', error)
  }
  if (!/\S/.test(content)) throw new FilePreprocessFailure(EMPTY_ATTACHMENT_CONTENT_ERROR, 'parse')
  return { content, parserType: 'mineru' }
}
