// What people do with the messages of a chat, in the real window.
import type { Locator, Page } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { ChatPage, preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

const { message: ids } = TestId

let service: ModelService
let program: Program
let page: Page

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
  await page.setViewportSize({ width: 1000, height: 700 })
  await preferPlainChats(page) // There all can be done with a message that can be done at all.
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})

/** Each test has a chat of its own. */
beforeEach(async () => {
  await page.evaluate(() => location.assign('#/'))
  await page.getByTestId(ids.item).first().waitFor({ state: 'detached' })
  await say('What is the tide?', 'First answer')
})

async function say(text: string, answer: string, shown = answer): Promise<void> {
  service.script(answer)
  await page.getByTestId(TestId.chat.messageInput).fill(text)
  await page.getByTestId(TestId.chat.messageInput).press('Enter')
  await button(ids.actionBarCopy, reply(shown)).waitFor()
}

const message = (role: 'user' | 'assistant', text: string): Locator =>
  page.locator(`[data-message-role=${role}]`).filter({ has: page.getByTestId(ids.content).getByText(text) })
const reply = (text: string) => message('assistant', text)
const question = (text: string) => message('user', text)
const button = (testId: string, within: Locator | Page = page) => within.getByTestId(testId)

async function act(on: Locator, ...testIds: string[]): Promise<void> {
  await on.hover()
  await button(ids.actionMore, on).click()
  for (const testId of testIds) await button(testId).click()
}

test('a reply that is written anew stands beside the old one, and both can be read', async () => {
  service.script('Second answer')
  await button(ids.actionBarRetry, reply('First answer')).click()
  await reply('Second answer').waitFor()
  expect(await reply('First answer').count()).toBe(0)
  expect(await button(ids.forkCounter).textContent()).toBe('2 / 2')

  await button(ids.forkPrevious).click()
  await reply('First answer').waitFor()
  expect(await button(ids.forkCounter).textContent()).toBe('1 / 2')
  await button(ids.forkCounter).click()
  await button(ids.forkDelete).click()
  await button(ids.forkDeleteConfirm).click()
  await reply('Second answer').waitFor()
  expect(await button(ids.forkGroup).count()).toBe(0)
})

test('an edited question gets a new answer; the old conversation is a branch', async () => {
  await question('What is the tide?').hover()
  await button(ids.actionBarEdit, question('What is the tide?')).click()
  const editor = page.getByRole('dialog').getByRole('textbox')
  expect(await editor.inputValue()).toBe('What is the tide?')
  await editor.fill('What is the moon?')
  service.script('A stone')
  await page.getByRole('button', { name: 'Save & Resend' }).click()
  await reply('A stone').waitFor()
  expect(await question('What is the tide?').count()).toBe(0)
  const questions = service.requests.map(({ asked }) => asked?.messages.at(-1)?.text)
  expect(questions).toContainEqual(expect.stringContaining('What is the moon?'))
})

test('an edit that is given up or saved changes what it should, and nothing is sent', async () => {
  const asked = service.requests.length
  const edit = async (text: string) => {
    await button(ids.actionBarEdit, page.locator('[data-message-role=assistant]')).click()
    await page.getByRole('dialog').getByRole('textbox').fill(text)
  }
  await edit('Nonsense')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Discard Changes' }).click()
  await page.getByRole('dialog').first().waitFor({ state: 'detached' })
  await reply('First answer').waitFor()

  await edit('Corrected answer')
  await page.keyboard.press('Control+Enter')
  await reply('Corrected answer').waitFor()
  await page.reload()
  await reply('Corrected answer').waitFor()
  const sent = service.requests.slice(asked).filter(request => request.asked && !answerProgram(request.asked))
  expect(sent).toEqual([])
})

test('a message is copied as it was written, quoted, and deleted after a second click', async () => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await say('And now in **bold**', 'Some *more*', 'Some more')
  await button(ids.actionBarCopy, reply('Some more')).click()
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe('Some *more*')
  expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('TEXTAREA')

  await act(reply('First answer'), ids.actionQuote)
  await expect.poll(() => page.getByTestId(TestId.chat.messageInput).inputValue()).toContain('> First answer')

  await act(reply('First answer'), ids.actionDelete)
  expect(await reply('First answer').count()).toBe(1)
  await button(ids.actionDeleteConfirm).click()
  await reply('First answer').waitFor({ state: 'detached' })
  await question('What is the tide?').waitFor()
})

test('a failed reply says why, and its buttons lead to the key and to an answer', async () => {
  service.script({ status: 401, body: { error: { message: 'Your key has expired' } } })
  await page.getByTestId(TestId.chat.messageInput).fill('And the moon?')
  await page.getByTestId(TestId.chat.messageInput).press('Enter')
  const failure = button(ids.errorTips)
  await failure.getByText('Unauthorized (401)').waitFor()
  await failure.getByText('Your key has expired').waitFor()

  await failure.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('dialog').getByRole('textbox', { name: 'API Key' }).waitFor()
  await page.keyboard.press('Escape')

  service.script('It is far away')
  await button(ids.errorRetry, failure).click()
  await reply('It is far away').waitFor()
  expect(await failure.count()).toBe(0)
})

test('a chat that can not be read says so, and opens as soon as it can', async () => {
  await page.evaluate(() => location.assign('#/'))
  await page.reload()
  await page.getByTestId(TestId.sidebar.sessionItem).first().waitFor()
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype
    Worker.prototype.postMessage = () => {
      throw new Error('The disk is gone')
    }
    addEventListener('reconnect', () => Object.assign(Worker.prototype, { postMessage }))
  })
  await page.getByTestId(TestId.sidebar.sessionItem).first().click()
  await page.getByText('This chat failed to open').waitFor()
  await page.evaluate(() => dispatchEvent(new Event('reconnect')))
  await page.getByRole('button', { name: 'Try Again' }).click()
  await reply('First answer').waitFor()
})

test.each([2, 2000])(
  'in a chat of %i messages people may turn to another branch at any moment after Enter',
  async size => {
    const chat = new ChatPage(page)
    const words = (text: string) => ({ timestamp: 1, contentParts: [{ type: 'text' as const, text }] })
    const earlier = Array.from({ length: size - 2 }, (_, index) => {
      return {
        id: `m${index}`,
        role: index % 2 ? ('assistant' as const) : ('user' as const),
        ...words('And so on. '.repeat(40)),
      }
    })
    const branches = [
      { id: 'first', messages: [{ id: 'a1', role: 'assistant' as const, ...words('Lisbon') }] },
      { id: 'second', messages: [] },
    ]
    const stored = {
      name: 'Where to?',
      // A summary first would close the chat to everything else.
      settings: { provider: 'orvenna', modelId: 'gpt-6-luna', autoCompaction: false },
      messages: [
        ...earlier,
        { id: 'u1', role: 'user' as const, ...words('Where to?') },
        { id: 'a2', role: 'assistant' as const, ...words('Oslo') },
      ],
      messageForksHash: { u1: { position: 1, createdAt: 1, lists: branches } },
    }
    for (const delay of [0, 100]) {
      // A chat of its own, as the page still writes the last one while it goes.
      const id = `${size}-${delay}`
      await storeChats(page, [{ ...stored, id }])
      await chat.open(`#/session/${id}`)
      await chat.see(messages => messages.at(-1)?.text === 'Oslo')
      service.script('By train')
      await page.getByTestId(TestId.chat.messageInput).fill('How?')
      await page.getByTestId(TestId.chat.messageInput).evaluate(
        async (box, [previous, delay]) => {
          box.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
          await new Promise(resolve => setTimeout(resolve, delay))
          document.querySelector<HTMLElement>(`[data-testid="${previous}"]`)?.click()
        },
        [ids.forkPrevious, delay] as const,
      )
      await button(ids.forkCounter).getByText('1 / 2').waitFor()
      await chat.see(messages => messages.at(-1)?.text === 'Lisbon')
      await button(ids.forkNext).click()
      await chat.see(messages => /Oslo,How\?,By train$/.test(String(messages.map(({ text }) => text))))
      const { asked } =
        service.requests.findLast(request => request.asked?.messages.at(-1)?.text.includes('How?')) ?? {}
      expect(asked?.messages.at(-2)?.text).toBe('Oslo')
    }
  },
)
