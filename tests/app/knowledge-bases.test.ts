// A knowledge base in the real window: made, filled, looked into, and asked by chats.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { createEmbeddingSettings } from '../services/embedding-settings'
import { type HostedService, LOGIN_CODE, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import { sampleTexts, writeSampleFiles } from '../services/sample-files'
import { WAYS } from './attach-files'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

const folder = mkdtempSync(join(tmpdir(), 'parlane-bases-'))
const userData = join(folder, 'data')
/** What each file says, by its name. */
const texts = {
  'report.pdf': sampleTexts['report.pdf'],
  'letter.docx': sampleTexts['letter.docx'],
  'tern.rtf': 'The tern flew to the café.',
  'heron.png': 'A kingfisher on a sign that says OPEN',
  'crane.txt': '鶴は湖のほとりで冬を越す。',
}
let paths: string[]
let service: ModelService
let hosted: HostedService
let program: Program
let page: Page
let chat: ChatPage

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

beforeAll(async () => {
  const samples = await writeSampleFiles(folder)
  const others = {
    'tern.rtf': String.raw`{\rtf1\ansi\ansicpg1252{\fonttbl{\f0 Arial;}}\f0 The tern flew to the caf\'e9.\par}`,
    'heron.png': Buffer.from(PIXEL, 'base64'),
    'crane.txt': texts['crane.txt'],
  }
  for (const [name, content] of Object.entries(others)) writeFileSync(join(folder, name), content)
  paths = [samples['report.pdf'], samples['letter.docx'], ...Object.keys(others).map(name => join(folder, name))]
  service = await startModelService()
  hosted = await startHostedService()
  mkdirSync(userData)
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: createEmbeddingSettings(service.origin) }))
  program = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin, ...hosted.env } })
  page = program.page
  chat = new ChatPage(page)
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
  await hosted?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

const dialog = () => page.getByRole('dialog').last()
const button = (name: string | RegExp) => page.getByRole('button', { name })

test('files of every kind that people drop on a base are read, and can be looked into', async () => {
  service.script(texts['heron.png'], ({ messages }) => messages.some(({ pictures }) => pictures > 0))
  await page.evaluate(() => location.assign('#/?settings=knowledge-base'))
  await button('Create First Knowledge Base').click()
  await page.getByPlaceholder('New knowledge base name').fill('Birds')
  const choose = async (field: string, model: string) => {
    await button(new RegExp(`^${field}`)).click()
    await page.getByTestId(TestId.model.searchInput).fill(model)
    await page.getByTestId(TestId.model.selectorPanel).getByText(model, { exact: true }).click()
    await page.getByTestId(TestId.model.selectorPanel).waitFor({ state: 'detached' })
  }
  await choose('Embedding Model', 'text-embedding-3-small')
  await choose('Vision Model', 'GPT-4o')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await button('Add File').click()
  await WAYS.drop(page, paths, button(/^Drag and drop files here/))

  const row = (name: string) => page.getByRole('listitem').filter({ hasText: name })
  for (const [name, text] of Object.entries(texts)) {
    await row(name).getByRole('img', { name: 'Indexed' }).waitFor()
    await row(name)
      .getByRole('button', { name: /chunks$/ })
      .click()
    await dialog().getByText(text).waitFor()
    await page.keyboard.press('Escape')
    await dialog().getByText(text).waitFor({ state: 'detached' })
  }
})

test('a chat that has chosen the base is answered from the right file', async () => {
  await page.getByTestId(TestId.settings.close).click()
  await chat.goHome()
  await page.getByTestId(TestId.agent.modeTrigger).click()
  const panel = page.getByTestId(TestId.agent.modePanel)
  await panel.getByRole('button', { name: /^Knowledge Base/ }).click()
  await panel.getByRole('dialog').getByRole('button', { name: 'Birds' }).click()
  service.script([{ toolCall: 'query_knowledge_base', input: { query: 'Which tern flew to the café?' } }])
  service.script('The one in your notes.')
  await chat.send('Who flew to the café?')
  await chat.see(messages => messages.at(-1)?.text.endsWith('The one in your notes.') ?? false)
  const heard = service.requests.flatMap(({ asked }) => asked?.messages ?? []).findLast(({ role }) => role === 'tool')
  expect(heard?.text).toMatch(/^Result 1\nSource: tern\.rtf\n/)
  expect(heard?.text).toContain(texts['tern.rtf'])
})

test('who signs in to the hosted service needs no models of their own', async () => {
  hosted.remoteConfig.knowledge_base_models = { embedding: 'parlane-ai:text-embedding-3-small' }
  await page.evaluate(() => location.assign('#/?settings=parlane-ai'))
  await page.getByTestId(TestId.account.login).click()
  await page.getByTestId(TestId.account.email).fill('ann@example.com')
  await page.getByTestId(TestId.account.sendCode).click()
  await page.getByTestId(TestId.account.code).fill(LOGIN_CODE)
  await page.getByTestId(TestId.account.address).waitFor()
  await page.getByRole('navigation').getByText('Knowledge Base').click()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await page.getByPlaceholder('New knowledge base name').fill('Letters')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  const letters = page.getByRole('region', { name: 'Letters' })
  await letters.getByRole('button', { name: 'Add File' }).click()
  await WAYS.drop(page, paths.slice(1, 2), letters.getByRole('button', { name: /^Drag and drop files here/ }))
  await letters.getByRole('img', { name: 'Indexed' }).waitFor()
  expect(hosted.requests.some(({ embeds }) => embeds?.some(text => text.includes(texts['letter.docx'])))).toBe(true)
})
