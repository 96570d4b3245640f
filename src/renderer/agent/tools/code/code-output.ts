/*
 * Turns what execute and read of the code tools return into text for the model. Both functions
 * accept unknown and pick fields by name, so those names must stay the same on either side.
 */
import { asRecord, numberField, stringField } from '../../../../shared/records'
import { contentOrErrorText } from '../output/model-output'
import { describeRun } from '../output/run-output'

export function formatCodeExecutionOutput(output: unknown): string {
  const run = asRecord(output)
  const code = stringField(run, 'errorCode')
  return describeRun(run, code && `Error code: ${code}`)
}

export function formatReadFileOutput(output: unknown): string {
  const page = asRecord(output)
  const text = contentOrErrorText(output)
  if (stringField(page, 'error') !== undefined) return text
  const [start, end] = [numberField(page, 'startLine'), numberField(page, 'endLine')]
  const isBlankPage = !text.trim() && start !== undefined && end !== undefined && end >= start
  const hint = stringField(page, 'hint')
  return [isBlankPage ? '[Selected lines are blank.]' : text, hint].filter(part => part !== undefined).join('\n\n')
}
