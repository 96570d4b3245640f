// MinerU reads the documents of a chat, in the real window.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type MineruService, startMineruService } from '../services/mineru-service'
import { type ModelService, startModelService } from '../services/model-service'
import { writeSampleFiles } from '../services/sample-files'
import { WAYS } from './attach-files'
import { ChatPage, preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'

const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
let models: ModelService
let mineru: MineruService
let program: Program

// Both services come first, because the program learns their addresses from its environment when
// it starts.
beforeAll(async () => {
  models = await startModelService()
  mineru = await startMineruService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: models.origin, ...mineru.env } })
})
// The program goes before the services that it talks to. The question marks cover a start that
// failed halfway.
afterAll(async () => {
  await program?.stop()
  await mineru?.close()
  await models?.close()
  rmSync(folder, { recursive: true, force: true })
})

test('the parser that people choose reads their files', async () => {
  const { page } = program
  await preferPlainChats(page) // An agent would get the file itself.
  const chat = new ChatPage(page)
  const samples = await writeSampleFiles(folder)
  await page.evaluate(() => location.assign('#/?settings=document-parser'))
  await page.getByRole('combobox', { name: 'Parser Type' }).click()
  await page.getByRole('option', { name: 'MinerU' }).click()
  // The check below has to succeed with this token, which shows that the program reaches the local
  // MinerU service before any file is attached.
  await page.getByLabel('MinerU API Token').fill('good-token')
  await page.getByRole('button', { name: 'Check' }).click()
  await page.getByText('Connection successful!').waitFor()
  await page.getByTestId(TestId.settings.close).click()
  // The settings have to be gone before a file is dropped on the chat behind them.
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await WAYS.drop(page, [samples['report.pdf']])
  // The button names the parser that read the file, so this waits for the choice to take effect
  // and not just for the attachment.
  await page.getByRole('button', { name: 'report.pdf: Parser: MinerU' }).waitFor()
  // Laid ready before the question is sent, so that the model has its answer when asked.
  models.script('A heron.')
  await chat.send('What is in it?')
  await chat.see(messages => messages.at(-1)?.text === 'A heron.')
  // Collects the messages of all requests, passing over those that asked nothing. The parsed text
  // may stand in any of them, which is why one hit is enough.
  const heard = models.requests.flatMap(({ asked }) => asked?.messages ?? [])
  expect(heard.some(({ text }) => text.includes('# Read by MinerU'))).toBe(true)
})
