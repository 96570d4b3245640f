// Files that are too long for a request, in the real window: the model searches them.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { createEmbeddingSettings } from '../services/embedding-settings'
import { startHostedService } from '../services/hosted-service'
import { makeBook, QUESTION, SENTENCE } from '../services/long-file-program'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram, type Reply } from '../services/replies'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { WAYS } from './attach-files'
import { ChatPage, preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'

const folder = mkdtempSync(join(tmpdir(), 'parlane-long-'))
const userData = join(folder, 'data')
const databases = join(userData, 'parlane-databases')
let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

/** Searches, reads the best place, and answers with what it has read of the telescope. */
function research(asked: AskedFor): Reply {
  const own = answerProgram(asked)
  if (own) return own
  if (!asked.toolNames.includes('query_session_attachment')) return 'I can search nothing.'
  const { role, text } = asked.messages.at(-1) ?? { text: '' }
  if (role !== 'tool') return [{ toolCall: 'query_session_attachment', input: { query: QUESTION } }]
  const parentId = /^Parent ID: (\d+)/m.exec(text)?.[1]
  if (parentId) return [{ toolCall: 'read_session_attachment_parents', input: { parentIds: [Number(parentId)] } }]
  return /^.*telescope.*$/m.exec(text)?.[0] ?? `I found nothing: ${text}`
}

beforeAll(async () => {
  service = await startModelService({ reply: research })
  mkdirSync(userData)
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: createEmbeddingSettings(service.origin) }))
  await start()
  await preferPlainChats(page) // An agent gets the file itself.
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

async function start(env = {}): Promise<void> {
  program = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin, ...env } })
  page = program.page
  chat = new ChatPage(page)
  await page.getByTestId(TestId.chat.messageInput).waitFor()
}

function write(name: string): string {
  const path = join(folder, name)
  writeFileSync(path, makeBook(300_000))
  return path
}

async function ask(): Promise<void> {
  await chat.send(QUESTION)
  await chat.see(messages => messages.at(-1)?.text.includes(SENTENCE) ?? false)
}
const button = (name: string | RegExp) => page.getByRole('button', { name })

const click = (testId: string) => page.getByTestId(testId).click()
const countIndexes = () =>
  page.evaluate(async () => (await parlaneBridge!.invoke('session-attachment-rag:list-owners')).length)

test('a model finds a sentence in the middle of a long file, also after a restart', async () => {
  await chat.goHome()
  await WAYS.drop(page, [write('book.txt')])
  await button(/^book.txt: Indexing · [1-9]\d?%$/).waitFor()
  await chat.send(QUESTION)
  await page.getByRole('dialog', { name: 'Document is still indexing' }).getByRole('button', { name: 'Wait' }).click()
  await button('book.txt: Parser: Local').waitFor()
  await ask()
  await button(/^book.txt · TXT · \d+.\d\d KB · Indexed · \d+ chunks$/).waitFor()

  const address = await chat.getAddress()
  await program.stop()
  await start()
  await chat.open(address)
  await ask()
})

test('the index of a sent file goes on where it was when the program was killed', async () => {
  let batches = 0
  service.script(['stall'], ({ embeds }) => embeds !== undefined && ++batches > 3)
  await chat.goHome()
  await WAYS.drop(page, [write('cut-off.txt')])
  await button(/^cut-off.txt: Indexing · [1-9]\d?%$/).waitFor()
  await chat.send(QUESTION)
  await page.getByRole('button', { name: 'Send anyway' }).click()
  await chat.see(messages => messages.at(-1)?.text.includes('I found nothing') ?? false)
  const address = await chat.getAddress()
  await program.kill()
  await start()
  await chat.open(address)
  await button(/^cut-off.txt · .* · Indexing failed · [1-9]\d+\/\d+ chunks$/).waitFor()
  await button('Continue').click()
  await button(/^cut-off.txt · .* · Indexed · \d+ chunks$/).waitFor()
  await ask()
})

test('without its databases the program goes on, and only long files say that they can not be searched', async () => {
  const address = await chat.getAddress()
  await program.stop()
  rmSync(databases, { recursive: true })
  mkdirSync(join(databases, 'parlane_session_rag.db'), { recursive: true }) // A folder can't be opened as a file.
  await start()
  await chat.open(address)
  await chat.send('What now?')
  await chat.see(messages => messages.at(-1)?.text === 'I can search nothing.')
  await WAYS.drop(page, [write('new.txt')])
  await button('new.txt: Indexing failed').waitFor()
})

test('files whose index is lost get a new one', async () => {
  const address = await chat.getAddress()
  await program.stop()
  rmSync(databases, { recursive: true })
  await start()
  await chat.open(address)
  await chat.send('And now?')
  await chat.see(messages => messages.at(-1)?.text.includes('I found nothing') ?? false)
  await button(/^cut-off.txt · .* · Indexed · \d+ chunks$/).waitFor()
  await ask()
})

test('a copied chat keeps its long files when the other one goes, and what nobody can search leaves no index', async () => {
  const before = await countIndexes()
  await click(TestId.session.headerMenuTrigger)
  await click(TestId.session.duplicate)
  await expect.poll(countIndexes).toBe(before + 1)
  const copy = await chat.getAddress()
  await page.goBack()
  await expect.poll(() => chat.getAddress()).not.toBe(copy)
  await click(TestId.session.headerMenuTrigger)
  await click(TestId.session.delete)
  await click(TestId.session.deleteConfirm)
  await expect.poll(countIndexes).toBe(before)
  await chat.open(copy)
  await button(/Indexed · \d+ chunks$/).waitFor()
  await ask()

  await click(TestId.session.headerMenuTrigger)
  await click(TestId.session.clearMessages)
  await click(TestId.session.clearMessagesConfirm)
  await expect.poll(countIndexes).toBe(before - 1)

  await WAYS.drop(page, [write('taken-out.txt')])
  await expect.poll(countIndexes).toBe(before)
  await button(/^taken-out.txt/).hover()
  await button('Remove: taken-out.txt').click()
  await expect.poll(countIndexes).toBe(before - 1)
})

test('whoever has an account with the hosted service need not choose a model for it', async () => {
  await program.stop()
  const hosted = await startHostedService()
  onTestFinished(hosted.close)
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: { serviceKey: hosted.serviceKey } }))
  await start(hosted.env)
  await WAYS.drop(page, [write('hosted.txt')])
  await button('hosted.txt: Parser: Local').waitFor()
  await ask()
  expect(hosted.requests.some(({ embeds }) => embeds?.includes(QUESTION))).toBe(true)
})
