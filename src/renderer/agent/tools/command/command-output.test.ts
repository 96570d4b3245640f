/*
 * Pins the text that a model reads for a finished `user_exec` run, from bare to full.
 */
import { expect, test } from 'vitest'
import { formatUserExecOutput } from './command-output'

// A null exit code reads as unknown, and an empty stream gets no heading.
test.each([
  [{ exitCode: 0, stdout: '', stderr: '' }, 'Exit code: 0\n\n(no output)'],
  [
    { exitCode: null, stdout: 'a', stderr: 'b', outputFile: '/o' },
    'Exit code: unknown\n\nStdout:\na\n\nStderr:\nb\n\nOutput capture: /o',
  ],
])('%j is told with all that is known', (output, text) => expect(formatUserExecOutput(output)).toBe(text))
