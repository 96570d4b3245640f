import { expect, test } from 'vitest'
import { ApiError } from '../../../../shared/errors/errors'
import type { ChatStreamPart } from '../../../../shared/models/call/model-call'
import type { MessageContentPart, MessageToolCallPart } from '../../../../shared/session/message'
import { ToolCallLimitPausedError } from '../../../core/pauses/tool-call-limit'
import { type ChunkResult, createInitialState, processStreamChunk, type StreamCallbacks } from './stream-chunks'

const callbacks: StreamCallbacks = {
  onFileReceived: async (mediaType, base64) => `${mediaType}:${base64}`,
  onLargeToolResult: async toolCallId => `full:${toolCallId}`,
}

/** Chunks as they come from a model, with only the fields that matter. */
async function fold(chunks: object[], parts: MessageContentPart[] = [], using = callbacks) {
  let state = createInitialState(parts)
  const results: ChunkResult[] = []
  for (const chunk of chunks) {
    const result = await processStreamChunk(chunk as ChatStreamPart, state, using)
    state = result.state
    results.push(result)
  }
  return { parts: state.contentParts, state, results }
}

const text = (value: string) => ({ type: 'text-delta', text: value })
const reasoning = (value: string) => ({ type: 'reasoning-delta', text: value })
const call = (toolCallId: string, toolName = 'look') => ({ type: 'tool-call', toolCallId, toolName, input: { at: 1 } })
const result = (toolCallId: string, output: unknown) => ({ type: 'tool-result', toolCallId, output })
const failure = (toolCallId: string, error: unknown) => ({
  type: 'tool-error',
  toolCallId,
  toolName: 'look',
  input: {},
  error,
})
const callOf = (parts: MessageContentPart[], index = 0) => parts[index] as MessageToolCallPart

test('parts stand in the order in which the model wrote them', async () => {
  const { parts } = await fold([text('A'), text('B'), reasoning('C'), text('D'), call('1'), text('E')])
  expect(parts).toMatchObject([
    { type: 'text', text: 'AB' },
    { type: 'reasoning', text: 'C', duration: expect.any(Number) },
    { type: 'text', text: 'D' },
    { type: 'tool-call', state: 'call', args: { at: 1 }, stepIndex: 0, startTime: expect.any(Number) },
    { type: 'text', text: 'E' },
  ])
})

test('blank reasoning shows only when real reasoning follows, and a signature is kept without any', async () => {
  expect((await fold([reasoning(' \n'), reasoning('x')])).parts).toMatchObject([{ type: 'reasoning', text: ' \nx' }])
  expect((await fold([reasoning(' \n'), text('x')])).parts).toEqual([{ type: 'text', text: 'x' }])
  const signed = { type: 'reasoning-end', providerMetadata: { anthropic: { signature: 's', other: 1 } } }
  expect((await fold([signed])).parts).toMatchObject([
    { type: 'reasoning', text: '', protocolOnly: true, providerMetadata: { anthropic: { signature: 's' } } },
  ])
})

test('a result belongs to the latest call with its id, and a picture in it is told apart', async () => {
  const { parts } = await fold([
    call('1'),
    result('1', 'first'),
    { type: 'finish-step' },
    call('1'),
    result('1', { image_storage_key: 'k', media_type: 'image/png', ok: true }),
    result('unknown', 'dropped'),
  ])
  expect(parts).toMatchObject([
    { state: 'result', result: 'first', stepIndex: 0 },
    { state: 'result', result: { ok: true }, resultImageStorageKey: 'k', stepIndex: 1 },
  ])
  expect(callOf(parts, 1).result).not.toHaveProperty('image_storage_key')
})

test('only results over 30,000 characters are stored apart, and stay whole when that fails', async () => {
  const limit = 'x'.repeat(30_000)
  const { parts } = await fold([call('1'), result('1', limit), call('2'), result('2', `${limit}x`)])
  expect(callOf(parts, 0)).toMatchObject({ result: limit })
  expect(callOf(parts, 1)).toMatchObject({ result: limit.slice(0, 1500), resultStorageKey: 'full:2' })

  const full = { ...callbacks, onLargeToolResult: () => Promise.reject(new Error('full')) }
  expect(callOf((await fold([call('2'), result('2', `${limit}x`)], [], full)).parts).result).toBe(`${limit}x`)
})

test('a failed call tells why, a pause leaves it open', async () => {
  const error = new ApiError('gone')
  const failed = await fold([call('1'), failure('1', error), failure('2', { reason: 'odd' })])
  expect(failed.parts).toMatchObject([
    { state: 'error', duration: expect.any(Number), result: { error: 'API Error: gone', errorCode: 10001 } },
    { state: 'error', result: { error: '{"reason":"odd"}' } },
  ])
  expect(callOf(failed.parts, 1).startTime).toBeUndefined()

  const pause = new ToolCallLimitPausedError('1', 'look', 25)
  const paused = await fold([call('1'), failure('1', pause)])
  expect(callOf(paused.parts).state).toBe('call')
  expect(paused.results.at(-1)?.persistentToolCallPause).toBe(pause)
})

test('pictures are stored, other files are left out', async () => {
  const file = (mediaType: string) => ({ type: 'file', file: { mediaType, base64: 'QQ' } })
  const { parts } = await fold([text('A'), file('application/pdf'), text('B'), file('image/png'), text('C')])
  expect(parts).toMatchObject([{ text: 'AB' }, { storageKey: 'image/png:QQ' }, { text: 'C' }])
})

test('the status of a tool input goes with its call, not with another one', async () => {
  const start = (id: string) => ({ type: 'tool-input-start', id, toolName: 'look' })
  const { results } = await fold([start('1'), call('1'), start('2'), call('3')])
  expect(results.map(({ statusChunk, clearStatus }) => statusChunk?.status ?? clearStatus)).toEqual([
    { type: 'preparing_tool_call', toolName: 'look' },
    true,
    { type: 'preparing_tool_call', toolName: 'look' },
    false,
  ])
})

test('a continued reply goes on counting its steps', () => {
  const part = (stepIndex: number): MessageContentPart => ({
    type: 'tool-call',
    state: 'result',
    toolCallId: `${stepIndex}`,
    toolName: 'look',
    stepIndex,
  })
  expect(createInitialState([part(0), part(2), { type: 'text', text: '' }]).stepIndex).toBe(3)
  expect(createInitialState().stepIndex).toBe(0)
})
