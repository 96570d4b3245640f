/*
 * Turns what the file tools return into the text that a model reads. The output arrives as
 * unknown, so fields are picked by name and type, and contentOrErrorText takes over where they do
 * not fit. For writes and edits an error wins over everything else, and a warning is added after
 * the success lines.
 */
import { countBy } from 'es-toolkit'
import { SEARCH_MAX_MATCHES_PER_FILE, SEARCH_MAX_RESULTS } from '../../../../shared/files/search-limits'
import { asRecord, numberField, stringField } from '../../../../shared/records'
import { contentOrErrorText } from '../output/model-output'

/** Says where the search has stopped: a model would take what it reads for all that there is. */
export function formatSearchFilesOutput(output: unknown): string {
  const text = contentOrErrorText(output)
  const lines = stringField(asRecord(output), 'content')?.split('\n') ?? []
  // The shortest start before ":digits:" is the path, so "1.ts:48:a:1:b" counts for "1.ts". A line
  // without that shape, such as a notice, counts for nothing.
  const files = lines.flatMap(line => /^(.+?):\d+:/.exec(line)?.[1] ?? [])
  // Reaching the limit is enough, as a file with exactly that many matches looks the same as one
  // that was cut.
  const full = Object.entries(countBy(files, file => file)).filter(([, count]) => count >= SEARCH_MAX_MATCHES_PER_FILE)
  const stops = [
    ...(files.length >= SEARCH_MAX_RESULTS ? [`${SEARCH_MAX_RESULTS} matches`] : []),
    ...full.map(([file]) => `${SEARCH_MAX_MATCHES_PER_FILE} matches in ${file}`),
  ]
  return stops.length ? `${text}\n\n[Stopped at ${stops.join(', and at ')}. There may be more.]` : text
}

export function formatWriteFileOutput(output: unknown): string {
  const record = asRecord(output)
  const [error, path] = [stringField(record, 'error'), stringField(record, 'file_path')]
  if (error !== undefined) return `Error: ${error}`
  if (path === undefined) return contentOrErrorText(output)
  return `Status: success\nAction: write_file\nPath: ${path}${describeWarning(record)}`
}

export function formatEditFileOutput(output: unknown): string {
  const record = asRecord(output)
  const [error, path, edits] = [
    stringField(record, 'error'),
    stringField(record, 'file_path'),
    numberField(record, 'edits'),
  ]
  if (error !== undefined) return `Error: ${error}`
  if (path === undefined || edits === undefined) return contentOrErrorText(output)
  return `Status: success\nAction: edit_file\nPath: ${path}\nEdits applied: ${edits}${describeWarning(record)}`
}

function describeWarning(record: Record<string, unknown> | undefined): string {
  const warning = stringField(record, 'warning')
  return warning === undefined ? '' : `\nWarning: ${warning}`
}
