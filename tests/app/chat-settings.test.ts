// What people change in a chat while the program writes in it, too.
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let service: ModelService
let program: Program

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})

/** More than a model of 128,000 tokens is given, so it is summarised before the next reply. */
const longTalk = Array.from({ length: 100 }, (_, index): Message => {
  const text = index ? `Part ${index}. ${'The tide comes in and goes out again. '.repeat(80)}` : 'Be kind.'
  const role = index ? (index % 2 ? 'assistant' : 'user') : 'system'
  return { id: `m${index}`, role, contentParts: [{ type: 'text', text }] }
})

test('settings and messages that are saved while a summary, a name and a reply are written are kept, as are these', async () => {
  const { page } = program
  const chat = new ChatPage(page)
  await page.setViewportSize({ width: 1000, height: 800 })
  await storeChats(page, [
    { name: 'Untitled', messages: longTalk, settings: { provider: 'orvenna', modelId: 'gpt-6-luna' } },
  ])
  await page.getByTestId('session-title').click()
  await page.locator('#m99').waitFor()

  const isSummary = ({ messages }: AskedFor) => messages.at(-1)?.text.startsWith('Summarize') ?? false
  const [summary, name, reply] = [createPause(), createPause(), createPause()]
  service.script([{ text: 'First line\nIt was about' }, { pause: summary.over }, { text: ' tides.' }], isSummary)
  service.script(
    [{ text: 'Sea' }, { pause: name.over }, { text: ' talk' }],
    asked => !isSummary(asked) && answerProgram(asked) !== undefined,
  )
  service.script([{ text: 'The moon' }, { pause: reply.over }, { text: ' pulls.' }])

  const dialog = page.getByRole('dialog')
  const change = async (testId: string, value: string) => {
    await page.getByTestId('session-settings-trigger').click()
    await page.getByTestId(testId).fill(value)
    await page.getByTestId('session-settings-save').click()
    await dialog.waitFor({ state: 'detached' })
  }
  const edit = async (id: string, text: string) => {
    await page.locator(`#${id}`).hover()
    await page.locator(`#${id}`).getByTestId('message-action-bar-edit').click()
    await dialog.getByRole('textbox').fill(text)
    await dialog.getByRole('button', { name: 'Save', exact: true }).click()
    await dialog.waitFor({ state: 'detached' })
  }

  await chat.send('Why?')
  await page.getByText('It was about', { exact: true }).waitFor()
  await change('session-settings-temperature', '0.4')
  await edit('m99', 'Edited during the summary')
  summary.end()
  await chat.see(messages => messages.at(-1)?.text === 'The moon')
  await change('session-settings-prompt', 'Be brief.')
  await edit('m99', 'Edited during the reply')
  name.end()
  reply.end()
  await chat.see(messages => messages.at(-1)?.text === 'The moon pulls.' && !messages.at(-1)?.generating)
  await page.getByTestId('session-title').filter({ hasText: 'Sea talk' }).waitFor()

  await page.reload()
  await chat.see(messages => messages.at(-1)?.text === 'The moon pulls.')
  expect((await chat.read()).map(({ text }) => text)).toContain('Edited during the reply')
  await page.getByRole('button', { name: 'Earlier messages summarized' }).waitFor()
  await page.getByTestId('session-settings-trigger').click()
  expect(await page.getByTestId('session-settings-name').inputValue()).toBe('Sea talk')
  expect(await page.getByTestId('session-settings-prompt').inputValue()).toBe('Be brief.')
  expect(await page.getByTestId('session-settings-temperature').inputValue()).toBe('0.4')
})

function createPause() {
  let end = () => {}
  const over = new Promise<void>(resolve => {
    end = resolve
  })
  return { over, end }
}
