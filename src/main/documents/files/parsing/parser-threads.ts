import { Semaphore } from 'es-toolkit'
import { runInThread } from '../../../threads/run-in-thread'

const AT_ONCE = 3
/** A document of 2,000 pages takes ten seconds, and less than 300 MB. */
const TIME_LIMIT = 2 * 60 * 1000
/** For all threads, with the byte arrays that don't count as heap. */
const MEMORY_LIMIT = 1.5 * 1024 ** 3

/** Reads each file in a thread of its own, so that one that hangs or fills the memory harms nothing else. */
export class ParserThreads {
  private readonly places = new Semaphore(AT_ONCE)
  /** The one that has been at it for longest stands first. */
  private readonly running = new Set<AbortController>()
  private memoryWatch: NodeJS.Timeout | undefined

  constructor(private readonly program = new URL('./parser-thread.js', import.meta.url)) {}

  /** The signal ends the thread, and the parse then fails. */
  async parse(path: string, signal: AbortSignal): Promise<string> {
    await this.places.acquire()
    const limits = new AbortController()
    this.running.add(limits)
    this.memoryWatch ??= this.watchMemory()
    const timeOut = setTimeout(() => limits.abort(new Error('The file takes too long')), TIME_LIMIT)
    try {
      return await runInThread(this.program, path, AbortSignal.any([signal, limits.signal]))
    } finally {
      clearTimeout(timeOut)
      this.running.delete(limits)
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
