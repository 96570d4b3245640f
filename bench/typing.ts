/** What a key press in the message field costs in a very long chat, against one in a short chat. */
import { minBy } from 'es-toolkit'
import type { Locator } from 'playwright'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { type StoredChat, storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const ROUNDS = 8
const KEYS = 40
/** One frame. */
export const LONGEST_WORK_MS = 16

interface Work {
  /** For each key press, in milliseconds. */
  mean: number
  longest: number
}

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  await page.getByTestId('message-input').waitFor()
  await storeChats(page, [createChat('short', 20), createChat('long', 5000)])
  const works: Record<string, Work[]> = { short: [], long: [] }
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [id, measured] of Object.entries(works)) {
      await page.evaluate(id => location.assign(`#/session/${id}`), id)
      await page.getByText(`The last answer of the ${id} chat`).waitFor()
      const work = await measureTyping(page.getByTestId('message-input'), 'A text that has begun')
      if (round) measured.push(work) // The first round also loads what the page needs for drawing.
    }
  }
  await program.stop()

  const { short = [], long = [] } = works
  const [floor, ours] = [median(short.map(({ mean }) => mean)), median(long.map(({ mean }) => mean))]
  const longest = median(long.map(work => work.longest))
  return [
    {
      name: 'a key press in a chat of 5,000 messages, to one of 20',
      ratio: ours / floor,
      limit: 1.2,
      detail: `${ours.toFixed(1)} ms to ${floor.toFixed(1)} ms of work`,
    },
    {
      name: `the longest work for one key press there, of ${LONGEST_WORK_MS} ms`,
      ratio: longest / LONGEST_WORK_MS,
      limit: 1,
      detail: `${longest.toFixed(1)} ms`,
    },
  ]
}

/** One key after the other, each when the page has drawn the last one. `meanwhile` begins what the page does beside it. */
export async function measureTyping(field: Locator, begun = '', meanwhile?: () => Promise<unknown>): Promise<Work> {
  const page = field.page()
  await field.fill(begun)
  const browser = page.context().browser()
  await browser?.startTracing(page, { categories: ['toplevel', 'devtools.timeline'] })
  await meanwhile?.()
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press(key % 8 ? 'a' : ' ')
    await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn))))
  }
  return measureWork(JSON.parse(String(await browser?.stopTracing())))
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** When it began and how long it took, in microseconds. */
  ts: number
  dur?: number
  /** Microseconds that the processor has worked, which other programs on the machine do not lengthen. */
  tdur?: number
  args: { name?: string; data?: { type?: string } }
}

/** What the page's own thread has done, with all that the browser itself does for a key. */
function measureWork({ traceEvents }: { traceEvents: TraceEvent[] }): Work {
  const keys = traceEvents.filter(({ name, args }) => name === 'EventDispatch' && args.data?.type === 'keydown')
  const key = minBy(keys, ({ ts }) => ts)
  const tasks = traceEvents.filter(({ name, pid, tid, ts, dur = 0 }) => {
    return name.endsWith('RunTask') && pid === key?.pid && tid === key.tid && ts + dur > key.ts
  })
  const times = tasks.map(({ tdur = 0 }) => tdur / 1000)
  return { mean: times.reduce((total, time) => total + time, 0) / KEYS, longest: Math.max(...times) }
}

function createChat(id: string, count: number): StoredChat {
  const messages = Array.from({ length: count }, (_, index): Message => {
    const isLast = index === count - 1
    const text = isLast
      ? `The last answer of the ${id} chat`
      : `Message ${index}. ${'It goes on for a few **lines**, as answers do.\n\n'.repeat(12)}`
    return {
      id: `${id}-${index}`,
      role: index % 2 ? 'assistant' : 'user',
      timestamp: index,
      contentParts: [{ type: 'text', text }],
    }
  })
  return { id, name: `The ${id} chat`, messages }
}

export const median = (values: readonly number[]) =>
  values.toSorted((one, other) => one - other)[values.length >> 1] ?? 0
