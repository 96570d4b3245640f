/*
 * Turns what a command printed into text of bounded length for a model, in two steps. The outputs
 * are first cut to a shared budget when the tool's result is built; later that result, read as an
 * untyped record, becomes the final text. The instructions that teach a model how to call the tool
 * and retry outside the sandbox are built here too, so they have to agree with the notes that the
 * text carries.
 */
import type { CommandShell } from '../../../../shared/commands/command-approval'
import { asRecord, stringField } from '../../../../shared/records'
import { MAX_INLINE_OUTPUT_LENGTH, truncateToBudget } from '../output/bounds'
import { describeRun } from '../output/run-output'

interface CommandOutput {
  stdout: string
  stderr: string
  /** Everything that was printed. */
  outputFile?: string
}

/** Both outputs share the room that a model has for them. */
export function compactCommandOutput({ stdout, stderr, outputFile }: CommandOutput): CommandOutput {
  // The key is left out when there is no path, and it survives the cut below, since the file still
  // holds what the cut removes.
  const file = outputFile ? { outputFile } : {}
  if (stdout.length + stderr.length <= MAX_INLINE_OUTPUT_LENGTH) return { stdout, stderr, ...file }
  // With a budget of 12,000, outputs of 10,000 each are cut to 6,000 each, while 20,000 beside an
  // empty one keeps 12,000. The half is fixed, however short the other output is.
  const half = MAX_INLINE_OUTPUT_LENGTH / 2
  return {
    stdout: truncateToBudget(stdout, stderr ? half : MAX_INLINE_OUTPUT_LENGTH),
    stderr: truncateToBudget(stderr, stdout ? half : MAX_INLINE_OUTPUT_LENGTH),
    ...file,
  }
}

/**
 * The flags have to be exactly true, because the record is untyped. Notes that don't apply become
 * false or undefined and are filtered out, so no blank gaps remain between the others.
 */
export function formatRunCommandOutput(output: unknown): string {
  const run = asRecord(output)
  const cwd = stringField(run, 'cwd')
  return [
    describeRun(run, cwd && `Working directory: ${cwd}`),
    run?.sandboxDenied === true && 'Sandbox signal: the command may have been blocked by the file sandbox.',
    run?.ignoredHostRetryFields === true &&
      'Host retry fields were ignored because no matching sandbox failure was available. This call followed the normal sandbox-first or approval path.',
    run?.retryAvailable === true &&
      'The command failed in the sandbox. If host access is genuinely required, retry this exact command, workdir, and shell once with sandbox_permissions="danger-full-access" and a one-sentence justification. The harness binds the matching one-time failure internally; do not invent or pass a retry reference. Do not escalate ordinary command errors.',
  ]
    .filter(Boolean)
    .join('\n\n')
}

/** Of `user_exec`. */
export const formatUserExecOutput = (output: unknown) => describeRun(asRecord(output))

/**
 * Only the name of the shell varies. The rules on retries mirror the checks of the tool: both
 * retry fields together, and no reference in the call.
 */
export const describeCommandExecution = (shell: CommandShell) => `
## Command Execution
- Use run_command for project commands, shell commands and Node.js scripts. This platform uses ${shell === 'bash' ? 'Bash' : 'PowerShell'}.
- Commands run in the selected workdir. All workdirs that the user granted stay writable in the sandbox.
- On macOS and Linux commands run in the file sandbox first. A failed call records a one-time retry reference inside the harness, which you never see.
- In the sandbox the user's home directory shows no hidden files and folders but those of installed programs, since keys lie there. Settings that seem missing may exist on the host.
- Request host access only after a real failed sandbox call, by retrying the exact command, workdir and shell with sandbox_permissions and justification.
- The harness finds and consumes the matching reference itself. Never add or infer a retry id.
- Do not append "| head" or "| tail" just to limit output: output is already bounded, and the unchanged command is needed for an exact retry.
- A file that is named as the capture of an output opens with read_file alone, not with commands or search_files.
- A sandbox-denied marker is a diagnostic signal, not the only reason why a host retry may be appropriate.
- Write reusable Node.js code to a file and run it with \`node path/to/script.mjs\`.
`
