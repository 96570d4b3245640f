// A chat that outgrows its model: the older messages are summarised.
import type { Page } from 'playwright'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

/** More than a model of 128,000 tokens is given. */
const longTalk = Array.from(
  { length: 100 },
  (_, index): Message => ({
    id: `m${index}`,
    role: index % 2 ? 'assistant' : 'user',
    contentParts: [{ type: 'text', text: `Part ${index}. ${'The tide comes in and goes out again. '.repeat(80)}` }],
  }),
)

beforeEach(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
  chat = new ChatPage(page)
  await page.getByTestId('message-input').waitFor()
  const settings = { provider: 'orvenna', modelId: 'gpt-6-luna' }
  await storeChats(page, [{ name: 'Long talk', messages: longTalk, settings }])
  await page.getByRole('button', { name: 'Long talk' }).first().click()
  await page.locator('#m99').waitFor()
})
afterEach(async () => {
  await program?.stop()
  await service?.close()
})

const isSummaryRequest = ({ messages }: AskedFor) => messages.at(-1)?.text.startsWith('Summarize') ?? false
const draft = () => page.getByTestId('message-input').inputValue()

test('it is summarised by itself, and the message then goes out with the summary', async () => {
  service.script([{ text: 'First line\nIt was about' }, { pause: 2000 }, { text: ' tides.' }], isSummaryRequest)
  await chat.send('What was it about?')
  await page.getByText('Compacting conversation...').waitFor()
  await page.getByText('It was about', { exact: true }).waitFor()
  expect(await draft()).toBe('What was it about?')

  await chat.see(messages => messages.at(-1)?.text.includes('You asked') ?? false)
  const question = service.requests.find(({ asked }) => asked?.messages.at(-1)?.text.includes('What was it about?'))
  const sent = JSON.stringify(question?.asked?.messages)
  expect(sent).toContain('It was about tides.')
  expect(sent).not.toContain('The tide comes in')
  expect(await draft()).toBe('')

  await page.getByRole('button', { name: 'View', exact: true }).click()
  await page.getByRole('button', { name: 'Earlier messages summarized', expanded: true }).waitFor()
})

test('a summary that fails gives the chat back with the draft still in it, and can be tried again', async () => {
  service.script({ status: 400, body: { error: { message: 'No summaries today' } } }, isSummaryRequest)
  await chat.send('What was it about?')
  await page.getByText('Compaction failed').waitFor()
  await page
    .getByText(/No summaries today/)
    .first()
    .waitFor()
  expect(await draft()).toBe('What was it about?')
  expect((await chat.read()).at(-1)?.text).toContain('Part 99.')

  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByText('Compaction failed').waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'View', exact: true }).waitFor()
  await page.getByTestId('message-input').press('Enter')
  await chat.see(messages => messages.at(-1)?.text.includes('You asked') ?? false)
})

test('a service that falls silent does not keep the chat', async () => {
  service.script([{ text: 'It was' }, 'stall'], isSummaryRequest)
  await page.clock.install()
  await chat.send('What was it about?')
  await page.getByText('It was', { exact: true }).waitFor()
  await page.clock.fastForward('04:50')
  await page.getByText('Compacting conversation...').waitFor()
  await page.clock.fastForward('00:15')
  await page.getByText('Compaction failed').waitFor()
  await page.getByTestId('message-input').press('End')
  await page.keyboard.type(' Say!')
  expect(await draft()).toBe('What was it about? Say!')
})

test('a chat that is deleted meanwhile takes its summary along, without a word', async () => {
  service.script([{ text: 'It was' }, 'stall'], isSummaryRequest)
  await chat.send('What was it about?')
  await page.getByText('It was', { exact: true }).waitFor()
  const request = service.requests.find(({ asked }) => asked && isSummaryRequest(asked))
  await page.getByTestId('session-header-menu-trigger').click()
  await page.getByTestId('session-delete').click()
  await page.getByTestId('session-delete-confirm').click()
  await page.getByText('What can I help you with today?').waitFor()
  expect((await request?.ended)?.how).toBe('left')
  expect(await page.getByText(/not found|failed/i).count()).toBe(0)
})

test('a summary that people asked for in their own words is tried again with these', async () => {
  service.script({ status: 400 }, isSummaryRequest)
  await page.getByRole('button', { name: 'Estimated Token Usage' }).click()
  await page.getByRole('menuitem', { name: 'Compress Conversation' }).click()
  await page.getByRole('textbox', { name: 'Additional Instructions' }).fill('Keep the names.')
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByRole('button', { name: 'Retry' }).click()
  await page.getByRole('button', { name: 'View', exact: true }).waitFor()
  const asked = service.requests.flatMap(({ asked }) => (asked && isSummaryRequest(asked) ? asked.messages.at(-1) : []))
  expect(asked.map(message => message?.text.endsWith('\n\nKeep the names.'))).toEqual([true, true])
})
