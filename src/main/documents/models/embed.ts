import { setTimeout as wait } from 'node:timers/promises'
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import { chunk, sortBy } from 'es-toolkit'
import { NetworkError } from '../../../shared/errors/errors'
import { getLogger } from '../../logging/logger'

const EMBEDDING_MAX_RETRIES = 2
const EMBEDDING_RETRY_DELAY_MS = 1000
const DEFAULT_EMBEDDING_BATCH_TIMEOUT_MS = 60_000

const log = getLogger('embeddings')

export class EmbeddingTimeoutError extends Error {
  override name = 'SessionAttachmentEmbeddingTimeoutError'

  constructor(limit: number) {
    super(`Embedding request timed out after ${limit / 1000} seconds`)
  }
}

interface EmbedOptions {
  signal?: AbortSignal
  maxRetries?: number
  /** For all attempts and the pauses between them. */
  timeoutMs?: number
}

/** One vector for each text. Tries again when the service may answer a little later. */
export async function embedManyWithRetry(
  model: EmbeddingModelV4,
  texts: readonly string[],
  { signal, maxRetries = EMBEDDING_MAX_RETRIES, timeoutMs = DEFAULT_EMBEDDING_BATCH_TIMEOUT_MS }: EmbedOptions = {},
): Promise<number[][]> {
  const deadline = Date.now() + timeoutMs
  const limit = AbortSignal.timeout(timeoutMs)
  const stop = signal ? AbortSignal.any([signal, limit]) : limit
  for (let failures = 1; ; failures++) {
    try {
      return await embed(model, texts, stop)
    } catch (error) {
      signal?.throwIfAborted()
      const pause = failures * EMBEDDING_RETRY_DELAY_MS
      if (limit.aborted) throw new EmbeddingTimeoutError(timeoutMs)
      if (failures > maxRetries || !isTransientEmbeddingError(error)) throw error
      if (Date.now() + pause >= deadline) throw new EmbeddingTimeoutError(timeoutMs)
      const { message } = error as Error
      log.warn(`Retrying embedding batch after transient error (attempt ${failures}/${maxRetries}): ${message}`)
      await wait(pause, undefined, { signal })
    }
  }
}

/** The vector of a question. People wait for the answer, so a service that fails is asked only once more. */
export async function embedQuestion(model: EmbeddingModelV4, question: string): Promise<number[]> {
  const [vector = []] = await embedManyWithRetry(model, [question], { maxRetries: 1 })
  return vector
}

/** Some services refuse more, and each in words of its own. */
const FEW_TEXTS = 10
const takesFewTexts = new WeakSet<EmbeddingModelV4>()

async function embed(model: EmbeddingModelV4, texts: readonly string[], signal: AbortSignal): Promise<number[][]> {
  if (texts.length <= FEW_TEXTS) return embedAtOnce(model, texts, signal)
  if (!takesFewTexts.has(model)) {
    try {
      return await embedAtOnce(model, texts, signal)
    } catch (error) {
      if (!isStatus(error, status => status === 400 || status === 413 || status === 422)) throw error
    }
  }
  const vectors: number[][] = []
  for (const some of chunk(texts, FEW_TEXTS)) vectors.push(...(await embedAtOnce(model, some, signal)))
  takesFewTexts.add(model)
  return vectors
}

async function embedAtOnce(
  model: EmbeddingModelV4,
  texts: readonly string[],
  abortSignal: AbortSignal,
): Promise<number[][]> {
  const { embedMany, InvalidResponseDataError } = await import('ai')
  const { embeddings, responses = [] } = await embedMany({
    model,
    values: [...texts],
    maxRetries: 0,
    abortSignal,
  }).catch(error => {
    if (!InvalidResponseDataError.isInstance(error) || !Array.isArray(error.data)) throw error
    throw new Error(`Embedding batch failed: expected ${texts.length}, got ${error.data.length}`)
  })
  if (embeddings.some(({ length }) => !length)) throw new Error('Embedding provider returned an empty vector')
  if (!embeddings.every(isComparable)) throw new Error('The embedding model gave a vector without a direction')
  // They come in the order of the answer, which some services don't keep.
  let start = 0
  const places = responses.flatMap(response => {
    const entries = readEntries(response?.body)
    const ofAnswer = entries.map((entry, place) => start + (typeof entry?.index === 'number' ? entry.index : place))
    start += entries.length
    return ofAnswer
  })
  if (places.length !== embeddings.length) return embeddings
  return sortBy(
    embeddings.map((vector, index) => ({ vector, place: places[index] ?? 0 })),
    ['place'],
  ).map(({ vector }) => vector)
}

/** Databases take the length of a vector in 32 bits. Without one that is more than zero no search would find its text. */
function isComparable(vector: readonly number[]): boolean {
  const length = Math.fround(vector.reduce((sum, value) => sum + value * value, 0))
  return length > 0 && length < Number.POSITIVE_INFINITY
}

function readEntries(body: unknown): ({ index?: unknown } | null)[] {
  const data = typeof body === 'object' && body !== null && 'data' in body ? body.data : []
  return Array.isArray(data) ? data : []
}

/** Whether the same request may succeed a little later. */
export function isTransientEmbeddingError(error: unknown): boolean {
  // A connection that is lost while the answer comes has the good status of its beginning.
  if (error instanceof NetworkError || (error instanceof Error && error.cause instanceof NetworkError)) return true
  return isStatus(error, status => status === 429 || (status >= 500 && status <= 599))
}

function isStatus(error: unknown, fits: (status: number) => boolean): boolean {
  return typeof error === 'object' && error !== null && 'statusCode' in error && fits(Number(error.statusCode))
}
