// The copilots that others publish, and reports of what models write, in the real window.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'

let hosted: HostedService
let models: ModelService
let program: Program

beforeAll(async () => {
  hosted = await startHostedService()
  models = await startModelService()
  program = await startProgram({ env: { ...hosted.env, PARLANE_ORVENNA_ORIGIN: models.origin } })
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  await hosted?.close()
})

const button = (name: string) => program.page.getByRole('button', { name, exact: true })
const told = () => hosted.requests.filter(({ path }) => /record_usage|report_content/.test(path))

test('a published copilot is found, and its chat does as its prompt says; nobody hears of that', async () => {
  const { page } = program
  await page.evaluate(() => location.assign('#/copilots'))
  await button('See All').click()
  await page.getByText('Travel', { exact: true }).first().click()
  await button('Letter Writer').waitFor({ state: 'detached' })
  await page.getByRole('main').getByRole('button', { name: 'Search' }).click()
  await page.keyboard.type('FERRY')
  await page.keyboard.press('Enter')
  await button('Letter Writer').waitFor({ state: 'detached' })
  await button('Ferry Expert').click()
  await button('Use this Copilot').click()
  await page.getByText('You are the "Ferry Expert".').waitFor()
  const chat = new ChatPage(page)
  await chat.send('When does it leave?')
  await chat.see(messages => messages.at(-1)?.role === 'assistant' && !messages.at(-1)?.generating)
  // A model is also asked for a name of the chat, which may come first.
  const asked = models.requests.map(({ body }) => JSON.stringify(body))
  expect(asked).toContainEqual(expect.stringContaining('You are the \\"Ferry Expert\\".\\n'))
  expect(told()).toEqual([])
})

test('a report that fails keeps what people wrote, and thanks come once it has arrived', async () => {
  const { page } = program
  await page.getByTestId(TestId.message.actionMore).last().click()
  await page.getByRole('menuitem', { name: 'report' }).click()
  const details = page.getByRole('textbox', { name: 'Details' })
  await details.fill('It is wrong about the ferry')
  hosted.interfere = path => (path.endsWith('report_content') ? { status: 500, body: {} } : undefined)
  await button('Submit').click()
  await page.getByRole('alert').filter({ hasText: 'Your report could not be sent' }).waitFor()
  expect(await details.inputValue()).toBe('It is wrong about the ferry')
  expect(await page.getByText('Thank you for your report').count()).toBe(0)
  hosted.interfere = () => undefined
  await button('Submit').click()
  await page.getByText('Thank you for your report').waitFor()
  await until(async () => (await page.getByRole('dialog').count()) === 0)
  const report = { type: 'Harmful or offensive content', details: 'It is wrong about the ferry' }
  expect(told().map(({ body }) => body)).toEqual(Array(2).fill(expect.objectContaining(report)))
})
