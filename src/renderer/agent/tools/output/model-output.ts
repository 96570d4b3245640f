// What a model reads of a tool's result. Stored conversations hold these texts, so their wording stays.
import { asRecord, stringField } from '../../../../shared/records'

export const EMPTY_TOOL_OUTPUT_TEXT = '[Tool returned no output.]'

interface TextOutput {
  type: 'text'
  value: string
}

/** For a tool's `toModelOutput`. Services refuse empty results, so a blank one says that it is empty. */
export function toTextModelOutput(format: (output: unknown) => string, { emptyFallback = '' } = {}) {
  return ({ output }: { output: unknown }): TextOutput => {
    const text = format(output)
    return { type: 'text', value: text.trim() ? text : emptyFallback || EMPTY_TOOL_OUTPUT_TEXT }
  }
}

export function contentOrErrorText(output: unknown): string {
  if (typeof output === 'string') return output
  const record = asRecord(output)
  const error = stringField(record, 'error')
  if (error !== undefined) {
    const code = stringField(record, 'errorCode')
    return code === undefined ? `Error: ${error}` : `Error code: ${code}\n\nError: ${error}`
  }
  return stringField(record, 'content') ?? asJson(output)
}

export function formatMemoryOutput(output: unknown): string {
  const record = asRecord(output)
  const error = stringField(record, 'error')
  return error === undefined ? (stringField(record, 'message') ?? asJson(output)) : `Error: ${error}`
}

export function formatDownloadOutput(output: unknown): string {
  const record = asRecord(output)
  const [name, path] = [stringField(record, 'display_name'), stringField(record, 'file_path')]
  if (stringField(record, 'error') !== undefined || name === undefined || path === undefined)
    return contentOrErrorText(output)
  return `Status: download ready\nName: ${name}\nPath: ${path}`
}

/** A list of results, each with a blank line before the next. */
export function formatArrayOutput(
  output: unknown,
  formatItem: (item: Record<string, unknown>, index: number) => string,
): string {
  if (!Array.isArray(output)) return contentOrErrorText(output)
  if (output.length === 0) return 'No results found.'
  return output
    .map((item, index) => {
      const record = asRecord(item)
      return record ? formatItem(record, index) : String(item)
    })
    .join('\n\n')
}

export const asJson = (value: unknown) => JSON.stringify(value) ?? String(value)

/** A line such as "Score: 0.8"; none for what is not known. */
export const labelled = (label: string, value: string | number | undefined) =>
  value === undefined || value === '' ? undefined : `${label}: ${value}`

export const joinLines = (lines: readonly (string | undefined)[]) => lines.filter(line => line !== undefined).join('\n')
