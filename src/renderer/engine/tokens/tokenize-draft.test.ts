/*
 * Tests how DraftTokenizer schedules requests, using a scripted worker and fake timers. Each test
 * starts some counts, looks at which texts have reached the worker, and then answers, fails or
 * lets time pass by hand. Since the worker logs what it gets in order, the tests can tell a
 * request that waits from one that was sent.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TokenizerReply, TokenizerRequest } from './draft-tokenizer'
import { DraftTokenizer, type TokenizerWorker } from './tokenize-draft'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Answers when the test says so. A text counts as many tokens as it has characters. */
class ScriptedWorker extends EventTarget implements TokenizerWorker {
  /**
   * All texts in the order they were sent, across requests. What still waits in the tokenizer does
   * not show up here.
   */
  readonly texts: string[] = []
  readonly requests: TokenizerRequest[] = []
  isEnded = false

  postMessage(request: TokenizerRequest) {
    this.requests.push(request)
    this.texts.push(...request.texts)
  }

  answer(text: string, reply: Partial<TokenizerReply> = { tokens: [text.length] }) {
    // The last match, in case the same text was sent more than once. The text must have been sent
    // already, or there is no id to answer with.
    const { id } = this.requests.findLast(request => request.texts.includes(text))!
    // Listeners run before this returns, so a test can check right away what was sent next.
    this.dispatchEvent(new MessageEvent('message', { data: { id, ...reply } }))
  }

  terminate() {
    this.isEnded = true
  }
}

function start() {
  const workers: ScriptedWorker[] = []
  const tokenizer = new DraftTokenizer(() => {
    const worker = new ScriptedWorker()
    // The length of this list tells how often a worker had to be created.
    workers.push(worker)
    return worker
  })
  const abort = new AbortController()
  const count = async (text: string, signal = abort.signal) => (await tokenizer.count([text], 'default', signal))[0]
  const countLater = async (text: string) =>
    (await tokenizer.count([text], 'default', abort.signal, { lowPriority: true }))[0]
  return { workers, count, countLater }
}

test('what people wait for interrupts other work, which then goes on', async () => {
  const { workers, count, countLater } = start()
  const later = [countLater('low'), countLater('lower')]
  const [first, second] = [count('draft'), count('another')]
  const [worker] = workers
  // The low count had begun before the draft came, and the draft is sent without waiting for it.
  // "lower" and "another" each wait for the one ahead of them.
  expect(worker!.texts).toEqual(['low', 'draft'])
  worker!.answer('draft')
  expect(await first).toBe(5)
  expect(worker!.texts).toEqual(['low', 'draft', 'another'])
  worker!.answer('another')
  expect(await second).toBe(7)
  // "lower" is still held back, because "low" has no answer yet.
  expect(worker!.texts).toHaveLength(3)
  worker!.answer('low')
  // This works only if the answer to "low" has just sent "lower".
  worker!.answer('lower')
  expect(await Promise.all(later)).toEqual([3, 5])
  expect(workers).toHaveLength(1)
})

test('who gives up hears so at once; the worker still ends what it has begun', async () => {
  const { workers, count } = start()
  const [active, waiting] = [new AbortController(), new AbortController()]
  const results = [count('active', active.signal), count('waiting', waiting.signal), count('last')]
  active.abort()
  waiting.abort()
  const aborted = { name: 'AbortError', message: 'Draft tokenization aborted' }
  await expect(results[0]).rejects.toMatchObject(aborted)
  await expect(results[1]).rejects.toMatchObject(aborted)
  await expect(count('too late', active.signal)).rejects.toMatchObject(aborted)
  // "active" was already with the worker and still holds its place, so "last" has to wait.
  // "waiting" was given up before its turn and never gets there.
  expect(workers[0]!.texts).toEqual(['active'])
  workers[0]!.answer('active')
  expect(workers[0]!.texts).toEqual(['active', 'last'])
  workers[0]!.answer('last')
  expect(await results[2]).toBe(4)
})

// The last value says whether the worker is replaced. Silence or a breakdown costs the worker its
// place; an error in a reply concerns one request only, and the worker stays.
test.each<[string, string, (worker: ScriptedWorker) => void, boolean]>([
  ['is silent', 'Draft tokenization worker timed out', () => vi.advanceTimersByTime(20_000), true],
  ['breaks down', 'Draft tokenization worker failed', worker => worker.dispatchEvent(new Event('error')), true],
  ["can't count it", 'no tokens', worker => worker.answer('draft', { error: 'no tokens' }), false],
])('when the worker %s, one count fails and the others go on', async (_, message, fail, isReplaced) => {
  const { workers, count, countLater } = start()
  const later = countLater('low')
  const failing = count('draft')
  const next = count('next')
  const [first] = workers
  fail(first!)
  await expect(failing).rejects.toThrow(message)
  expect([workers.length, first!.isEnded]).toEqual(isReplaced ? [2, true] : [1, false])
  const worker = workers.at(-1)!
  worker.answer('next')
  expect(await next).toBe(4)
  // "low" was under way in the first worker. After a replacement the new one must have been sent
  // it again, or there would be no request to answer here.
  worker.answer('low')
  expect(await later).toBe(3)
  // With everything answered, no timer may be left that would end the worker and create another.
  vi.advanceTimersByTime(60_000)
  expect(workers).toHaveLength(isReplaced ? 2 : 1)
})

test('without a worker a count fails, and the next one tries again', async () => {
  const createWorker = vi.fn<() => TokenizerWorker>(() => {
    throw new Error('no more workers')
  })
  const tokenizer = new DraftTokenizer(createWorker)
  const { signal } = new AbortController()
  await expect(tokenizer.count(['a'], 'default', signal)).rejects.toThrow('no more workers')
  await expect(tokenizer.count(['a'], 'default', signal)).rejects.toThrow('no more workers')
  // A failed start is not remembered: the second count tries to create a worker anew.
  expect(createWorker).toHaveBeenCalledTimes(2)
})
