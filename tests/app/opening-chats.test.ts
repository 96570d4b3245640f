// Turning from one chat to the next, as fast as people do.
import type { Page } from 'playwright'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let program: Program

/**
 * Even numbers are the user's, and the last id is the count less one: 3000 messages end with
 * "long-2999". The lengths differ, since message 3 repeats its sentence three times, message 49
 * does so 49 times, and message 50 not at all.
 */
const createMessages = (id: string, count: number): Message[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${id}-${index}`,
    role: index % 2 ? 'assistant' : 'user',
    contentParts: [{ type: 'text', text: `Message ${index} of the ${id} chat. ${'It goes on. '.repeat(index % 50)}` }],
  }))

beforeEach(async () => {
  program = await startProgram()
  await program.page.getByTestId('message-input').waitFor()
  await storeChats(program.page, [
    { id: 'short', name: 'Short', messages: createMessages('short', 10) },
    { id: 'long', name: 'Long', messages: createMessages('long', 3000) },
  ])
})
afterEach(() => program.stop())

test('the home page stays until a chat can be drawn, and what people type at once stands in the box of that chat', async () => {
  const { page } = program
  const input = page.getByTestId('message-input')
  await page.getByRole('heading', { name: 'What can I help you with today?' }).waitFor()

  // Watching begins before the click and is awaited only after the typing, so no frame between
  // them is missed.
  const sights = watchUntil(page, 'long-2999')
  await openChat(page, 'Long')
  await page.keyboard.type('Written at once')
  expect(await sights).toEqual(['home page', 'messages'])
  expect(await input.inputValue()).toBe('Written at once')

  await page.evaluate(() => history.back())
  await page.getByRole('heading', { name: 'What can I help you with today?' }).waitFor()
  // The typed text belongs to the chat and must not follow people back to the home page.
  expect(await input.inputValue()).toBe('')
})

test('nothing flashes, and what people type at once stands in the box of the chat that they turned to', async () => {
  const { page } = program
  const input = page.getByTestId('message-input')
  await openChat(page, 'Short')
  await page.locator('#short-9').waitFor()

  const sights = watchUntil(page, 'long-2999')
  await openChat(page, 'Long')
  await page.keyboard.type('Written at once')
  expect(await sights).toEqual(['messages'])
  expect(await input.inputValue()).toBe('Written at once')

  await openChat(page, 'Short')
  await page.locator('#short-9').waitFor()
  expect(await input.inputValue()).toBe('')
})

test('while a busy disk holds up a chat, the page says that it is on its way, and is never empty', async () => {
  const { page } = program
  const notice = page.getByRole('status', { name: 'Loading...' })
  await page.getByRole('button', { name: 'Long' }).first().waitFor()
  // The order matters: the first round starts from the home page, and the second from the chat
  // that the first one left open, so there the home page must not show up again.
  for (const [name, last, seen] of [
    ['Short', 'short-9', ['home page', 'messages']],
    ['Long', 'long-2999', ['messages']],
  ] as const) {
    // The hold has to be in place before the click, or the request for the chat would already be
    // with the worker.
    const letGo = await holdUpReading(page)
    const sights = watchUntil(page, last)
    await openChat(page, name)
    await notice.waitFor()
    await letGo()
    expect(await sights).toEqual(seen)
    await notice.waitFor({ state: 'detached' })
  }
})

const openChat = (page: Page, name: string) => page.getByRole('button', { name }).first().click()

/**
 * What the frames show until a message is there, each sight once. A busy machine may take long to read a chat: a second
 * after the click the page may say so, and that is left out.
 */
function watchUntil(page: Page, messageId: string): Promise<string[]> {
  return page.evaluate(async messageId => {
    // Until the click, the time passed comes out as minus infinity, so a notice that shows before
    // it counts as too early.
    let clickedAt = Number.POSITIVE_INFINITY
    // Capturing on the window comes before the handlers of the page, so the time is taken before
    // they do their work.
    addEventListener('click', () => (clickedAt = performance.now()), { capture: true, once: true })
    const look = () => {
      if (document.querySelector('main article')) return 'messages'
      if (document.querySelector('main h1')?.textContent === 'What can I help you with today?') return 'home page'
      if (!document.querySelector('main [aria-label="Loading..."]')) return 'nothing'
      // A notice 400 ms after the click is reported and fails the test; one after 1200 ms gives
      // undefined and is left out.
      return performance.now() - clickedAt < 1000 ? 'a notice too early' : undefined
    }
    const sights = new Set<string>()
    // The check comes after the look, so the frame that brings the message is still counted.
    while (!document.getElementById(messageId)) {
      await new Promise(requestAnimationFrame)
      const sight = look()
      if (sight) sights.add(sight)
    }
    return [...sights]
  }, messageId)
}

/** What the page asks of its workers, one of which reads the chats, waits until the test lets it go. */
async function holdUpReading(page: Page): Promise<() => Promise<void>> {
  // A handle keeps the object in the page, since its function could not be sent to the test as a
  // value.
  const hold = await page.evaluateHandle(() => {
    const { postMessage } = Worker.prototype
    const waiting: (() => void)[] = []
    // This must be a plain function: its "this" is the worker that the message is for, and the
    // replay needs it.
    Worker.prototype.postMessage = function (...message: unknown[]) {
      waiting.push(() => Reflect.apply(postMessage, this, message))
    }
    return {
      letGo() {
        // The real method comes back first, so later messages go straight out, and those held
        // follow in their old order.
        Worker.prototype.postMessage = postMessage
        for (const send of waiting) send()
      },
    }
  })
  return () => hold.evaluate(({ letGo }) => letGo())
}
