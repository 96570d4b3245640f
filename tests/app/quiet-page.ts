// A page that is watched without being slowed down: Playwright has every message of the bridge repeated to it.
import { once } from 'node:events'
import { WebSocket } from 'ws'
import type { Program } from './program'

export interface QuietPage {
  evaluate(expression: string): Promise<unknown>
  /** Chooses files as people do in the system's dialog. */
  chooseFiles(input: string, files: string[]): Promise<void>
  /** The time that the page's thread has worked without a break while this ran, in milliseconds, the longest first. */
  measureWork(run: () => Promise<unknown>): Promise<number[]>
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  ts: number
  /** Microseconds on the processor, which other programs on the machine hardly lengthen. */
  tdur?: number
}

/** Takes the place of Playwright, which can't be used from then on. */
export async function watchQuietly(program: Program): Promise<QuietPage> {
  await program.page.context().browser()?.close()
  const [, port] = /cdpPort: (\d+)/.exec(program.log()) ?? []
  const { webSocketDebuggerUrl } = await (await fetch(`http://127.0.0.1:${port}/json/version`)).json()
  const socket = new WebSocket(webSocketDebuggerUrl, { maxPayload: 2 ** 30, perMessageDeflate: false })
  await once(socket, 'open')

  let lastId = 0
  const answers = new Map<number, (message: any) => void>()
  let events: TraceEvent[] = []
  let traceEnded = () => {}
  socket.on('message', data => {
    const message = JSON.parse(String(data))
    answers.get(message.id)?.(message)
    if (message.method === 'Tracing.dataCollected') events.push(...message.params.value)
    if (message.method === 'Tracing.tracingComplete') traceEnded()
  })
  const send = async (method: string, params: object = {}, sessionId?: string) => {
    const id = ++lastId
    const answer = new Promise<any>(resolve => answers.set(id, resolve))
    socket.send(JSON.stringify({ id, method, params, sessionId }))
    const { result, error } = await answer
    if (error) throw new Error(`${method}: ${error.message}`)
    return result
  }

  const { targetInfos } = await send('Target.getTargets')
  const { targetId } = targetInfos.find(({ type }: { type: string }) => type === 'page')
  const { sessionId } = await send('Target.attachToTarget', { targetId, flatten: true })
  const evaluate = async (expression: string, returnByValue = true) => {
    const options = { expression, awaitPromise: true, returnByValue }
    const { result, exceptionDetails } = await send('Runtime.evaluate', options, sessionId)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }

  return {
    evaluate: async expression => (await evaluate(expression)).value,
    async chooseFiles(input, files) {
      const { objectId } = await evaluate(`document.querySelector(${JSON.stringify(input)})`, false)
      await send('DOM.setFileInputFiles', { files, objectId }, sessionId)
    },
    async measureWork(run) {
      events = []
      const ended = new Promise<void>(resolve => {
        traceEnded = resolve
      })
      await send('Tracing.start', { traceConfig: { includedCategories: ['toplevel', 'devtools.timeline'] } })
      await evaluate('console.timeStamp()')
      await run()
      await send('Tracing.end')
      await ended
      const mark = events.find(({ name }) => name === 'TimeStamp')
      const work = events.filter(({ name, pid, tid, ts }) => {
        return name.endsWith('RunTask') && pid === mark?.pid && tid === mark.tid && ts > mark.ts
      })
      return work.map(({ tdur = 0 }) => tdur / 1000).toSorted((one, other) => other - one)
    },
  }
}
