// What tool calls were given and gave back, as texts short enough for the screen.
import { cutText } from '../../../../../shared/cut-text'
import { ParlaneAIAPIError } from '../../../../../shared/errors/hosted-service-errors'
import { asRecord, numberField } from '../../../../../shared/records'
import { SANDBOX_EXEC_ERROR_CODES } from '../../../../../shared/sandbox/requests'
import type { MessageToolCallPart } from '../../../../../shared/session/message'

export const TOOL_PAYLOAD_PREVIEW_LENGTH = 8000
export const TOOL_ERROR_PREVIEW_LENGTH = 1200

export function truncatePreview(text: string, maxLength: number): string {
  return text.length > maxLength ? `${cutText(text, maxLength)}\n\n...` : text
}

export function stringifyToolPayload(value: unknown, maxLength = TOOL_PAYLOAD_PREVIEW_LENGTH): string {
  return truncatePreview(typeof value === 'string' ? value : toIndentedJson(value), maxLength)
}

/** What a terminal would show in the end: programs colour their words, and write progress over itself. */
export function readTerminalOutput(output: string): string {
  const lines = output.replace(TERMINAL_CODES, '').split('\n')
  return lines.map(line => line.split('\r').findLast(written => written !== '') ?? '').join('\n')
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with one
const TERMINAL_CODES = /\x1b(?:\[[\d;:?]{0,99}[A-Za-z]|\][^\x07\x1b]{0,999}(?:\x07|\x1b\\)|[()][A-Z\d])/g

/** The same for reading: texts within a record have their lines, as in a file that was read or changed. */
export function describeToolPayload(value: unknown): string {
  const text = stringifyToolPayload(value)
  // A backslash that is meant as such is written twice.
  return typeof value === 'string'
    ? text
    : text.replace(/\\(?:\\|([nt]))/g, (written, letter) => BLANKS[letter] ?? written)
}

const BLANKS: Readonly<Record<string, string | undefined>> = { n: '\n', t: '\t' }

function toIndentedJson(value: unknown): string {
  try {
    return JSON.stringify(value, null, 2) ?? String(value)
  } catch {
    return String(value) // It refers to itself.
  }
}

/** Why a call failed. */
export function extractToolError({ state, result }: MessageToolCallPart): { errorCode?: number; errorText?: string } {
  const record = state === 'error' ? asRecord(result) : undefined
  const error = record?.error
  return {
    errorCode: numberField(record, 'errorCode'),
    errorText: error ? stringifyToolPayload(error, TOOL_ERROR_PREVIEW_LENGTH) : undefined,
  }
}

/** The program can explain the failure better than the error does. */
export function hasKnownToolError(part: MessageToolCallPart): boolean {
  return ParlaneAIAPIError.getDetail(extractToolError(part).errorCode) !== null
}

export function isBashNotAvailableResult({ state, result }: MessageToolCallPart): boolean {
  return state === 'result' && asRecord(result)?.errorCode === SANDBOX_EXEC_ERROR_CODES.BASH_NOT_AVAILABLE
}

/** The first of these fields that holds more than blanks. */
export function getFirstStringValue(value: unknown, keys: readonly string[]): string | undefined {
  const record = asRecord(value)
  for (const key of keys) {
    const text = record?.[key]
    if (typeof text === 'string' && text.trim()) return text.trim()
  }
}
