// Whether the page's storage stays quick with many chats, and leaves the page its frames with a large one.
import { type ModulePage, openModulePage } from '../tests/app/module-page'
import type { Ratio } from './ratio'
import type { StorageBenchmark } from './storage.page'

declare const benchmark: StorageBenchmark

/** One frame at 60 a second. */
const FRAME = 16

export default async function bench(): Promise<Ratio[]> {
  const opened = await openModulePage('bench/storage.page.ts')
  try {
    return [await compareLists(opened), ...(await measureLongestTasks(opened))]
  } finally {
    await opened.close()
  }
}

async function compareLists({ page }: ModulePage): Promise<Ratio> {
  const [few = 0, many = 0] = await page.evaluate(() => benchmark.timeFirstPages([50, 5000]))
  return {
    name: 'first page of the list, 5,000 chats against 50',
    ratio: many / few,
    limit: 1.2,
    detail: `${many.toFixed(1)} and ${few.toFixed(1)} µs`,
  }
}

/** In time on the processor, since a busy machine interrupts every task. */
async function measureLongestTasks({ page, browser }: ModulePage): Promise<Ratio[]> {
  const devtools = await page.context().newCDPSession(page)
  const measure = async (run: () => Promise<void>) => {
    await devtools.send('HeapProfiler.collectGarbage') // what was left before is not of the storage's doing
    await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] })
    await run()
    const trace: { traceEvents: TraceEvent[] } = JSON.parse((await browser.stopTracing()).toString())
    return findLongestTask(trace.traceEvents)
  }
  const saving: number[] = []
  const opening: number[] = []
  for (let chat = 0; chat < 5; chat++) {
    const key = `session:${chat}`
    await page.evaluate(() => benchmark.createChat())
    saving.push(await measure(() => page.evaluate(key => benchmark.saveChat(key), key)))
    opening.push(await measure(() => page.evaluate(key => benchmark.openChat(key), key)))
  }
  const compare = (done: string, times: number[]) => ({
    name: `longest stop of the page while a chat of 20 MB is ${done}, against one frame`,
    ratio: Math.max(...times) / FRAME,
    detail: `${times.map(time => time.toFixed(1)).join(', ')} ms for five chats`,
  })
  return [{ ...compare('saved', saving), limit: 1 }, compare('opened', opening)]
}

/** Times are microseconds; `tdur` is the time on the processor. */
interface TraceEvent {
  name: string
  pid: number
  tid: number
  ts: number
  dur?: number
  tdur?: number
}

/** Of the page's own thread, between the two marks, in milliseconds. */
function findLongestTask(events: TraceEvent[]): number {
  const [begin, end] = events.filter(event => event.name === 'TimeStamp')
  if (!begin || !end) throw new Error('The trace lacks its marks')
  const tasks = events.filter(
    ({ name, pid, tid, ts }) =>
      name === 'RunTask' && pid === begin.pid && tid === begin.tid && ts > begin.ts && ts < end.ts,
  )
  if (tasks.length === 0) throw new Error('The trace shows no task of the page')
  return Math.max(...tasks.map(task => task.tdur ?? 0)) / 1000
}
