// Scrolling through 5,000 chats, a whole screen of new rows with every frame: what that costs the page's thread.
import type { Page } from 'playwright'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const CHATS = 5000
const ROUNDS = 4
/** In pixels: more than the list is high. */
const STEP = 1000
const FRAME_BUDGET = 32

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  try {
    await page.setViewportSize({ width: 1200, height: 800 })
    const chats = Array.from({ length: CHATS }, (_, index) => ({ name: `A chat about ${index}`, starred: index < 5 }))
    await storeChats(page, chats)
    const ours = await measure(page, () => scrollThroughChats(page))
    const bare = await measure(page, () => drawBareRows(page))
    const [longest, typical, floor] = [ours.at(-1) ?? 0, median(ours), median(bare)]
    return [
      {
        name: `the longest frame on the way through ${CHATS} chats, to ${FRAME_BUDGET} ms`,
        ratio: longest / FRAME_BUDGET,
        limit: 1,
        detail: `${longest.toFixed(1)} ms, most take ${typical.toFixed(1)} ms`,
      },
      {
        name: 'a screen of chats, to a screen of bare lines of text',
        ratio: typical / floor,
        detail: `${typical.toFixed(1)} ms to ${floor.toFixed(1)} ms`,
      },
    ]
  } finally {
    await program.stop()
  }
}

/** Loads the list to its end on the way. */
async function scrollThroughChats(page: Page): Promise<void> {
  await page.evaluate(
    async ({ step, last }) => {
      while (!document.querySelector(`[data-session-id="${last}"]`)) {
        performance.mark('step')
        document.querySelector('.session-scroller')?.scrollBy(0, step)
        await new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))
      }
    },
    { step: STEP, last: `chat-${CHATS - 1}` },
  )
}

/** As many lines as a screen of the list has rows. */
async function drawBareRows(page: Page): Promise<void> {
  await page.evaluate(async () => {
    const list = document.body.appendChild(document.createElement('ul'))
    list.setAttribute('style', 'position:fixed;inset:0 auto auto 0;width:240px;z-index:9999')
    for (let step = 0; step < 100; step++) {
      performance.mark('step')
      list.innerHTML = Array.from({ length: 25 }, (_, row) => `<li>A chat about ${step * 25 + row}</li>`).join('')
      await new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn)))
    }
  })
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** In microseconds; `tdur` is processor time, in which other programs count for little. */
  ts: number
  tdur?: number
}

/** The longest task of every step in milliseconds, the shortest first: of all rounds the one that nothing disturbed. */
async function measure(page: Page, run: () => Promise<void>): Promise<number[]> {
  const rounds: number[][] = []
  const browser = page.context().browser()
  for (let round = 0; round < ROUNDS; round++) {
    await page.reload()
    await page.locator('[data-session-id]').first().waitFor()
    await page.waitForTimeout(1000) // The start of the page is none of the list's business.
    await browser?.startTracing(page, { categories: ['disabled-by-default-devtools.timeline', 'blink.user_timing'] })
    await run()
    const trace = await browser?.stopTracing()
    rounds.push(readSteps(JSON.parse(String(trace)).traceEvents))
  }
  const steps = rounds[0]?.map((_, step) => Math.min(...rounds.map(times => times[step] ?? Number.POSITIVE_INFINITY)))
  return (steps ?? []).toSorted((one, other) => one - other)
}

function readSteps(events: TraceEvent[]): number[] {
  const marks = events.filter(({ name }) => name === 'step').toSorted((one, other) => one.ts - other.ts)
  const steps = marks.map(() => 0)
  for (const { name, pid, tid, ts, tdur = 0 } of events) {
    const next = marks.findIndex(mark => mark.ts > ts)
    const step = (next < 0 ? marks.length : next) - 1
    if (name !== 'RunTask' || pid !== marks[0]?.pid || tid !== marks[0].tid || steps[step] === undefined) continue
    steps[step] = Math.max(steps[step], tdur / 1000)
  }
  return steps
}

const median = (sorted: number[]) => sorted[sorted.length >> 1] ?? 0
