/*
 * Checks that an error sent as data of a successful Gemini answer fails the stream, and that
 * everything else passes untouched. All tests go through one reader that returns the text received
 * so far together with the error that ended it, if any.
 */
import { expect, test } from 'vitest'
import { ApiError, MidStreamApiError } from '../../errors/errors'
import { maybeWrapGeminiErrorResponse } from './gemini'

const url = 'https://a.example/v1beta/models/gemini-3-pro:streamGenerateContent?alt=sse'
/**
 * The escaped quotes keep the word from looking like an error field.
 */
const words = 'data: {"candidates":[{"text":"an \\"error\\" in words"}]}\n\n'

/** Reads to the end: what arrived, and what ended it. */
async function read(text: string) {
  const response = maybeWrapGeminiErrorResponse(
    url,
    new Response(text, { headers: { 'content-type': 'text/event-stream' } }),
  )
  let received = ''
  try {
    const decoder = new TextDecoder()
    for await (const chunk of response.body ?? []) received += decoder.decode(chunk)
  } catch (error) {
    return { received, error }
  }
  return { received }
}

test('an error in place of the answer fails the stream with its own message and status', async () => {
  const body = '{"error":{"code":429,"message":"Quota exceeded"}}'
  // Nothing was delivered before the error, so it is an ordinary API error, not one in mid-stream.
  // Its body is the data alone, without "data: " and line ends.
  const { error } = await read(`data: ${body}\r\n\r\n`)
  expect(error).toBeInstanceOf(ApiError)
  expect(error).not.toBeInstanceOf(MidStreamApiError)
  expect(error).toMatchObject({ message: 'API Error: Quota exceeded', statusCode: 429, responseBody: body })
})

test('an error in the middle keeps what had arrived, even from the same packet', async () => {
  // The code is a text here, not a number, so the status falls back to 503; the missing message
  // gets the general one. The words after the error are never delivered.
  const { received, error } = await read(`${words}data: {"error":{"code":"429"}}\n\n${words}`)
  expect(received).toBe(words)
  expect(error).toBeInstanceOf(MidStreamApiError)
  expect(error).toMatchObject({
    message: 'API Error: Upstream Google Generative AI stream error',
    statusCode: 503,
  })
})

test('an error that no blank line ends is seen too', async () => {
  expect((await read('{"error":{"message":"No such model"}}')).error).toBeInstanceOf(ApiError)
})

test('an ordinary stream passes unchanged', async () => {
  const text = `${words}: ping\n\ndata: {"error":null}\n\ndata: not JSON "error"\n\ndata: [DONE]`
  expect(await read(text)).toEqual({ received: text })
})
