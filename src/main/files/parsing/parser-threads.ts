import { Worker } from 'node:worker_threads'
import { Semaphore } from 'es-toolkit'
import { createAbortError } from '../../../shared/requests/abort-error'
import { writeLine } from '../../logging/logger'

export type ThreadMessage = { line: Parameters<typeof writeLine> } | { text: string }

const AT_ONCE = 3
/** A document of 2,000 pages takes ten seconds. */
const TIME_LIMIT = 2 * 60 * 1000
const MEMORY_LIMIT = { maxOldGenerationSizeMb: 1024 }

/** Reads each file in a thread of its own, so that one that hangs or fills the memory harms nothing else. */
export class ParserThreads {
  private readonly places = new Semaphore(AT_ONCE)

  /** The signal ends the thread; the parse then fails with an `AbortError`. */
  async parse(path: string, signal: AbortSignal): Promise<string> {
    await this.places.acquire()
    try {
      return await readInThread(path, AbortSignal.any([signal, AbortSignal.timeout(TIME_LIMIT)]))
    } finally {
      this.places.release()
    }
  }
}

async function readInThread(path: string, signal: AbortSignal): Promise<string> {
  if (signal.aborted) throw createAbortError()
  const thread = new Worker(new URL('./parser-thread.js', import.meta.url), {
    workerData: path,
    resourceLimits: MEMORY_LIMIT,
  })
  try {
    return await new Promise<string>((resolve, reject) => {
      signal.addEventListener('abort', () => reject(signal.reason), { once: true })
      thread.on('error', reject)
      thread.on('exit', () => reject(new Error('The thread ended without a text')))
      thread.on('message', (message: ThreadMessage) => {
        if ('line' in message) writeLine(...message.line)
        else resolve(message.text)
      })
    })
  } finally {
    await thread.terminate()
  }
}
