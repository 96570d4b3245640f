// Files on their way into a chat, in the real window.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { sampleTexts, writeSampleFiles } from '../services/sample-files'
import { WAYS } from './attach-files'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
let samples: string[]
let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

beforeAll(async () => {
  samples = Object.values(await writeSampleFiles(join(folder, 'samples')))
  service = await startModelService()
  await start()
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

async function start(): Promise<void> {
  program = await startProgram({
    userData: join(folder, 'data'),
    env: { PARLANE_ORVENNA_ORIGIN: service.origin },
  })
  page = program.page
  chat = new ChatPage(page)
  await page.getByTestId(TestId.chat.messageInput).waitFor()
}

/** The samples whose text the model was given with its latest question. */
function listReadSamples(): string[] {
  const { asked } = service.requests.findLast(({ asked }) => asked && !answerProgram(asked)) ?? {}
  const text = asked?.messages.map(message => message.text).join('\n') ?? ''
  return Object.entries(sampleTexts).flatMap(([name, says]) => (text.includes(says) ? name : []))
}

const allSamples = Object.keys(sampleTexts)

test.each(Object.entries(WAYS))('the model reads files that people %s, though they send at once', async (_, attach) => {
  await chat.goHome()
  await attach(page, samples)
  service.script('I have read them.')
  await chat.send('What is in these?')
  await chat.see(messages => messages.at(-1)?.text === 'I have read them.')
  expect(listReadSamples()).toEqual(allSamples)
})
