import { Worker } from 'node:worker_threads'
import { Semaphore } from 'es-toolkit'
import { writeLine } from '../../logging/logger'

export type ThreadMessage = { line: Parameters<typeof writeLine> } | { text: string }

const AT_ONCE = 3
/** A document of 2,000 pages takes ten seconds, and less than 300 MB. */
const TIME_LIMIT = 2 * 60 * 1000
const HEAP_LIMIT_MB = 512
/** For all threads, with the byte arrays that don't count as heap. */
const MEMORY_LIMIT = 1.5 * 1024 ** 3

/** Reads each file in a thread of its own, so that one that hangs or fills the memory harms nothing else. */
export class ParserThreads {
  private readonly places = new Semaphore(AT_ONCE)
  /** The one that has been at it for longest stands first. */
  private readonly running = new Set<AbortController>()
  private memoryWatch: NodeJS.Timeout | undefined

  /** `stop` ends the thread, and the parse then fails. Time and memory that run out use it too. */
  async parse(path: string, stop: AbortController): Promise<string> {
    await this.places.acquire()
    this.running.add(stop)
    this.memoryWatch ??= this.watchMemory()
    const timeOut = setTimeout(() => stop.abort(new Error('The file takes too long')), TIME_LIMIT)
    try {
      return await readInThread(path, stop.signal)
    } finally {
      clearTimeout(timeOut)
      this.running.delete(stop)
      this.places.release()
    }
  }

  /** Nothing tells which thread the memory belongs to, but ordinary files are done long before they take so much. */
  private watchMemory(): NodeJS.Timeout {
    const before = process.memoryUsage.rss()
    const watch = setInterval(() => {
      const [longest] = this.running
      if (longest) {
        if (process.memoryUsage.rss() - before > MEMORY_LIMIT)
          longest.abort(new Error('The file takes too much memory'))
      } else {
        clearInterval(watch)
        this.memoryWatch = undefined
      }
    }, 250)
    return watch
  }
}

async function readInThread(path: string, signal: AbortSignal): Promise<string> {
  signal.throwIfAborted()
  const thread = new Worker(new URL('./parser-thread.js', import.meta.url), {
    workerData: path,
    resourceLimits: { maxOldGenerationSizeMb: HEAP_LIMIT_MB },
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
