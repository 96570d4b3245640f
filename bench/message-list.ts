// What it costs to open a chat, against one that holds nothing but the messages in view. Each is read from storage.
import type { Page } from 'playwright'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const ROUNDS = 12
/** So many fill the view. */
const IN_VIEW = 4

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  try {
    await page.setViewportSize({ width: 1000, height: 700 })
    await storeChats(page, [
      { id: 'first', name: 'First', messages: createMessages('first', 6) },
      { id: 'view', name: 'View', messages: createMessages('view', IN_VIEW) },
      { id: 'short', name: 'Short', messages: createMessages('short', 20) },
      { id: 'long', name: 'Long', messages: createMessages('long', 5000) },
    ])
    const works: Record<string, number[]> = { view: [], short: [], long: [] }
    for (let round = 0; round < ROUNDS; round++) {
      for (const [id, measured] of Object.entries(works)) measured.push(await openAnew(page, id))
    }
    const { view = [], short = [], long = [] } = works
    const toRatio = (name: string, chat: number[], limit: number): Ratio => {
      const [ours, floor] = [median(chat), median(view)]
      return { name, ratio: ours / floor, limit, detail: `${ours.toFixed(0)} ms to ${floor.toFixed(0)} ms of work` }
    }
    return [
      toRatio('opening a chat of 20 messages, to one of those in view', short, 1.5),
      toRatio('opening a chat of 5,000 messages, to one of those in view', long, 2),
    ]
  } finally {
    await program.stop()
  }
}

/** From the click in the sidebar until the end of the chat is drawn. Its record is in no cache, the screen's code is. */
async function openAnew(page: Page, id: string): Promise<number> {
  await page.reload()
  await page.locator('[data-session-id=first] .session-body').click()
  await page.locator('#first-last').waitFor()
  await page.waitForFunction(() => new Promise(resolve => requestIdleCallback(() => resolve(true))))
  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: ['toplevel', 'devtools.timeline'] })
  await page.evaluate(async id => {
    console.timeStamp('begin')
    document.querySelector<HTMLElement>(`[data-session-id="${id}"] .session-body`)?.click()
    for (;;) {
      await new Promise(requestAnimationFrame)
      const last = document.getElementById(`${id}-last`)
      const { top = 0, height = 0 } = last?.getBoundingClientRect() ?? {}
      if (last?.checkVisibility({ visibilityProperty: true }) && height > 0 && top < innerHeight) break
    }
    console.timeStamp('end')
  }, id)
  return measureWork(JSON.parse(String(await browser?.stopTracing())))
}

/** Times are microseconds; `tdur` is that on the processor, which other programs on the machine do not lengthen. */
interface TraceEvent {
  name: string
  pid: number
  tid: number
  ts: number
  dur?: number
  tdur?: number
  args: { name?: string }
}

/** What the page and its workers, one of which reads the chat, did between the two marks. */
function measureWork({ traceEvents }: { traceEvents: TraceEvent[] }): number {
  const [begin, end] = traceEvents.filter(({ name }) => name === 'TimeStamp')
  if (!begin || !end) throw new Error('The trace lacks its marks')
  const ofPage = traceEvents.filter(({ pid }) => pid === begin.pid)
  const workers = ofPage.filter(({ name, args }) => name === 'thread_name' && args.name?.startsWith('DedicatedWorker'))
  const threads = new Set([begin.tid, ...workers.map(({ tid }) => tid)])
  const tasks = ofPage.filter(
    ({ name, tid, ts, dur = 0 }) => name.endsWith('RunTask') && threads.has(tid) && ts + dur > begin.ts && ts < end.ts,
  )
  return tasks.reduce((total, { tdur = 0 }) => total + tdur / 1000, 0)
}

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0

function createMessages(id: string, count: number): Message[] {
  const answer = 'It **depends** on `this`, and on [that](https://example.org):\n\n- one\n- two\n\n'
  return Array.from({ length: count }, (_, index) => {
    const text = index % 2 ? `${answer}${'And a sentence more. '.repeat(10)}` : `Question ${index}?`
    return {
      id: index === count - 1 ? `${id}-last` : `${id}-${index}`,
      role: index % 2 ? 'assistant' : 'user',
      timestamp: index,
      contentParts: [{ type: 'text', text }],
    }
  })
}
