// Chats that answer from a knowledge base, in the real window.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChannelName, Channels } from '../../src/shared/channels/channels'
import { createDefaultSettings } from '../../src/shared/settings/default-settings'
import { makeBook, QUESTION, SENTENCE } from '../services/long-file-program'
import { makePdf } from '../services/make-pdf'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { ChatPage } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const EMBEDDING = 'openai:text-embedding-3-small'
/** Can't call tools. */
const PLAIN = { modelId: 'plain', type: 'chat' as const, capabilities: [] }
const BASE = { id: 1, name: 'Lighthouses' }

const folder = mkdtempSync(join(tmpdir(), 'parlane-documents-'))
const userData = join(folder, 'user-data')
let models: ModelService
let program: Program

const start = () => startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
const ask = <Name extends ChannelName>(name: Name, ...args: Parameters<Channels[Name]>) =>
  program.page.evaluate(([name, args]) => (globalThis as any).parlaneBridge.invoke(name, ...args), [
    name,
    args,
  ] as const) as Promise<Awaited<ReturnType<Channels[Name]>>>

async function add(name: string, content: string | Uint8Array, type: string) {
  const path = join(folder, name)
  writeFileSync(path, content)
  return (await ask('kb:file:upload', BASE.id, { name, path, type, size: content.length })).id
}
const see = (id: number, status: string, chunks = 0) =>
  until(async () => {
    const file = (await ask('kb:file:list-paginated', BASE.id, 0, 100)).find(file => file.id === id)
    if (file?.error) throw new Error(`${file.filename}: ${file.error}`)
    return file?.status === status && file.chunk_count >= chunks
  })

beforeAll(async () => {
  models = await startModelService()
  program = await start()
  await program.stop()
  const openai = { apiHost: models.origin, apiKey: 'key', models: [PLAIN] }
  const settings = { ...createDefaultSettings(), providers: { openai } }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings, configVersion: 15 }))
  program = await start()
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test('a file that was cut off when the program was killed is finished later, and chats answer from it', async () => {
  await ask('kb:create', { name: BASE.name, embeddingModel: EMBEDDING })
  let batches = 0
  models.script(['stall'], ({ embeds }) => embeds !== undefined && ++batches === 2)
  const book = await add('book.txt', makeBook(140_000), 'text/plain')
  await see(book, 'processing', 50)
  await until(async () => batches === 2)
  await program.kill()

  program = await start()
  await see(book, 'paused', 50)
  await ask('kb:file:resume', book)
  const pdf = await add('harbours.pdf', makePdf(['Ships rest in harbours.']), 'application/pdf')
  await see(book, 'done')
  await see(pdf, 'done')

  await program.page.evaluate(
    base => {
      const stored = JSON.parse(localStorage.getItem('ui-store') ?? '{"state":{},"version":0}')
      // Where older versions have kept it, and what the base was called then.
      stored.state.sessionKnowledgeBaseMap = { 'chat-0': base, 'chat-1': base, 'chat-2': base }
      localStorage.setItem('ui-store', JSON.stringify(stored))
    },
    { ...BASE, name: 'Towers' },
  )
  await storeChats(program.page, [
    { name: 'Keeper', settings: { provider: 'orvenna', modelId: 'gpt-6-luna' } },
    { name: 'Wright', settings: WORK_MODE },
    { name: 'Mute', settings: { provider: 'openai', modelId: PLAIN.modelId } },
  ])
})

/** Without those that the program asks on its own. */
const questions = () => models.requests.flatMap(({ asked }) => (asked && !answerProgram(asked) ? asked : []))

const CHUNK = /^Result 1\nSource: book\.txt\nChunk: /

async function copy(chat: ChatPage): Promise<void> {
  await chat.see(messages => messages.length > 0)
  const original = await chat.getAddress()
  await program.page.getByTestId('session-header-menu-trigger').click()
  await program.page.getByRole('menuitem', { name: 'Duplicate Conversation' }).click()
  await until(async () => (await chat.getAddress()) !== original)
}

test.each([
  ['a chat', 'Keeper', ['query_knowledge_base', 'read_file_chunks', 'list_files'], CHUNK],
  ['work mode', 'Wright', ['query_knowledge_base', 'read_file_chunks'], /^Result 1\nSource: book\.txt\nID: 1\nChunk: /],
  ['a copy of a chat', 'Keeper', ['query_knowledge_base'], CHUNK],
])('%s searches the documents', async (kind, name, tools, result) => {
  const chat = new ChatPage(program.page)
  await program.page.getByText(name).first().click()
  if (kind === 'a copy of a chat') await copy(chat)
  const before = questions().length
  models.script([{ toolCall: 'query_knowledge_base', input: { query: QUESTION } }])
  // A copy holds the earlier answer, too.
  models.script(`Under the almond tree, as ${kind} has found.`)
  await chat.send(QUESTION)
  await chat.see(messages => messages.at(-1)?.text.includes(`as ${kind} has`) ?? false)
  const first = questions()
    .slice(before)
    .find(({ toolNames }) => toolNames.length)
  expect(first?.toolNames).toEqual(expect.arrayContaining(tools))
  expect(first?.messages[0]?.text).toMatch(/## Knowledge Base: "Lighthouses"\n.*\n- "harbours\.pdf"\n- "book\.txt"\n/)
  const heard = questions()
    .flatMap(({ messages }) => messages.filter(({ role }) => role === 'tool'))
    .at(-1)
  expect(heard?.text).toMatch(result)
  expect(heard?.text).toContain(SENTENCE)
})

test('a model without tools gets what the program has found', async () => {
  const chat = new ChatPage(program.page)
  await program.page.getByText('Mute').first().click()
  const decides = ({ messages }: AskedFor) =>
    messages.some(({ text }) => text.includes('MUST answer with a JSON object'))
  models.script(`{"action": "search", "query": "${QUESTION}"}`, decides)
  models.script('Under the almond tree.')
  await chat.send(QUESTION)
  await chat.see(messages => messages.at(-1)?.text.includes('almond') ?? false)
  expect(questions().at(-1)?.messages.at(-1)?.text).toContain(`[document 1 begin]\nFile: book.txt`)
})
