import type { LanguageModelV4, LanguageModelV4StreamPart, LanguageModelV4StreamResult } from '@ai-sdk/provider'
import { wrapLanguageModel } from 'ai'
import { RETRY_CONFIG } from '../generation/retry-config'
import { isRetryableStatusError } from './provider-errors'

/** The attempt that comes next, and why. */
interface Retry {
  attempt: number
  maxAttempts: number
  error: unknown
}

/** Asks again after a passing failure, as long as nothing of the reply has arrived. */
export function withRetries(model: LanguageModelV4, onRetry: (retry: Retry) => void): LanguageModelV4 {
  return wrapLanguageModel({
    model,
    middleware: {
      specificationVersion: 'v4',
      wrapGenerate: ({ doGenerate, params }) => retry(doGenerate, onRetry, params.abortSignal),
      wrapStream: ({ doStream, params }) =>
        retry(async () => openStream(await doStream()), onRetry, params.abortSignal),
    },
  })
}

async function retry<T>(
  ask: () => PromiseLike<T>,
  onRetry: (retry: Retry) => void,
  signal: AbortSignal | undefined,
): Promise<T> {
  const { MAX_ATTEMPTS, INITIAL_DELAY_MS, BACKOFF_FACTOR } = RETRY_CONFIG
  let delay: number = INITIAL_DELAY_MS
  for (let attempt = 1; ; attempt++) {
    try {
      return await ask()
    } catch (error) {
      if (attempt === MAX_ATTEMPTS || signal?.aborted || !isRetryableStatusError(error)) throw error
      onRetry({ attempt: attempt + 1, maxAttempts: MAX_ATTEMPTS, error })
    }
    await wait(delay, signal)
    delay *= BACKOFF_FACTOR
  }
}

/** These say nothing yet: a reply that fails after them can be asked for again. */
const PRELUDE = new Set<LanguageModelV4StreamPart['type']>([
  'stream-start',
  'response-metadata',
  'raw',
  'text-start',
  'reasoning-start',
])

/** Reads up to the first part that says something, and throws it when it is a passing failure. */
async function openStream(result: LanguageModelV4StreamResult): Promise<LanguageModelV4StreamResult> {
  const reader = result.stream.getReader()
  const opening: LanguageModelV4StreamPart[] = []
  for (;;) {
    const { done, value } = await reader.read()
    if (done) break
    if (value.type === 'error' && isRetryableStatusError(value.error)) {
      reader.cancel().catch(() => {}) // The failure that counts is the one thrown here.
      throw value.error
    }
    opening.push(value)
    if (!PRELUDE.has(value.type)) break
  }
  const stream = new ReadableStream<LanguageModelV4StreamPart>({
    start(controller) {
      for (const part of opening) controller.enqueue(part)
    },
    async pull(controller) {
      const { done, value } = await reader.read()
      if (done) controller.close()
      else controller.enqueue(value)
    },
    cancel: reason => reader.cancel(reason),
  })
  return { ...result, stream }
}

function wait(milliseconds: number, signal: AbortSignal | undefined): Promise<void> {
  return new Promise((resolve, reject) => {
    const stop = () => {
      clearTimeout(timer)
      reject(signal?.reason)
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve()
    }, milliseconds)
    if (signal?.aborted) stop()
    else signal?.addEventListener('abort', stop, { once: true })
  })
}
