/*
 * Tests embedding against a model object that answers from a script and records the texts of each
 * request. The vectors show whether the results are right, and the number and size of the requests
 * show whether a failure was retried, split up or given up. Retries wait in real time, so the
 * cases that need one take about a second.
 */
import { APICallError, type EmbeddingModelV4 } from '@ai-sdk/provider'
import { expect, test } from 'vitest'
import { NetworkError } from '../../../shared/errors/errors'
import { embedManyWithRetry, embedQuestion } from './embed'

type Answer = (texts: string[], signal?: AbortSignal) => unknown

/** A model that gives these answers one after the other, and the last one from then on. */
function answerWith(...answers: Answer[]) {
  // Filled before the answer is made, so failed requests count too.
  const asked: string[][] = []
  const doEmbed: EmbeddingModelV4['doEmbed'] = async ({ values, abortSignal }) => {
    asked.push(values)
    const answer = answers.length > 1 ? answers.shift() : answers[0]
    const data = (await answer?.(values, abortSignal)) as { index?: number; embedding: number[] }[]
    // The body repeats the data with its index, since that is where embedAtOnce reads the order
    // from.
    return { embeddings: data.map(({ embedding }) => embedding), warnings: [], response: { body: { data } } }
  }
  const model: EmbeddingModelV4 = {
    specificationVersion: 'v4',
    provider: 'test',
    modelId: 'test',
    maxEmbeddingsPerCall: 100,
    supportsParallelCalls: false,
    doEmbed,
  }
  return { model, asked }
}

/**
 * The first text gets [1], the second [2], so a vector tells which text it belongs to.
 */
const good: Answer = texts => texts.map((_, index) => ({ index, embedding: [index + 1] }))
const fail =
  (statusCode: number, cause?: unknown): Answer =>
  () => {
    throw new APICallError({ message: `${statusCode}`, url: '', requestBodyValues: {}, statusCode, cause })
  }

test('vectors belong to their texts, in whatever order they come', async () => {
  const { model } = answerWith(texts => (good(texts) as []).reverse())
  expect(await embedManyWithRetry(model, ['a', 'b', 'c'])).toEqual([[1], [2], [3]])
})

// The number is that of the requests expected: 2 when the failure is retried and then succeeds, 1
// when it is passed on at once. The lost connection has status 200, so its cause has to decide.
test.each([
  ['a busy service', fail(429), 2],
  ['a connection that is lost in the middle of the answer', fail(200, new NetworkError('lost', '')), 2],
  ['a refused request', fail(400), 1],
])('after %s', async (_, failure, requests) => {
  const { model, asked } = answerWith(failure, good)
  const done = embedManyWithRetry(model, ['a'])
  if (requests === 1) await expect(done).rejects.toThrow('400')
  else expect(await done).toEqual([[1]])
  expect(asked).toHaveLength(requests)
})

// The sum of squares is rounded to 32 bits: 1e30 gives 1e60, which becomes infinite, and 1e-30
// gives 1e-60, which becomes 0. Just the second vector is bad, yet the whole batch fails, and
// without a retry.
test.each([[[0, 0]], [[1, Number.NaN]], [[Number.POSITIVE_INFINITY]], [[1e30]], [[1e-30]]])(
  'a vector %j, to which nothing is near, is a failure',
  async embedding => {
    const { model, asked } = answerWith(() => [{ embedding: [1, 1] }, { embedding }])
    await expect(embedManyWithRetry(model, ['a', 'b'])).rejects.toThrow('without a direction')
    expect(asked).toHaveLength(1)
  },
)

test('a question survives a lost connection, but nobody waits for a service that is out of order', async () => {
  const lost: Answer = () => Promise.reject(new NetworkError('lost', ''))
  expect(await embedQuestion(answerWith(lost, good).model, 'a')).toEqual([1])
  const broken = answerWith(lost)
  await expect(embedQuestion(broken.model, 'a')).rejects.toThrow('lost')
  // The first attempt and one more; a batch of a file would get two retries.
  expect(broken.asked).toHaveLength(2)
})

test('a service without an answer is given up, and so is one that keeps failing', async () => {
  // Settles only when the signal aborts, so the time limit has to reach the model.
  const hang: Answer = (_, signal) =>
    new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
  const options = { timeoutMs: 500 }
  await expect(embedManyWithRetry(answerWith(hang).model, ['a'], options)).rejects.toThrow(
    'timed out after 0.5 seconds',
  )
  const busy = answerWith(fail(503))
  await expect(embedManyWithRetry(busy.model, ['a'], options)).rejects.toThrow('timed out')
  // The pause before a retry would be 1000 ms, beyond the limit of 500, so it is given up at once
  // instead of waiting in vain.
  expect(busy.asked).toHaveLength(1)
})

test('a service that takes fewer texts at once gets fewer', async () => {
  const { model, asked } = answerWith(texts => (texts.length > 10 ? fail(400)(texts) : good(texts)))
  const texts = Array.from({ length: 25 }, (_, index) => `${index}`)
  expect(await embedManyWithRetry(model, texts)).toHaveLength(25)
  expect(await embedManyWithRetry(model, texts)).toHaveLength(25)
  // The first call tries all 25, is refused and goes on with 10, 10 and 5. The second remembers
  // this for the same model object and leaves out the large attempt.
  expect(asked.map(({ length }) => length)).toEqual([25, 10, 10, 5, 10, 10, 5])
})
