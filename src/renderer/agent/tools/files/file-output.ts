import { asRecord, numberField, stringField } from '../../../../shared/records'
import { contentOrErrorText } from '../output/model-output'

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
