/*
 * Checks that a streamed chat completion ends at its end marker, whatever the service does
 * afterwards, and that only fitting requests are treated so. The first tests feed the wrapper with
 * hand-made bodies that record whether they were cancelled. The table at the end goes through the
 * wrapped fetch, where address, request body and status decide.
 */
import { expect, test } from 'vitest'
import { createOpenAIChatCompletionSseFetch, wrapOpenAIChatCompletionSse } from './chat-completions-stream'

const bytes = new TextEncoder()

/** A body that arrives in pieces of the given size; `open` leaves the connection open at its end. */
function createBody(text: string, size: number, { open = false } = {}) {
  const data = bytes.encode(text)
  let position = 0
  const state = { cancelled: false }
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      // A slice beyond the end is just shorter, so the last piece needs no care.
      if (position < data.length) controller.enqueue(data.slice(position, position + size))
      else if (!open) controller.close()
      position += size
    },
    cancel() {
      state.cancelled = true
    },
  })
  return { body, state }
}

test.each([1, 2, 3, 5, 1000])('a stream ends at its end marker, also in pieces of %d bytes', async size => {
  // The pieces of one byte split the umlaut, the emoji and the line ends. The quoted "[DONE]" is
  // ordinary data and must pass.
  const frames = 'data: {"text":"Größe 😀","finish_reason":"stop"}\r\n\r\n: a comment\n\nevent: x\ndata: "[DONE]"\n\n'
  const { body, state } = createBody(`${frames}data:[DONE]\r\n\r\ndata: {"cost":1}\n\n`, size, { open: true })
  // The source never closes, so this text only resolves if the wrapper ends the stream itself. A
  // finish reason came before the marker, so nothing is put in the marker's place.
  expect(await new Response(wrapOpenAIChatCompletionSse(body)).text()).toBe(frames)
  expect(state.cancelled).toBe(true)
})

test('a stream without an end marker comes whole, with what its last frame holds', async () => {
  // Of the two spaces only one belongs to the event format, so the data is " [DONE]" with a space
  // and no marker.
  const text = 'data: 1\n\ndata:  [DONE]\n\ndata: 2'
  expect(await new Response(wrapOpenAIChatCompletionSse(createBody(text, 4).body)).text()).toBe(text)
})

test('stopping to read reaches the service', async () => {
  const { body, state } = createBody('data: 1\n\n', 100, { open: true })
  const reader = wrapOpenAIChatCompletionSse(body).getReader()
  await reader.read()
  await reader.cancel()
  expect(state.cancelled).toBe(true)
})

// Only a top-level "stream" that is exactly true counts: the text 'true' and the one inside
// "tools" do not. With "temperature" behind it the quick look at the body's end fails, and parsing
// finds it.
test.each([
  ['https://a.example/v1/chat/completions', { stream: true }, 200, true],
  ['https://a.example/v1/chat/completions//?key=1', { stream: true }, 200, true],
  ['/relay/chat/completions?x=/y', { stream: true }, 200, true],
  ['https://a.example/v1/responses', { stream: true }, 200, false],
  ['https://a.example/v1/chat/completions', { stream: 'true' }, 200, false],
  ['https://a.example/v1/chat/completions', {}, 200, false],
  ['https://a.example/v1/chat/completions', { stream: true, stream_options: { include_usage: true } }, 200, true],
  ['https://a.example/v1/chat/completions', { stream: true, temperature: 1 }, 200, true],
  ['https://a.example/v1/chat/completions', { tools: [{ stream: true }] }, 200, false],
  ['https://a.example/v1/chat/completions', { stream: true }, 503, false],
])('%s with %j and status %d is cut: %s', async (url, body, status, cut) => {
  const words = 'data: {"finish_reason":"stop"}\n\n'
  const answer = async () => new Response(`${words}data: [DONE]\n\n`, { status, headers: { 'x-request-id': 'r1' } })
  const response = await createOpenAIChatCompletionSseFetch(answer)(url, { method: 'POST', body: JSON.stringify(body) })
  expect(await response.text()).toBe(cut ? words : `${words}data: [DONE]\n\n`)
  expect([response.status, response.headers.get('x-request-id')]).toEqual([status, 'r1'])
})
