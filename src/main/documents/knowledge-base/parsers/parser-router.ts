/*
 * Chooses a parser for a file, runs it under a time limit and refuses a text that is too large.
 * Files that count as text go to the local parser whatever the configuration says; for others
 * `createParser` follows the configured type. The choice comes before the file is checked, so a
 * missing MinerU token fails first. After it come the access check, the existence check, the
 * network preparation and the parse, in this order.
 */
import { existsSync } from 'node:fs'
import {
  KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE,
  KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR,
} from '../../../../shared/errors/knowledge-base-errors'
import type { ModelObject } from '../../../../shared/models/providers/model-object'
import type { DocumentParserConfig } from '../../../../shared/settings/settings'
import { getLogger } from '../../../logging/logger'
import { prepareFetch } from '../../../network/network'
import { isText, LocalParser } from './local-parser'
import { MineruParser } from './mineru-parser'
import { type DocumentParser, limitTime } from './parser'

/**
 * 900 seconds, which is also the number that the timeout message of `limitTime` shows.
 */
const LONGEST_PARSE_SECONDS = 15 * 60

const log = getLogger('knowledge-base:parser-router')

export interface ParserParts {
  /** Fails for what belongs to the program: the page may name any file. */
  checkFile(path: string): Promise<unknown>
  readDocument(path: string, signal: AbortSignal): Promise<string>
  getVisionModel(knowledgeBaseId: number): Promise<ModelObject | undefined>
  hostedParser: DocumentParser
}

export interface FileToParse {
  kb_id: number
  filepath: string
  filename: string
  mime_type: string
  parser: DocumentParserConfig
}

/** The text of a file, and which parser has read it. Texts need none but the local one. */
export async function parseFileWithRouter(
  file: FileToParse,
  parts: ParserParts,
  signal: AbortSignal,
): Promise<{ content: string; parserUsed: DocumentParserConfig['type'] }> {
  const { filepath, filename, mime_type: mimeType, parser: config } = file
  const local = new LocalParser(parts.readDocument, () => parts.getVisionModel(file.kb_id))
  const isLocal = isText(filepath, mimeType)
  const parser = isLocal ? local : createParser(config, local, parts)
  const parserUsed = isLocal ? 'local' : config.type
  log.info(`[ROUTER] Parsing ${filename} with ${parserUsed} parser`)
  await parts.checkFile(filepath)
  if (!existsSync(filepath)) throw new Error('File no longer available') // People may have moved it since.
  // Compares the object and not the type, so a configuration for which `createParser` falls back
  // to `local` skips this too.
  if (parser !== local) await prepareFetch()
  const content = await limitTime('Reading the file', LONGEST_PARSE_SECONDS, signal, stop =>
    parser.parse(filepath, { filename, mimeType }, stop),
  )
  // Counts UTF-8 bytes, not characters: "é" has length 1 but counts as 2. A text of exactly the
  // limit still passes.
  const bytes = Buffer.byteLength(content)
  if (bytes > KNOWLEDGE_BASE_MAX_PARSED_CONTENT_SIZE) {
    log.warn(`[ROUTER] Parsed content too large: filename=${filename}, bytes=${bytes}`)
    throw new Error(KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR)
  }
  return { content, parserUsed }
}

function createParser({ type, mineru }: DocumentParserConfig, local: LocalParser, parts: ParserParts): DocumentParser {
  if (type === 'parlane-ai') return parts.hostedParser
  // Types without a branch of their own end at the local parser.
  if (type !== 'mineru') return local
  if (!mineru?.apiToken) throw new Error('MinerU API token is required')
  return new MineruParser(mineru.apiToken)
}
