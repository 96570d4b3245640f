import { isCredentialKey } from '../crash-reports/sanitize'
import { ApiError, BaseError, NetworkError } from '../errors/errors'
import { NOT_SENT } from '../requests/direct-request'
import { withBody } from './event-frames'

/** A model may think for long before its first word. A connection that is silent for longer is given up. */
export const SILENCE_LIMIT_MS = 15 * 60_000

/** Pictures come as one line. Whatever is longer would only hold up everything else while it is put together. */
const LONGEST_LINE = 32 * 1024 * 1024
/** An answer in one piece may hold several pictures. */
const LONGEST_WHOLE = 4 * LONGEST_LINE

interface ConnectionOptions {
  url: string
  headers?: Readonly<Record<string, string>>
  signal?: AbortSignal
  silenceLimitMs?: number
}

/**
 * Sends one request and watches over its answer until that is read: a failed, lost or silent connection ends in a
 * `NetworkError`, a stop in an `AbortError`. `send` has to hand on what it is given.
 */
export async function openConnection(
  { url, headers = {}, signal, silenceLimitMs = SILENCE_LIMIT_MS }: ConnectionOptions,
  send: (init: { signal: AbortSignal; redirect: 'follow' | 'manual' }) => Promise<Response>,
): Promise<Response> {
  const connection = new AbortController()
  const origin = originOf(url)
  const stop = () => connection.abort(new DOMException('The request was stopped.', 'AbortError'))
  if (signal?.aborted) stop()
  else signal?.addEventListener('abort', stop, { once: true })
  const silence = watchSilence(silenceLimitMs, () => {
    connection.abort(new NetworkError('The service does not answer', origin))
  })
  const close = () => {
    silence.end()
    signal?.removeEventListener('abort', stop)
  }
  const fail = (error: unknown, message = describe(error)) => {
    close()
    if (connection.signal.aborted) return connection.signal.reason
    return error instanceof BaseError ? error : new NetworkError(message, origin, isUnsent(error))
  }

  let response: Response
  try {
    response = await send({ signal: connection.signal, redirect: hasKeyHeader(headers) ? 'manual' : 'follow' })
    if (isRedirect(response)) connection.abort(new ApiError(`${origin} sends its requests on to another address`))
    connection.signal.throwIfAborted()
  } catch (error) {
    throw fail(error)
  }
  if (!response.body) {
    close()
    return response
  }

  const reader = response.body.getReader()
  const line = new Line()
  const takeTurns = leaveTurns()
  let length = 0
  const isStream = !/json/i.test(response.headers.get('content-type') ?? '')
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        try {
          const { done, value } = await takeTurns(() => reader.read())
          silence.interrupt()
          if (!done) {
            length += value.length
            const isEndless = isStream ? line.add(value) > LONGEST_LINE : length > LONGEST_WHOLE
            if (isEndless) connection.abort(new ApiError(`${origin} sends an answer that can't be read: it has no end`))
          }
          connection.signal.throwIfAborted()
          if (!done) return controller.enqueue(value)
          close()
          controller.close()
        } catch (error) {
          controller.error(fail(error, 'The connection was lost before the answer was complete'))
        }
      },
      cancel(reason) {
        close()
        return reader.cancel(reason)
      },
    },
    // Nothing waits in a queue, since a failure would drop it.
    { highWaterMark: 0 },
  )
  return withBody(response, body)
}

/** In milliseconds, without a turn for anybody else. */
const LONGEST_TURN = 30

/**
 * An answer may come faster than it can be taken in, and then no click would ever be heard, not even one that stops it. So
 * after a while without a wait everything else has its turn.
 */
function leaveTurns() {
  let begun = performance.now()
  return async <Result>(read: () => Promise<Result>): Promise<Result> => {
    const asked = performance.now()
    if (asked - begun > LONGEST_TURN) {
      await new Promise(resolve => setTimeout(resolve))
      begun = performance.now()
    }
    const result = await read()
    if (performance.now() - asked > 1) begun = performance.now() // it had to be waited for
    return result
  }
}

/** The one that is being received. */
class Line {
  private length = 0

  add(piece: Uint8Array): number {
    const end = piece.lastIndexOf(10)
    this.length = end < 0 ? this.length + piece.length : piece.length - end - 1
    return this.length
  }
}

/** On the way to another origin a request loses its "Authorization" by itself, but no key that has its own header. */
function hasKeyHeader(headers: Readonly<Record<string, string>>): boolean {
  return Object.keys(headers).some(name => name.toLowerCase() !== 'authorization' && isCredentialKey(name))
}

/** A page learns only that there is a redirect, the main process also where it leads. */
function isRedirect({ type, status }: Response): boolean {
  return type === 'opaqueredirect' || (status >= 301 && status <= 308 && status !== 304)
}

/** One timer for many signs of life: each only notes its time. */
function watchSilence(limit: number, onLimit: () => void) {
  let lastSign = Date.now()
  let timer = setTimeout(check, limit)
  function check() {
    lastSign = Math.min(lastSign, Date.now()) // the clock may have been set back
    const rest = lastSign + limit - Date.now()
    if (rest <= 0) onLimit()
    else timer = setTimeout(check, rest)
  }
  return {
    interrupt: () => {
      lastSign = Date.now()
    },
    end: () => clearTimeout(timer),
  }
}

export function originOf(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : 'unknown'
}

const isUnsent = (error: unknown) => error instanceof Error && 'code' in error && error.code === NOT_SENT

/** Node says only "fetch failed" and keeps the reason in the cause. */
function describe(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  return error.cause instanceof Error && error.cause.message ? error.cause.message : error.message
}
