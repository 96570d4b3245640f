/** Something that can run away on a strange text ends after this time. */
const LONGEST_WAIT_MILLISECONDS = 10_000

interface Task<Request, Reply> {
  request: Request
  done(reply: Reply | undefined): void
}

/**
 * A worker that gets one task at a time, so that a time limit hits the right one. The latest goes first: it is what
 * people look at. A task that fails or takes too long has no reply, and the next one gets a new worker.
 */
export class TaskWorker<Request, Reply> {
  private readonly waiting: Task<Request, Reply>[] = []
  private current?: Task<Request, Reply>
  private worker?: Worker
  private timer?: ReturnType<typeof setTimeout>

  constructor(private readonly createWorker: () => Worker) {}

  ask(request: Request): Promise<Reply | undefined> {
    return new Promise(done => {
      this.waiting.push({ request, done })
      if (!this.current) this.startNext()
    })
  }

  private startNext(): void {
    this.current = this.waiting.pop()
    if (!this.current) return
    this.worker ??= this.startWorker()
    this.worker.postMessage(this.current.request)
    this.timer = setTimeout(this.giveUp, LONGEST_WAIT_MILLISECONDS)
  }

  private startWorker(): Worker {
    const worker = this.createWorker()
    worker.addEventListener('message', ({ data }: MessageEvent<Reply>) => this.finish(data))
    worker.addEventListener('error', this.giveUp)
    return worker
  }

  private readonly giveUp = () => {
    this.worker?.terminate()
    this.worker = undefined
    this.finish(undefined)
  }

  private finish(reply: Reply | undefined): void {
    clearTimeout(this.timer)
    this.current?.done(reply)
    this.startNext()
  }
}
