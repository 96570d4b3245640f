// Messages that people write while a reply is still being written.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import disturbQueue from '../soak/queue.soak'
import { ChatPage } from './chat-page'
import { startOnDesktop } from './desktop-program'
import { startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const greeting: Message = { id: 'greeting', role: 'assistant', contentParts: [{ type: 'text', text: 'Hello' }] }

/**
 * One service answers for every test in this file, so its list of requests grows from test to test
 * and only differences in its counts mean anything.
 */
let service: ModelService
beforeAll(async () => {
  // Without a script, the reply repeats the last line of the last message: 'one' is answered with
  // 'To one'. This lets a test tell which message a reply belongs to.
  service = await startModelService({ reply: ({ messages }) => `To ${messages.at(-1)?.text.split('\n').at(-1)}` })
})
afterAll(() => service.close())

/**
 * The chat is stored with `greeting` in it, so that `#greeting` can show when the chat is really
 * open. Sending earlier could reach another chat.
 */
async function openWorkChat(page: Page): Promise<ChatPage> {
  await page.getByTestId('message-input').waitFor()
  await storeChats(page, [{ name: 'Work', messages: [greeting], settings: WORK_MODE }])
  await page.getByTestId('session-item').first().click()
  await page.locator('#greeting').waitFor()
  return new ChatPage(page)
}

/** A reply that ends when the test says so. */
function scriptLongReply(): () => void {
  // A promise runs its executor at once, so `end` is already the real `resolve` when it is
  // returned.
  let end = () => {}
  const isOver = new Promise<void>(resolve => {
    end = resolve
  })
  // The page shows 'Well' and goes on generating until `end` is called; then the text becomes
  // 'Well, yes.'.
  service.script([{ text: 'Well' }, { pause: isOver }, { text: ', yes.' }])
  return end
}

/** Has the model service take a message and never answer it. */
async function sendUnanswered(chat: ChatPage, text: string): Promise<void> {
  // Requests that `answerProgram` has an answer for are left out, since they don't show that the
  // message of the test has come in.
  const countAsked = () => service.requests.filter(({ asked }) => asked && !answerProgram(asked)).length
  const earlier = countAsked()
  service.script(['stall'])
  await chat.send(text)
  await expect.poll(countAsked).toBeGreaterThan(earlier) // or the next reply would stall
}

const readWaiting = ({ page }: ChatPage) => page.getByTestId('queued-message-item').allInnerTexts()
/**
 * The greeting is cut off as the first message. An ellipsis marks a message that is still
 * generating, so 'Well…' is a begun reply and a lone '…' one without text.
 */
const readTexts = async (chat: ChatPage) =>
  (await chat.read()).slice(1).map(({ text, generating }) => text + (generating ? '…' : ''))
const expectTexts = (chat: ChatPage, ...texts: string[]) =>
  expect.poll(() => readTexts(chat), { timeout: 20_000 }).toEqual(texts)

test('five messages are written during one reply, and all that stay arrive once and in order', async () => {
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  onTestFinished(() => program.stop())
  const chat = await openWorkChat(program.page)
  const endReply = scriptLongReply()
  await chat.send('Ready?')
  await expectTexts(chat, 'Ready?', 'Well…')
  // The reply is held open, so all five must wait. Seeing five items first keeps the index presses
  // below from hitting a list that is still growing.
  for (const text of ['one', 'two', 'three', 'four', 'five']) await chat.send(text)
  await expect.poll(() => readWaiting(chat)).toHaveLength(5)

  // Indexes count from 0: this removes 'two', and 'one' stays first for the edit that follows.
  await chat.press('queued-message-remove', 1)
  await chat.press('queued-message-edit', 0)
  await program.page.getByTestId('queued-message-item').getByRole('textbox').fill('ONE')
  await program.page.keyboard.press('Enter')
  // The list is now ONE, three, four, five. The expectation below keeps this order although a
  // later message is steered, and the running reply must still end whole.
  await chat.press('queued-message-steer', 2)
  endReply()

  // Each text is followed by its own answer: 'ONE', 'To ONE', 'three', 'To three' and so on, eight
  // entries. One sent twice or out of turn would break the list.
  const expected = ['ONE', 'three', 'four', 'five'].flatMap(text => [text, `To ${text}`])
  await expectTexts(chat, 'Ready?', 'Well, yes.', ...expected)
  await expect.poll(() => readWaiting(chat)).toEqual([])
}, 60_000)

test('a double click removes one waiting message, though the panel shrinks under the pointer', async () => {
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  onTestFinished(() => program.stop())
  const chat = await openWorkChat(program.page)
  // A reply that never ends keeps the queue from emptying itself, so only the clicks can shorten
  // it.
  await sendUnanswered(chat, 'Ready?')
  await expectTexts(chat, 'Ready?', '…')
  for (const text of ['one', 'two', 'three']) await chat.send(text)
  await expect.poll(() => readWaiting(chat)).toHaveLength(3)
  // The pointer stays where it is: once 'one' is gone, the second click may land on the button of
  // 'two', which must survive.
  await program.page.getByTestId('queued-message-remove').first().dblclick({ delay: 60 })
  // Each item's text starts with its place, and the places are counted anew after the removal.
  await expect.poll(() => readWaiting(chat)).toEqual(['1\ntwo', '2\nthree'])
}, 60_000)

test('after a stop the others wait for people, also over a restart', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  // Such callbacks run in reverse order, so the folder goes only after the program registered
  // below has stopped.
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 20 }))
  const start = () => startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  let program = await start()
  // `program` is read when the test finishes, so this stops the second start and not the killed
  // one.
  onTestFinished(() => program.stop())
  let chat = await openWorkChat(program.page)
  await sendUnanswered(chat, 'Ready?')
  await chat.send('one')
  await chat.press('message-stop')
  const notice = 'Generation was stopped, queued messages were not sent'
  await program.page.getByText(notice).waitFor()
  const address = await chat.getAddress()

  await program.kill()
  program = await start()
  chat = new ChatPage(program.page)
  await chat.open(address)
  await program.page.getByText(notice).waitFor()
  // The stalled reply had no text and leaves no entry, and 'one' must not have been sent by the
  // restart.
  expect(await readTexts(chat)).toEqual(['Ready?'])
  await chat.press('queued-message-send-now')
  await expectTexts(chat, 'Ready?', 'one', 'To one')
}, 60_000)

test('a closed window stays, unseen, until the last message is answered', async () => {
  const program = await startOnDesktop({ withPanel: true, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  const chat = await openWorkChat(await program.joinPage())
  const endReply = scriptLongReply()
  await chat.send('Ready?')
  await expectTexts(chat, 'Ready?', 'Well…')
  for (const text of ['one', 'two']) await chat.send(text)
  // The address has to be read while the page still exists; the next page opens the same chat with
  // it.
  const address = await chat.getAddress()
  await program.desktop.press('ctrl+w')
  await expect.poll(() => program.desktop.findWindow()).toBeNull()
  // The reply ends only after the window has vanished, so both waiting messages are sent and
  // answered unseen before the page closes.
  endReply()
  await expect.poll(() => chat.page.isClosed(), { timeout: 20_000 }).toBe(true)

  // The newly started process is awaited to its end; the page to go on with comes from the first
  // `program`.
  await program.startAgain().ended
  await expect.poll(program.pagesSeen, { timeout: 15_000 }).toBeGreaterThan(2)
  const next = new ChatPage(await program.joinPage())
  await next.open(address)
  await expectTexts(next, 'Ready?', 'Well, yes.', 'one', 'To one', 'two', 'To two')
}, 90_000)

test('disturbed at any moment, the queue loses nothing', () => disturbQueue(5), 180_000)
