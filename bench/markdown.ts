// Whether a reply that comes in leaves the page its frames, however long it is.
import { type Browser, chromium, type Page } from 'playwright'
import { findChromium } from '../scripts/chromium.mjs'
import type { MarkdownBenchmark } from './markdown.page'
import type { Ratio } from './ratio'
import { servePage } from './serve-page'

declare const benchmark: MarkdownBenchmark

/** A stop of the page that people notice, in milliseconds. */
const LONG_FRAME = 50

export default async function bench(): Promise<Ratio[]> {
  const server = await servePage('bench/markdown.page.tsx')
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const page = await browser.newPage()
    await page.goto(server.address)
    const measure = (shape: Parameters<MarkdownBenchmark['stream']>[0], length: number) =>
      measureTasks(browser, page, () => page.evaluate(given => benchmark.stream(...given), [shape, length] as const))

    await measure('mixed', 10_000) // reads the code that the others use, too
    const short = await measure('mixed', 10_000)
    const long = await measure('mixed', 60_000)
    const ratios = [toRatio('a reply of 60 KB', long)]
    ratios.push(toRatio('a code block of 30 KB', await measure('one code block', 30_000)))
    ratios.push(toRatio('a list of 30 KB', await measure('one list', 30_000)))
    for (const shape of ['mixed', 'one code block', 'one list', 'one line', 'open marks'] as const) {
      const tasks = await measureTasks(browser, page, () =>
        page.evaluate(given => benchmark.show(...given), [shape, 10_000_000] as const),
      )
      const name = `seconds for which the page stops at most for a text of 10 MB, ${shape}`
      ratios.push({ name, ratio: Math.max(...tasks) / 1000, limit: 1 })
    }
    const [late, early] = [sum(long) / 6, sum(short)]
    return [
      ...ratios,
      {
        name: 'work for 10 KB of a reply of 60 KB, against one of 10 KB',
        ratio: late / early,
        limit: 2,
        detail: `${late.toFixed(0)} and ${early.toFixed(0)} ms`,
      },
    ]
  } finally {
    await browser.close()
    server.close()
  }
}

/** The share, since on a busy machine a task or two takes several times as long as all others of its kind. */
function toRatio(what: string, tasks: number[]): Ratio {
  const [longest = 0, second = 0, third = 0] = tasks.toSorted((a, b) => b - a)
  const drawn = tasks.filter(time => time > 1).length
  return {
    name: `percentage of pictures for which the page stops over ${LONG_FRAME} ms while ${what} comes in`,
    ratio: (100 * tasks.filter(time => time > LONG_FRAME).length) / drawn,
    limit: 0.2,
    detail: `longest ${[longest, second, third].map(time => time.toFixed(1)).join(', ')} ms, ${sum(tasks).toFixed(0)} ms in all`,
  }
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** Times are microseconds; `tdur` is the time on the processor, since a busy machine interrupts every task. */
interface TraceEvent {
  name: string
  pid: number
  tid: number
  ts: number
  tdur?: number
}

/** The time that each task of the page's own thread takes, in milliseconds. */
async function measureTasks(browser: Browser, page: Page, run: () => Promise<void>): Promise<number[]> {
  await page.requestGC()
  await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] })
  await run()
  const trace: { traceEvents: TraceEvent[] } = JSON.parse((await browser.stopTracing()).toString())
  const [begin, end] = trace.traceEvents.filter(event => event.name === 'TimeStamp')
  if (!begin || !end) throw new Error('The trace lacks its marks')
  const tasks = trace.traceEvents.filter(
    ({ name, pid, tid, ts }) =>
      name === 'RunTask' && pid === begin.pid && tid === begin.tid && ts > begin.ts && ts < end.ts,
  )
  if (!tasks.length) throw new Error('The trace shows no task of the page')
  return tasks.map(task => (task.tdur ?? 0) / 1000)
}
