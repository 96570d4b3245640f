import type { TokenizerReply, TokenizerRequest } from './draft-tokenizer'
import type { TokenizerType } from './tokenizer-type'

/** For one count. */
const DRAFT_TOKENIZATION_WORKER_TIMEOUT_MS = 20_000

interface Count {
  request: TokenizerRequest
  lowPriority: boolean
  done(tokens: number[]): void
  fail(error: Error): void
}

interface CountOptions {
  /** For work that nobody watches. */
  lowPriority?: boolean
}

export type TokenizerWorker = Pick<Worker, 'postMessage' | 'addEventListener' | 'terminate'>

/** The exact count of a text, made beside the page. */
export async function tokenizeDraftOffMainThread(
  text: string,
  tokenizerType: TokenizerType,
  signal: AbortSignal,
  options?: CountOptions,
): Promise<number> {
  const [tokens = 0] = await tokenizeTextsOffMainThread([text], tokenizerType, signal, options)
  return tokens
}

/** The same for many texts, which must be short together: they share one time limit. */
export function tokenizeTextsOffMainThread(
  texts: readonly string[],
  tokenizerType: TokenizerType,
  signal: AbortSignal,
  options?: CountOptions,
): Promise<number[]> {
  return draftTokenizer.count(texts, tokenizerType, signal, options)
}

/**
 * Hands the worker one request at a time, so that a time limit hits the right one. Only a count of low priority is
 * interrupted, by one that people wait for.
 */
export class DraftTokenizer {
  private worker: TokenizerWorker | undefined
  private timer: ReturnType<typeof setTimeout> | undefined
  private lastId = 0
  /** Those of low priority last. */
  private waiting: Count[] = []
  /** What the worker has: the last one is being counted, and one below it is interrupted. */
  private started: Count[] = []

  constructor(private readonly startWorker: () => TokenizerWorker) {}

  count(
    texts: readonly string[],
    tokenizerType: TokenizerType,
    signal: AbortSignal,
    { lowPriority = false }: CountOptions = {},
  ): Promise<number[]> {
    return new Promise((resolve, reject) => {
      const abort = () => {
        this.waiting = this.waiting.filter(other => other !== count)
        reject(new DOMException('Draft tokenization aborted', 'AbortError'))
      }
      const stopListening = () => signal.removeEventListener('abort', abort)
      const count: Count = {
        request: { id: ++this.lastId, texts, tokenizerType },
        lowPriority,
        done(tokens) {
          stopListening()
          resolve(tokens)
        },
        fail(error) {
          stopListening()
          reject(error)
        },
      }
      if (signal.aborted) return abort()
      signal.addEventListener('abort', abort, { once: true })
      this.waiting = lowPriority ? [...this.waiting, count] : insertBeforeLowPriority(this.waiting, count)
      this.startNext()
    })
  }

  private startNext(): void {
    const current = this.started.at(-1)
    const [next] = this.waiting
    if (!next || (current && !(current.lowPriority && !next.lowPriority))) return
    this.waiting.shift()
    try {
      this.worker ??= this.createWorker()
      this.worker.postMessage(next.request)
      this.started.push(next)
      this.limitTime()
    } catch (error) {
      next.fail(error instanceof Error ? error : new Error(String(error)))
      this.startNext()
    }
  }

  private createWorker(): TokenizerWorker {
    const worker = this.startWorker()
    worker.addEventListener('message', ({ data }: MessageEvent<TokenizerReply>) => this.finish(data))
    worker.addEventListener('error', ({ message }) => this.reset(message || 'Draft tokenization worker failed'))
    return worker
  }

  private finish(reply: TokenizerReply): void {
    const count = this.started.find(({ request }) => request.id === reply.id)
    if (!count) return
    this.started = this.started.filter(other => other !== count)
    this.limitTime()
    if ('tokens' in reply) count.done(reply.tokens)
    else count.fail(new Error(reply.error))
    this.startNext()
  }

  /** Gives up what is being counted, and the worker with it. An interrupted count begins anew. */
  private reset(reason: string): void {
    const failed = this.started.pop()
    const interrupted = this.started
    this.started = []
    this.limitTime()
    this.worker?.terminate()
    this.worker = undefined
    for (const count of interrupted) this.waiting = insertBeforeLowPriority(this.waiting, count)
    failed?.fail(new Error(reason))
    this.startNext()
  }

  private limitTime(): void {
    clearTimeout(this.timer)
    if (this.started.length === 0) return
    this.timer = setTimeout(
      () => this.reset('Draft tokenization worker timed out'),
      DRAFT_TOKENIZATION_WORKER_TIMEOUT_MS,
    )
  }
}

function insertBeforeLowPriority(counts: readonly Count[], count: Count): Count[] {
  const index = counts.findIndex(({ lowPriority }) => lowPriority)
  return counts.toSpliced(index === -1 ? counts.length : index, 0, count)
}

const draftTokenizer = new DraftTokenizer(
  () => new Worker(new URL('./draft-tokenizer.ts', import.meta.url), { type: 'module', name: 'draft-tokenizer' }),
)
