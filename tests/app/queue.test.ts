// Messages that people write while a reply is still being written.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const greeting: Message = { id: 'greeting', role: 'assistant', contentParts: [{ type: 'text', text: 'Hello' }] }

let service: ModelService
let program: Program
let chat: ChatPage

beforeAll(async () => {
  service = await startModelService({ reply: ({ messages }) => `To ${messages.at(-1)?.text.split('\n').at(-1)}` })
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  chat = new ChatPage(program.page)
  await program.page.getByTestId('message-input').waitFor()
  await storeChats(program.page, [{ name: 'Work', messages: [greeting], settings: WORK_MODE }])
  await program.page.getByRole('button', { name: 'Work' }).first().click()
  await program.page.locator('#greeting').waitFor()
})
afterAll(async () => {
  await program.stop()
  await service.close()
})

const readWaiting = () => program.page.getByTestId('queued-message-item').allInnerTexts()
const texts = async () => (await chat.read()).slice(1).map(({ text, generating }) => text + (generating ? '…' : ''))

test('five messages are written during one reply, and all that stay arrive once and in order', async () => {
  service.script([{ text: 'Well' }, { pause: 3000 }, { text: ', yes.' }])
  await chat.send('Ready?')
  await expect.poll(texts).toEqual(['Ready?', 'Well…'])
  for (const text of ['one', 'two', 'three', 'four', 'five']) await chat.send(text)
  await expect.poll(readWaiting).toHaveLength(5)

  await chat.press('queued-message-remove', 1)
  await chat.press('queued-message-edit', 0)
  await program.page.getByTestId('queued-message-item').getByRole('textbox').fill('ONE')
  await program.page.keyboard.press('Enter')
  await chat.press('queued-message-steer', 2)

  const expected = ['ONE', 'three', 'four', 'five'].flatMap(text => [text, `To ${text}`])
  await expect.poll(texts, { timeout: 20_000 }).toEqual(['Ready?', 'Well, yes.', ...expected])
  await expect.poll(readWaiting).toEqual([])
}, 60_000)
