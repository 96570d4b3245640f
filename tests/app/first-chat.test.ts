// The road of a new user: the key, a model, a message, and its answer.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../services/model-service'
import { preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let service: ModelService
let program: Program
let userData: string
/**
 * Reads userData and service when it is called, so a second call within a test opens the same
 * profile again, as after a restart.
 */
const start = () => startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })

/** Each test begins as a new user, also when it is tried again. */
beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  service = await startModelService()
  program = await start()
})
afterEach(async () => {
  // The question marks matter when the setup failed halfway: then there may be no program to stop,
  // but the service and the folder still have to go.
  await program?.stop()
  await service?.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

const find = (testId: string) => program.page.getByTestId(testId)
const field = () => find('message-input')
const focused = () => program.page.evaluate(() => document.activeElement?.tagName)
/**
 * Looks for the last reply anew at each use, so it moves on to the next answer as the chat grows.
 */
const answer = () => program.page.locator('[data-message-role=assistant]').last().getByTestId('message-content')

async function goHome() {
  await find('new-chat-button').click()
  await program.page.getByText('What can I help you with today?').waitFor()
}

/** A chat with one answered question. */
async function chat(question = 'Is there life on Mars?') {
  await field().fill(question)
  await field().press('Enter')
  // Without a script the service's answer contains the question, so the question's text tells
  // which reply this is.
  await expect.poll(() => answer().innerText()).toContain(question)
  // While a reply is coming in there is a stop button; the send button is back once it has ended.
  // Without this wait the next step would run into an unfinished reply.
  await find('message-send').waitFor()
}

test('from a fresh profile to the first answer', async () => {
  const { page } = program
  await page.getByRole('button', { name: 'Enter your Orvenna key' }).click()
  // The key is typed to whatever has the focus, so the field must have it before the first letter.
  await expect.poll(focused).toBe('INPUT')
  await page.keyboard.type('or-demo-demo-demo-demo-demo')
  await page.keyboard.press('Enter')
  await page.getByText('Your key is saved.').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('TEXTAREA')

  await find('model-selector-trigger').click()
  await find('model-option-name').getByText('Claude Opus 5').click()
  await field().fill('What is **new**?')
  await field().press('Enter')
  // The reply is shown as formatted text, so the asterisks are gone on the screen. The request
  // below still has them, as they were typed.
  await expect.poll(() => answer().innerText()).toContain('What is new?')
  const question = service.requests.find(({ asked }) => asked?.messages.at(-1)?.text === 'What is **new**?')
  expect(question?.asked?.modelId).toBe('claude-opus-5')
  expect(JSON.stringify(question?.headers)).toContain('or-demo-demo-demo-demo-demo')
  await find('message-send').waitFor()
  expect(await field().inputValue()).toBe('')
  // The draft of the new chat must be gone from the storage as well, or it would turn up in the
  // next new chat.
  expect(await page.evaluate(() => localStorage.getItem('new-chat'))).toBeNull()
})

test('a chat that names no model answers with that of a new chat, and keeps it', async () => {
  const { page } = program
  await storeChats(page, [{ name: 'Just chat' }])
  await find('session-item').click()
  await chat()
  // Takes the first request with this question. The model is the one that a new chat has before
  // anybody chooses another.
  const [luna] = service.requests.filter(({ asked }) => asked?.messages.at(-1)?.text === 'Is there life on Mars?')
  expect(luna?.asked?.modelId).toBe('gpt-6-luna')
  await goHome()
  await find('model-selector-trigger').click()
  // Changes the model for new chats only. The stored chat answered with GPT-6 Luna before, and has
  // to show that at the end.
  await find('model-option-name').getByText('Claude Opus 5').click()
  await chat('And on Venus?')
  await find('session-item').getByText('Just chat').click()
  await find('model-selector-trigger').getByText('GPT-6 Luna').waitFor()
})

test('a new chat opens with its first message in it, and not for people who are elsewhere by then', async () => {
  const { page } = program
  await field().fill('Is there life on Mars?')
  // Started before Enter and not awaited, so that it watches from the beginning. It looks once a
  // frame and returns at the first one with any message in it; a chat that opens empty or with
  // another message first gives a text that fails the check.
  const opening = page.evaluate(async () => {
    while (!document.querySelector('[data-message-role]')) await new Promise(requestAnimationFrame)
    return document.querySelector('[data-message-role=user]')?.textContent ?? 'a chat without it'
  })
  await field().press('Enter')
  expect(await opening).toContain('Is there life on Mars?')
  await find('message-send').waitFor()

  const address = page.url()
  await goHome()
  await field().fill('And on Venus?')
  await field().press('Enter')
  // Leaves at once after Enter, while the new chat may still be on its way to opening.
  await page.evaluate(address => location.assign(address), address)
  // The address means something only after the message has gone out: checked earlier, it would be
  // right even if the new chat were to pull people over a moment later.
  await expect
    .poll(() => service.requests.some(({ asked }) => asked?.messages.at(-1)?.text === 'And on Venus?'))
    .toBe(true)
  expect(page.url()).toBe(address)
})

test('a reply can be stopped, and what is written meanwhile waits', async () => {
  await preferPlainChats(program.page) // At work it would go into the queue.
  // After 'One, ' the reply stalls and does not end by itself, so there is time to write and to
  // press stop.
  service.script([{ text: 'One, ' }, 'stall'])
  await field().fill('Count')
  await field().press('Enter')
  await expect.poll(() => answer().innerText()).toContain('One,')
  await field().fill('And then?')
  await field().press('Enter')
  await program.page.getByText('Wait for the current replies to finish').waitFor()
  await find('message-stop').click()
  await find('message-send').waitFor()
  // Enter during a reply sends nothing and must leave the text in the field.
  expect(await field().inputValue()).toBe('And then?')
})

test('what was written in each chat is there again after leaving it, and after a restart', async () => {
  await chat()
  await field().fill('And then?')
  await goHome()
  await field().fill('A new idea')
  await find('session-item').first().click()
  await expect.poll(() => field().inputValue()).toBe('And then?')
  // Typed key by key behind the draft, and the program is stopped right after it: the last letters
  // must be kept too.
  await field().pressSequentially(' Go on')
  await program.stop()
  program = await start()
  await expect.poll(() => field().inputValue()).toBe('A new idea')
  await find('session-item').first().click()
  await expect.poll(() => field().inputValue()).toBe('And then? Go on')
})

test('a first message that can not be stored is told about, and waits in its chat', async () => {
  const { page } = program
  await field().fill('A new idea')
  // Makes storing fail inside the page: a call to a worker throws if its message has contentParts
  // with this text behind it. All other calls reach the real postMessage.
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = function (...message: unknown[]) {
      if (/contentParts.*A new idea/.test(JSON.stringify(message))) throw new Error('The disk is full') // not as a draft
      return postMessage.apply(this, message as Parameters<typeof postMessage>)
    }
  })
  await field().press('Enter')
  await page.getByText('The disk is full').waitFor()
  expect(page.url()).toContain('/session/')
  expect(await field().inputValue()).toBe('A new idea')

  // Loading the page anew also brings back the real postMessage, so the same message can now be
  // sent from its draft.
  await page.reload()
  await expect.poll(() => field().inputValue()).toBe('A new idea')
  await field().press('Enter')
  await expect.poll(() => answer().innerText()).toContain('A new idea')
  expect(await field().inputValue()).toBe('')
})

test('a chat that is deleted takes its draft along, and its address says that it is gone', async () => {
  const { page } = program
  await chat()
  await field().fill('And then?')
  await goHome()
  await chat('And on Venus?')
  await field().fill('A last thought')
  const address = page.url()
  await find('session-header-menu-trigger').click()
  await find('session-delete').click()
  await find('session-delete-confirm').click()
  await page.getByText('What can I help you with today?').waitFor()
  // Two chats had a draft, 'And then?' and 'A last thought'. Deleting the second must leave
  // exactly one, that of the first.
  expect(await page.evaluate(() => Object.keys(localStorage).filter(key => key.startsWith('draft-')).length)).toBe(1)
  // Goes to the deleted chat by its old address, as a stale step in the history would.
  await page.evaluate(address => location.assign(address), address)
  await page.getByText('Conversation not found').waitFor()
  await page.getByRole('button', { name: 'Back to HomePage' }).click()
  await page.getByText('What can I help you with today?').waitFor()
})
