// A search through 500 chats: how long it takes, to reading them, and what it does to people who type meanwhile.
import type { Page } from 'playwright'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { type StoredChat, storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'
import { median } from './typing'

const CHATS = 500
const MESSAGES = 40
const ROUNDS = 4
const KEYS = 20
const RARE = 'quokka'
const COMMON = 'harbour'

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  try {
    await page.setViewportSize({ width: 1200, height: 800 })
    await page.getByTestId('message-input').waitFor()
    await storeChats(page, Array.from({ length: CHATS }, createChat))
    await page.locator('[data-session-id]').first().waitFor()
    await page.waitForTimeout(2000) // The start of the page is none of the search's business.
    await page.getByTestId('sidebar').getByRole('button', { name: 'Search' }).click()

    const searches: number[] = []
    const readings: number[] = []
    const idle: number[] = []
    const busy: number[] = []
    const full: number[] = []
    // Round 0 is run but not kept, which leaves four searches, four readings and 80 keys of each
    // kind.
    for (let round = 0; round <= ROUNDS; round++) {
      const reading = await readRecords(page)
      const search = await searchFor(page, RARE)
      const alone = await pressKeys(page)
      const meanwhile = await pressKeys(page, RARE)
      const aboveMany = await pressKeys(page, COMMON)
      if (!round) continue // The first round also loads what the page needs for drawing.
      readings.push(reading)
      searches.push(search)
      idle.push(...alone)
      busy.push(...meanwhile)
      full.push(...aboveMany)
    }
    // For the search and the reading the fastest round counts, as whatever else the machine does
    // can only add time. The keys are compared by their medians instead.
    const [ours, floor] = [Math.min(...searches), Math.min(...readings)]
    const compare = (name: string, times: readonly number[]): Ratio => ({
      name,
      ratio: median(times) / median(idle),
      limit: 1.5,
      detail: `${median(times).toFixed(1)} ms to ${median(idle).toFixed(1)} ms`,
    })
    return [
      {
        name: `searching ${CHATS} chats, to reading their records`,
        ratio: ours / floor,
        limit: 1.5,
        detail: `${ours.toFixed(0)} ms to ${floor.toFixed(0)} ms`,
      },
      compare('a key pressed meanwhile, to one on an idle page', busy),
      compare('the same where 1,000 messages are found', full),
    ]
  } finally {
    await program.stop()
  }
}

/** The rare word stands in the chat that is searched last, the common one in all others. */
function createChat(_: unknown, chat: number): StoredChat {
  // Message 0 of chat 499 is the only one with the rare word, so a search for it has a single
  // result to show.
  const messages = Array.from({ length: MESSAGES }, (_, index): Message => {
    const isLast = chat === CHATS - 1 && index === 0
    const line = `Line ${index} of an answer about "${COMMON}", as models write them.\n`
    return {
      id: `${chat}-${index}`,
      role: index % 2 ? 'assistant' : 'user',
      timestamp: index,
      contentParts: [{ type: 'text', text: isLast ? `A ${RARE}.` : line.repeat(10) }],
    }
  })
  return { name: `Chat ${chat}`, messages }
}

/** In milliseconds, until the first result is there. */
async function searchFor(page: Page, words: string): Promise<number> {
  await page.getByTestId('session-search-input').fill(words)
  // The promise is wrapped in an object because Playwright waits for a promise that is returned
  // directly. That one resolves only after Enter, which is pressed further down, so the call would
  // never come back.
  const searched = await page.evaluateHandle(() => ({
    time: new Promise<number>(resolve => {
      let start = 0
      // The clock starts in the page when the key arrives, before the page's own handlers run, so
      // Playwright's way to the browser is not counted.
      addEventListener('keydown', () => (start = performance.now()), { capture: true, once: true })
      const observer = new MutationObserver(() => {
        if (!document.querySelector('[role=option] article')) return
        observer.disconnect()
        resolve(performance.now() - start)
      })
      observer.observe(document.body, { childList: true, subtree: true })
    }),
  }))
  await page.keyboard.press('Enter')
  return searched.evaluate(({ time }) => time)
}

/** Reads what the chats are stored as, and nothing else. */
function readRecords(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const database = await new Promise<IDBDatabase>((resolve, reject) => {
      // Opening the database is done before the clock starts, so only reading and parsing are in
      // the floor.
      const opening = indexedDB.open('parlanestore')
      opening.onsuccess = () => resolve(opening.result)
      opening.onerror = () => reject(opening.error)
    })
    const start = performance.now()
    // This function runs in the page and cannot see `CHATS`, so the 500 is written out and must be
    // changed along with it.
    const keys = Array.from({ length: 500 }, (_, index) => `session:chat-${index}`)
    while (keys.length > 0) {
      // Takes the next 30 keys off the front and waits for all of them before going on: 16 batches
      // of 30 and one of 20 for 500 chats.
      const page = keys.splice(0, 30).map(
        key =>
          new Promise(resolve => {
            const reading = database.transaction('values').objectStore('values').get(key)
            // Parsing is part of the floor. A record that is missing counts as `null` instead of
            // making the parser throw.
            reading.onsuccess = () => resolve(JSON.parse(reading.result ?? 'null'))
          }),
      )
      await Promise.all(page)
    }
    const time = performance.now() - start
    database.close()
    return time
  })
}

/** How long each key takes until the page has drawn it, in milliseconds; with words, while these are searched for. */
async function pressKeys(page: Page, words?: string): Promise<number[]> {
  // The search is only set off here, not awaited, so that the keys fall into it. Enter is pressed
  // before the listener below exists, or it would count as the first key.
  if (words) {
    await page.getByTestId('session-search-input').fill(words)
    await page.keyboard.press('Enter')
  }
  // As in `searchFor`, the object around the promise lets this call return before any key is
  // pressed.
  const drawn = await page.evaluateHandle(count => {
    const listening = new AbortController()
    const times = new Promise<number[]>(resolve => {
      const times: number[] = []
      addEventListener(
        'keydown',
        ({ timeStamp }) =>
          requestAnimationFrame(() =>
            setTimeout(() => {
              // An animation frame callback runs before the page is painted, and the timer set in
              // it runs afterwards, so the drawing is included. `timeStamp` is when the key event
              // arose, so the time it waited behind other work counts too.
              times.push(performance.now() - timeStamp)
              if (times.length < count) return
              listening.abort()
              resolve(times)
            }),
          ),
        { capture: true, signal: listening.signal },
      )
    })
    return { times }
  }, KEYS)
  // Exactly as many keys as the page waits for; with fewer, `times` would never resolve.
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press('a')
    await page.waitForTimeout(15)
  }
  return drawn.evaluate(({ times }) => times)
}
