/*
 * Writes pages and search results of uploaded files as text for the model, leaving errors and
 * unexpected shapes to contentOrErrorText.
 */
import { asRecord, numberField, stringField } from '../../../../shared/records'
import { contentOrErrorText } from '../output/model-output'

export function formatUploadedFileReadOutput(output: unknown): string {
  const page = asRecord(output)
  const text = contentOrErrorText(output)
  const [read, total, offset] = ['linesRead', 'totalLines', 'lineOffset'].map(key => numberField(page, key))
  // Without all three numbers, or at the end of the text, there is nothing to continue. Offset 200
  // with 200 lines read of 450 gives "50 more lines" and lineOffset=400.
  if (read === undefined || total === undefined || offset === undefined || offset + read >= total) return text
  const next = offset + read
  return `${text}\n\n[${total - next} more lines. Use lineOffset=${next} to continue.]`
}

export function formatUploadedFileSearchOutput(output: unknown): string {
  const found = asRecord(output)
  if (!Array.isArray(found?.results)) return contentOrErrorText(output)
  const query = stringField(found, 'query')
  if (found.results.length === 0) return query ? `No matches found for "${query}".` : 'No matches found.'
  return found.results.map(formatMatch).join('\n\n')
}

function formatMatch(match: unknown): string {
  const record = asRecord(match)
  const place = `Line ${numberField(record, 'lineNumber') ?? '?'}:`
  const context = record?.context
  // Context from a search already includes the matching line, so lineContent is used only when
  // there is no proper context.
  const hasContext = Array.isArray(context) && context.every(line => typeof line === 'string')
  return hasContext ? `${place}\n${context.join('\n')}` : `${place} ${stringField(record, 'lineContent') ?? ''}`
}
