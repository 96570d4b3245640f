/*
 * Runs made-up tool calls through getStepOutcome and then getStepSummary, and compares both
 * answers as one string, such as "failed: Failed · exit 2". Each row names only what sets it apart
 * from a finished call of a plain tool. The reply counts as ended throughout, so a call that still
 * has the state "call" reads as stopped, not as running.
 */
import { expect, test } from 'vitest'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { translate } from '../../../../locales/translate'
import { parseCommandExecutionResult } from '../tool-calls/command-result'
import { getStepOutcome, getStepSummary } from './step-outcome'

type Call = Partial<MessageToolCallPart>
/**
 * The spaces around the command are there on purpose: the summary is expected to show "ls" without
 * them.
 */
const command = (result: unknown): Call => ({ toolName: 'user_exec', args: { command: ' ls ' }, result })

// The lengths sit at the limit of 56. A query of 57 letters becomes 55 and an ellipsis, while one
// of 56 stays whole. The path has 69 characters and keeps its last 55, which are 47 letters and
// "/cart.ts", after the ellipsis.
test.each<[string, Call, string]>([
  ['a finished command', command({ success: true, exitCode: 0, stdout: 'a' }), 'succeeded: ls · exit 0'],
  ['one stored as text', command('{"success":true,"exitCode":0}'), 'succeeded: ls · exit 0'],
  ['a failed command', command({ success: false, exitCode: 2 }), 'failed: Failed · exit 2'],
  [
    'a failed command of the run_command tool',
    { ...command({ exitCode: 1 }), toolName: 'run_command' },
    'failed: Failed · exit 1',
  ],
  [
    'a command that people refused',
    { ...command({ success: false, exitCode: null }), state: 'error' },
    'failed: Failed',
  ],
  [
    'a command that people stopped',
    { ...command({ cancelled: true, exitCode: 130 }), state: 'error' },
    'stopped: Stopped',
  ],
  [
    'a missing shell',
    command({ exitCode: 1, errorCode: 'BASH_NOT_AVAILABLE' }),
    'failed: Bash is not available on this Windows device.',
  ],
  ['a call in a reply that has ended', { state: 'call' }, 'stopped: Stopped'],
  ['a waiting call', { state: 'paused' }, 'paused: Paused'],
  [
    'a failure that came as a result',
    { args: { path: 'a' }, result: { error: 'File not found: a' } },
    'failed: Failed',
  ],
  ['a failure of another program', { result: { isError: true, content: [] } }, 'failed: Failed'],
  [
    'a success that has a word to say',
    { args: { path: 'a' }, result: { success: true, error: 'none' } },
    'succeeded: a',
  ],
  ['a long subject', { args: { query: 'a'.repeat(57) } }, `succeeded: ${'a'.repeat(55)}…`],
  ['a subject that just fits', { args: { query: 'a'.repeat(56) } }, `succeeded: ${'a'.repeat(56)}`],
  ['a long path', { args: { file_path: `/${'a'.repeat(60)}/cart.ts` } }, `succeeded: …${'a'.repeat(47)}/cart.ts`],
  [
    'a file that is handed over',
    { toolName: 'create_download', result: { file_path: '/data/a/b.csv' } },
    'succeeded: b.csv',
  ],
  [
    'what is remembered',
    { toolName: 'save_memory', args: { content: 'Likes tea' }, result: { message: 'Memory saved with id m1.' } },
    'succeeded: Likes tea',
  ],
  ['a call without a subject', { args: { path: ' ' }, result: { content: 'Done so' } }, 'succeeded: Done so'],
  ['a call that says nothing', {}, 'succeeded: Completed'],
])('%s reads as what it is', (_, call, expected) => {
  // The row comes last, so that its fields replace the defaults.
  const part: MessageToolCallPart = { type: 'tool-call', toolCallId: '1', toolName: 'tool', state: 'result', ...call }
  // Of the tool names used here, only user_exec and run_command match. For the others
  // commandResult stays undefined, and getStepOutcome reads the result of the part itself.
  const isCommand = /exec|run/.test(part.toolName)
  const step = { part, commandResult: isCommand ? parseCommandExecutionResult(part.result) : undefined }
  const outcome = getStepOutcome(step, false)
  expect(`${outcome}: ${getStepSummary(step, outcome, translate)}`).toBe(expected)
})
