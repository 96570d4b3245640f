// How long people wait for a chat: one of 5,000 messages against one of 20, each read from storage.
import type { Page } from 'playwright'
import type { Message } from '../src/shared/session/message'
import { startProgram } from '../tests/app/program'
import { storeChats } from '../tests/app/stored-chats'
import type { Ratio } from './ratio'

const ROUNDS = 12

export default async function bench(): Promise<Ratio[]> {
  const program = await startProgram()
  const { page } = program
  try {
    await page.setViewportSize({ width: 1000, height: 700 })
    await storeChats(page, [
      { id: 'first', name: 'First', messages: createMessages('first', 6) },
      { id: 'short', name: 'Short', messages: createMessages('short', 20) },
      { id: 'long', name: 'Long', messages: createMessages('long', 5000) },
    ])
    const times = { short: [] as number[], long: [] as number[] }
    for (let round = 0; round < ROUNDS; round++) {
      times.short.push(await openAnew(page, 'short'))
      times.long.push(await openAnew(page, 'long'))
    }
    // The shortest times are those that nothing else on the machine has disturbed.
    const [short, long] = [Math.min(...times.short), Math.min(...times.long)]
    const detail = `${long.toFixed(0)} ms to ${short.toFixed(0)} ms`
    return [{ name: 'opening a chat of 5,000 messages, to one of 20', ratio: long / short, limit: 1.5, detail }]
  } finally {
    await program.stop()
  }
}

/** From the click in the sidebar until the end of the chat is drawn. Its record is in no cache, the screen's code is. */
async function openAnew(page: Page, id: string): Promise<number> {
  await page.reload()
  await page.getByRole('link', { name: 'First' }).click()
  await page.locator('#first-last').waitFor()
  await page.waitForFunction(() => new Promise(resolve => requestIdleCallback(() => resolve(true))))
  return page.evaluate(async id => {
    const link = document.querySelector<HTMLElement>(`[data-session-id="${id}"] a`)
    const start = performance.now()
    link?.click()
    for (;;) {
      await new Promise(requestAnimationFrame)
      const last = document.getElementById(`${id}-last`)
      const { top = 0, height = 0 } = last?.getBoundingClientRect() ?? {}
      if (last?.checkVisibility({ visibilityProperty: true }) && height > 0 && top < innerHeight) break
    }
    return performance.now() - start
  }, id)
}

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
