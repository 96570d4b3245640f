import { asRecord, contentOrErrorText, numberField, stringField } from '../output/model-output'

export function formatCodeExecutionOutput(output: unknown): string {
  const run = asRecord(output)
  const [code, stdout, stderr] = ['errorCode', 'stdout', 'stderr'].map(key => stringField(run, key))
  return [
    `Exit code: ${numberField(run, 'exitCode') ?? 'unknown'}`,
    code && `Error code: ${code}`,
    stdout && `Stdout:\n${stdout}`,
    stderr && `Stderr:\n${stderr}`,
    !stdout && !stderr && '(no output)',
  ]
    .filter(Boolean)
    .join('\n\n')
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
