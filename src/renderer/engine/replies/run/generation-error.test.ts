/*
 * Checks what `handleGenerationError` leaves on a failed reply and what it hands to the error
 * reports. The first table compares the returned message for several kinds of error. The later
 * tests put an array in place of the log sink, call the handler and look in the captured line for
 * the names that were told.
 */
import { expect, test } from 'vitest'
import { ApiError, NetworkError, OCRError } from '../../../../shared/errors/errors'
import type { Message } from '../../../../shared/session/message'
import { setLogSink } from '../../../platform/logging/logger'
import { handleGenerationError } from './generation-error'

/**
 * Still generating, with a status and half a text, so a case can see the first two reset while the
 * text stays.
 */
const reply: Message = {
  id: 'reply',
  role: 'assistant',
  generating: true,
  status: [{ type: 'sending_file' }],
  contentParts: [{ type: 'text', text: 'Half' }],
}

// In the picture case the session says claude, yet the result names gemini: the reader's own code
// 10006 stays outside and the network failure's 10002 becomes `causeErrorCode`.
test.each<[string, unknown, object]>([
  [
    'a service that refuses',
    new ApiError('Too many', '{"a":1}', 429, 'id-1'),
    {
      errorCode: 10001,
      errorExtra: { aiProvider: 'claude', httpStatusCode: 429, responseBody: '{"a":1}', requestId: 'id-1' },
    },
  ],
  [
    'a service that can not be reached',
    new NetworkError('lost', 'https://a.test'),
    { errorCode: 10002, errorExtra: { aiProvider: 'claude', host: 'https://a.test' } },
  ],
  [
    'the model that reads pictures',
    new OCRError('gemini', new NetworkError('lost', 'https://b.test')),
    { errorCode: 10006, errorExtra: { aiProvider: 'gemini', causeErrorCode: 10002, host: 'https://b.test' } },
  ],
  ['a bare text', 'odd', { error: 'odd', errorCode: undefined, errorExtra: { aiProvider: 'claude' } }],
])('a reply tells of %s and keeps its text', (_, error, expected) => {
  const failed = handleGenerationError(error, reply, { provider: 'claude' })
  expect(failed).toMatchObject({ generating: false, status: [], contentParts: reply.contentParts, ...expected })
})

// The server part of a tool name must not be told: `mcp__home__look` becomes `mcp__look`. The long
// name has no second separator to cut at, so just `mcp` is left.
test.each([
  ['that waited', { type: 'tool_call_limit', maxToolCalls: 25 }, 'tool_pause_continue', 'mcp__home__look', 'mcp__look'],
  ['of a broken reply', undefined, 'tool_retry', 'mcp__ann__home__look', 'mcp__look'],
  [
    'of a server with a long name',
    undefined,
    'tool_retry',
    'mcp__letters_of_ann_smith_to_her_doctor_in_oslo_and_to_t_6081c678',
    'mcp',
  ],
  ['of the program', undefined, 'tool_retry', 'read_file', 'read_file'],
] as const)(
  'a call %s that can not run again is reported without its server',
  (_, pauseReason, operation, toolName, told) => {
    const reports: string[] = []
    // Nothing is awaited in this test, so the line has to reach the sink while the handler runs.
    setLogSink(async (_, line) => void reports.push(line))
    const call = { type: 'tool-call', state: 'call', toolCallId: 'a', toolName, pauseReason } as const
    handleGenerationError(new Error('No tools'), reply, {}, { toolCalls: { parts: [call] } })
    setLogSink(undefined)
    expect(reports).toHaveLength(1)
    expect(reports[0]).toContain(`agent-mode, ${operation} `)
    expect(reports[0]).toContain(`"tool_name":"${told}"`)
  },
)

test.each([
  ['claude', 'claude'],
  ['home-of-ann', 'custom'],
])('a failure of the provider %s is reported as one of %s', (provider, told) => {
  const reports: string[] = []
  setLogSink(async (_, line) => void reports.push(line))
  handleGenerationError(new Error('Odd'), reply, { provider })
  setLogSink(undefined)
  expect(reports[0]).toContain(`"provider":"${told}"`)
})
