// The SDK doesn't look at the end marker of a chat completion. But some services go on sending after it, and some name no
// finish reason before it: both look like a broken reply.
import { getSseEventData, watchFrames, withBody } from '../event-frames'

type Fetch = typeof globalThis.fetch

/** Ends streamed chat completions at their end marker. The address must still be the SDK's own. */
export function createOpenAIChatCompletionSseFetch(fetchFunction: Fetch = globalThis.fetch): Fetch {
  return async (url, init) => maybeWrapOpenAIChatCompletionSseResponse(url, init, await fetchFunction(url, init))
}

export function maybeWrapOpenAIChatCompletionSseResponse(
  url: string | URL | Request,
  init: RequestInit | undefined,
  response: Response,
): Response {
  if (!response.ok || !response.body || !isChatCompletionsUrl(url) || !hasStreamingRequestBody(init)) return response
  return withBody(response, wrapOpenAIChatCompletionSse(response.body))
}

export function wrapOpenAIChatCompletionSse(body: ReadableStream<Uint8Array>): ReadableStream<Uint8Array> {
  let isFinished = false
  return watchFrames(body, frame => {
    if (getSseEventData(frame) === '[DONE]') return isFinished ? '' : FINISH
    isFinished ||= /"finish_reason":\s*"/.test(frame)
    return undefined
  })
}

const FINISH = `data: ${JSON.stringify({ choices: [{ index: 0, delta: {}, finish_reason: 'stop' }] })}\n\n`

export function isChatCompletionsUrl(url: string | URL | Request): boolean {
  const text = url instanceof Request ? url.url : String(url)
  const path = URL.canParse(text) ? new URL(text).pathname : text.replace(/[?#].*$/s, '')
  return path.replace(/\/+$/, '').endsWith('/chat/completions')
}

export function hasStreamingRequestBody(init: RequestInit | undefined): boolean {
  if (typeof init?.body !== 'string') return false
  // The SDK writes the field last. To parse a conversation full of pictures takes longer than a frame.
  if (/"stream":true(?:,"stream_options":{[^{}]*})?}$/.test(init.body.slice(-200))) return true
  try {
    return JSON.parse(init.body)?.stream === true
  } catch {
    // A body that is no JSON is none of the SDK's chat requests.
    return false
  }
}
