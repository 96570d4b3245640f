// How a chat is named, split and copied, in the real window.
import type { Page } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
  chat = new ChatPage(page)
  await page.setViewportSize({ width: 1000, height: 700 })
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})
beforeEach(() => chat.goHome())

test('a new chat gets its name while its first reply is written', async () => {
  service.script({ steps: [{ text: 'The moon' }, { pause: 6000 }, { text: ' pulls.' }] })
  await chat.send('Why is there a tide?')
  await page.getByTestId('session-title').filter({ hasText: 'Why is there a tide?' }).waitFor()
  expect((await chat.read()).at(-1)).toMatchObject({ text: 'The moon', generating: true })
  await chat.see(messages => messages.at(-1)?.text === 'The moon pulls.')
})
