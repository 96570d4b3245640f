/*
 * Gives a model two ways into the texts that a chat knows by key: reading by pages of lines and
 * searching for a literal phrase. The input schemas check types but let numbers out of range
 * through, so both handlers bring these into range before using them. They return plain records,
 * which the formatters turn into the text that the model sees. Both work on the same ChatTexts, so
 * lines split for one call can serve the next.
 */
import { MAX_LINE_LENGTH, truncateLine } from '../../../../shared/files/text-lines'
import { MAX_INLINE_FILE_LINES, PREVIEW_LINES } from '../../../core/session/attachment-limits'
import { toTextModelOutput } from '../output/model-output'
import type { ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import type { ChatTexts } from './chat-texts'
import { formatUploadedFileReadOutput, formatUploadedFileSearchOutput } from './uploaded-file-output'

/**
 * Used in the schema, in the descriptions and as the fallback in the handler, so that what the
 * model is told and what happens stay the same.
 */
const DEFAULT_LINES = 200
/**
 * Enforced by inRange in read; the schema's maximum merely informs the model.
 */
const MAX_LINES = 500
const DEFAULT_RESULTS = 10
const GREP_MAX_RESULTS = 100

/**
 * Returned as a bare string instead of an error record; the formatters pass such a string on
 * unchanged.
 */
const NOT_FOUND = 'File not found or inaccessible. Ensure the fileKey is the correct identifier within <FILE_KEY> tags.'

interface ReadInput {
  fileKey: string
  lineOffset?: number
  maxLines?: number
}

interface SearchInput {
  fileKey: string
  query: string
  beforeContextLines?: number
  afterContextLines?: number
  maxResults?: number
}

/** For chats without a room of their own, in which files lie as files. */
export function buildUploadedFileTools(texts: ChatTexts): ToolGroup {
  return {
    description: DESCRIPTION,
    tools: {
      read_file: {
        description: 'Reads the content of a file uploaded by the user.',
        inputSchema: toolInput<ReadInput>(
          {
            fileKey: {
              type: 'string',
              description: 'The identifier of the file to read within tag `<FILE_KEY>`.',
            },
            lineOffset: {
              type: 'integer',
              minimum: 0,
              description: 'Optional line offset to start reading from. Defaults to 0.',
            },
            maxLines: {
              type: 'integer',
              minimum: 1,
              maximum: MAX_LINES,
              default: DEFAULT_LINES,
              description: `Optional maximum number of lines to read. Defaults to ${DEFAULT_LINES}.`,
            },
          },
          ['fileKey'],
        ),
        execute: (input: ReadInput) => read(texts, input),
        toModelOutput: toTextModelOutput(formatUploadedFileReadOutput, { emptyFallback: 'File is empty.' }),
      },
      search_file_content: {
        description: 'Searches for a keyword or phrase within a file uploaded by the user.',
        inputSchema: toolInput<SearchInput>(
          {
            fileKey: {
              type: 'string',
              description: 'The identifier of the file to search within tag `<FILE_KEY>`.',
            },
            query: { type: 'string', description: 'The keyword or phrase to search for within the file.' },
            beforeContextLines: {
              type: 'integer',
              minimum: 0,
              description: 'Optional number of context lines to include before each match. Defaults to 0.',
            },
            afterContextLines: {
              type: 'integer',
              minimum: 0,
              description: 'Optional number of context lines to include after each match. Defaults to 0.',
            },
            maxResults: {
              type: 'integer',
              minimum: 1,
              maximum: GREP_MAX_RESULTS,
              default: DEFAULT_RESULTS,
              description: `Optional maximum number of results to return. Defaults to ${DEFAULT_RESULTS}.`,
            },
          },
          ['fileKey', 'query'],
        ),
        // Needs no emptyFallback, as the formatter has its own sentence for a search without
        // matches.
        execute: (input: SearchInput) => search(texts, input),
        toModelOutput: toTextModelOutput(formatUploadedFileSearchOutput),
      },
    },
  }
}

async function read(texts: ChatTexts, { fileKey, lineOffset, maxLines }: ReadInput) {
  const offset = inRange(lineOffset, 0, 0)
  // Asking for 900 lines gives at most 500, and asking for 0 gives 1. A page of a stored tool
  // result can be shorter still, as readPage also limits its total length.
  const page = await texts.readPage(fileKey, offset, inRange(maxLines, DEFAULT_LINES, 1, MAX_LINES))
  if (!page) return NOT_FOUND
  const { lines, totalLines } = page
  const content = lines.map((line, index) => `${String(offset + index + 1).padStart(6)}\t${line}`).join('\n')
  // linesRead is what really came back, not what was asked for. The formatter adds it to
  // lineOffset to find where to continue, so the requested number would skip lines whenever a page
  // was cut short.
  return { fileKey, content, lineOffset: offset, linesRead: lines.length, totalLines }
}

async function search(texts: ChatTexts, { fileKey, query, ...wanted }: SearchInput) {
  // Takes the whole lines rather than a page, since pages hold shortened ones. A phrase far along
  // a long line is thus still found; shortening happens only for what is returned.
  const lines = await texts.readLines(fileKey)
  if (!lines) return NOT_FOUND
  const [before, after] = [inRange(wanted.beforeContextLines, 0, 0), inRange(wanted.afterContextLines, 0, 0)]
  const maxResults = inRange(wanted.maxResults, DEFAULT_RESULTS, 1, GREP_MAX_RESULTS)
  const results: { lineNumber: number; lineContent: string; context: string[] }[] = []
  for (const [index, line] of lines.entries()) {
    // Upper and lower case matter, and the query is plain text, not a pattern. A line that holds
    // it twice gives one result.
    if (!line.includes(query)) continue
    // Without the lower bound, a match at index 1 with 3 lines before it would start at -2, which
    // slice counts from the end. Too large an end is harmless. The matching line is part of its
    // own context, even when no further lines are asked for.
    const context = lines.slice(Math.max(0, index - before), index + after + 1).map(truncateLine)
    results.push({ lineNumber: index + 1, lineContent: truncateLine(line), context })
    // Stops at the limit, so the rest of a large text is not searched.
    if (results.length === maxResults) break
  }
  return { fileKey, query, results, totalMatches: results.length }
}

/**
 * Rounds down first, then applies the bounds: 2.7 becomes 2 and -5 becomes the least value. The
 * initial value stands in only for a missing number; null has already been removed by toolInput.
 */
const inRange = (value: number | undefined, initial: number, least: number, most = Number.MAX_SAFE_INTEGER) =>
  Math.min(Math.max(Math.floor(value ?? initial), least), most)

/**
 * The limits are filled in from the constants, so changing one also changes what the model is
 * told.
 */
const DESCRIPTION = `
Use these tools to read and search large user-uploaded files (marked with <ATTACHMENT_FILE></ATTACHMENT_FILE>).

IMPORTANT:
- Files with at most ${MAX_INLINE_FILE_LINES} lines have their full content in <FILE_CONTENT> tags. Read it there, without tools.
- Files with more than ${MAX_INLINE_FILE_LINES} lines show only the first ${PREVIEW_LINES} lines as a preview. A <TRUNCATED> tag marks that there is more: use the tools to read beyond the preview.
- A tool result that was too long for the conversation has a fullResultFileKey. Pass it as fileKey.

## read_file
- Reads with line numbers, like \`cat -n\`.
- Reads up to ${DEFAULT_LINES} lines by default, and at most ${MAX_LINES} per call.
- Lines over ${MAX_LINE_LENGTH} characters are cut with "...".
- lineOffset and maxLines select a portion.
- Prefer search_file_content for finding specific content.
- Call it in parallel for several files.

## search_file_content
- Gives matching lines with their numbers, and context if you ask for it with beforeContextLines and afterContextLines.
- Gives at most ${GREP_MAX_RESULTS} matches.
- Call it in parallel for several files.
`
