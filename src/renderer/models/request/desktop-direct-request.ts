// Requests that the main process makes for the page, past the browser's rules. In a plain browser these hold.
import type { Bridge } from '../../../bridge/bridge'
import { createAbortError } from '../../../shared/requests/abort-error'
import { DESKTOP_DIRECT_REQUEST_CHANNELS as channels } from '../../../shared/requests/direct-request'
import { serializeRequestBody } from './request-body'

interface DirectRequestOptions {
  url: string
  method: string
  headers: Record<string, string>
  body?: RequestInit['body']
  redirect?: 'follow' | 'manual'
  signal?: AbortSignal
}

/** The answer's body is fetched piece by piece, as fast as it is read. Every way out ends the request over there. */
export async function desktopDirectRequest(
  bridge: Pick<Bridge, 'invoke' | 'hasMainProcess'>,
  { url, method, headers, body, redirect, signal }: DirectRequestOptions,
): Promise<Response> {
  if (!bridge.hasMainProcess) return fetch(url, { method, headers, body, redirect, signal })
  const request = {
    requestId: crypto.randomUUID(),
    url,
    method,
    headers,
    redirect,
    body: await serializeRequestBody(body),
  }
  if (signal?.aborted) throw createAbortError()

  let answer: ReadableStreamDefaultController<Uint8Array> | undefined
  const finish = () => signal?.removeEventListener('abort', stop)
  const leave = () => {
    finish()
    bridge.invoke(channels.cancel, request.requestId).catch(() => {}) // It may have ended on its own.
  }
  const stop = () => {
    leave()
    answer?.error(createAbortError())
  }
  signal?.addEventListener('abort', stop, { once: true })

  try {
    const { hasBody, status, headers } = await bridge.invoke(channels.start, request)
    if (signal?.aborted) throw createAbortError()
    if (!hasBody) finish()
    return new Response(hasBody ? createBody() : null, { status, headers })
  } catch (error) {
    if (signal?.aborted) throw createAbortError()
    leave()
    throw error
  }

  function createBody(): ReadableStream<Uint8Array> {
    return new ReadableStream(
      {
        start(controller) {
          answer = controller
        },
        async pull(controller) {
          try {
            const piece = await bridge.invoke(channels.read, request.requestId)
            if (signal?.aborted) return // The answer has already failed.
            if (!piece.done) return controller.enqueue(piece.chunk)
            finish()
            controller.close()
          } catch (error) {
            if (signal?.aborted) return
            leave()
            controller.error(error)
          }
        },
        cancel: leave,
      },
      // One piece at a time, and none before it is asked for.
      { highWaterMark: 0 },
    )
  }
}
