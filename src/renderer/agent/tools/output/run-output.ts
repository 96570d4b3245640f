import { numberField, stringField } from '../../../../shared/records'

/** How a command or script ended, and what it printed. What else is to be said of the run stands between the two. */
export function describeRun(run: Record<string, unknown> | undefined, about?: string): string {
  const [stdout, stderr, outputFile] = ['stdout', 'stderr', 'outputFile'].map(key => stringField(run, key))
  return [
    `Exit code: ${numberField(run, 'exitCode') ?? 'unknown'}`,
    about,
    stdout && `Stdout:\n${stdout}`,
    stderr && `Stderr:\n${stderr}`,
    !stdout && !stderr && '(no output)',
    outputFile && `Output capture: ${outputFile}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
