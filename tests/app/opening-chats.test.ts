// Turning from one chat to the next, as fast as people do.
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let program: Program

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

test('nothing flashes, and what people type at once stands in the box of the chat that they turned to', async () => {
  const { page } = program
  const input = page.getByTestId('message-input')
  const row = (name: string) => page.getByRole('button', { name }).first()
  await row('Short').click()
  await page.locator('#short-9').waitFor()

  const emptyFrames = page.evaluate(async () => {
    let empty = 0
    while (!document.getElementById('long-2999')) {
      await new Promise(requestAnimationFrame)
      if (!document.querySelector('article')) empty++
    }
    return empty
  })
  await row('Long').click()
  await page.keyboard.type('Written at once')
  expect(await emptyFrames).toBe(0)
  expect(await input.inputValue()).toBe('Written at once')

  await row('Short').click()
  await page.locator('#short-9').waitFor()
  expect(await input.inputValue()).toBe('')
})
