// What a model learns beside the conversation, in the real window: from the web, from earlier chats, from pictures.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { SOUL_VIRTUAL_PATH } from '../../src/shared/settings/session-settings'
import { type ModelService, startModelService } from '../services/model-service'
import type { Reply } from '../services/replies'
import { type SearchService, startSearchService } from '../services/search-service'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { WAYS } from './attach-files'
import { ChatPage, rememberChoices } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

let models: ModelService
let search: SearchService
let program: Program
let chat: ChatPage

beforeAll(async () => {
  models = await startModelService()
  search = await startSearchService()
  program = await startProgram({
    env: { PARLANE_ORVENNA_ORIGIN: models.origin, PARLANE_BING_ORIGIN: search.origin },
  })
  chat = new ChatPage(program.page)
})
afterAll(async () => {
  await program?.stop()
  await search?.close()
  await models?.close()
})

const readQuestions = () =>
  models.requests.flatMap(({ asked }) => asked ?? []).filter(({ toolNames }) => toolNames.length)
const systemPrompt = ({ messages }: AskedFor) => messages.find(({ role }) => role === 'system')?.text ?? ''

/** Sends, waits for the answer, and gives what the model was asked first. */
async function ask(text: string, ...replies: Parameters<ModelService['script']>[0][]): Promise<AskedFor> {
  const before = readQuestions().length
  for (const reply of replies) models.script(reply)
  await chat.send(text)
  const last = replies.at(-1)
  await chat.see(messages => {
    const message = messages.at(-1)
    return message?.role === 'assistant' && !message.generating && message.text.includes(String(last))
  })
  return readQuestions()[before] as AskedFor
}

test('a question is searched on the web and answered from the pages found', async () => {
  await rememberChoices(program.page, { newSessionWebBrowsingDefault: true })
  await program.page.getByTestId('message-input').waitFor()
  const asked = await ask(
    'When is high tide in Brighthelm?',
    [{ toolCall: 'web_search', input: { query: 'tides Brighthelm' } }],
    'At 14:07.',
  )
  expect(asked.toolNames).toContain('web_search')
  expect(systemPrompt(asked)).toContain('Use web_search to search the web')
  expect(search.queries).toEqual(['tides Brighthelm'])
  const heard = readQuestions()
    .at(-1)
    ?.messages.find(({ role }) => role === 'tool')
  expect(heard?.text).toContain('Result 1\nTitle: The tides of Brighthelm harbour\nURL: https://harbour.example/tides')
  expect(heard?.text).not.toContain('festival')
})

test('a fact told in one chat is known in the next new one, and changes no prompt of the old one', async () => {
  await chat.goHome()
  const first = await ask(
    'I only drink tea.',
    [{ toolCall: 'save_memory', input: { content: 'Drinks only tea' } }],
    'Noted.',
  )
  const same = await ask('What did I say?', 'That you drink tea.')
  expect(systemPrompt(same)).toBe(systemPrompt(first))

  await chat.goHome()
  const next = await ask('Suggest a drink.', 'Tea!')
  expect(systemPrompt(next)).toMatch(/<memories>\n- \[m\w+\] Drinks only tea\n<\/memories>/)
  await program.page.reload()
  const later = await ask('And another?', 'Green tea.')
  expect(systemPrompt(later)).toBe(systemPrompt(next))
})

test('a copilot that people make tells its chats who to be, and remembers for itself', async () => {
  const { page } = program
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const dialog = page.getByRole('dialog')
  await button('My Copilots').click()
  await button('Create').click()
  await dialog.getByRole('textbox', { name: 'Title' }).fill('Poet')
  await dialog.getByRole('textbox', { name: 'Prompt Content' }).fill('Answer in verse.')
  await dialog.getByRole('switch', { name: 'Copilot Memory' }).check()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await page.reload() // Whatever was saved is there after the next start.
  await button('Poet').click()
  await dialog.getByRole('button', { name: 'Use this Copilot' }).click()
  await page.getByTestId('message-input').waitFor()
  await page.getByTestId('agent-mode-trigger').click()
  await page.getByTestId('agent-mode-chat').click() // In work mode the instruction is that of the agent.
  await page.keyboard.press('Escape')
  await button('Poet').click() // What is changed here counts for this chat alone.
  await dialog.getByRole('textbox', { name: 'Instruction' }).fill('Answer in rhymes.')
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.waitFor({ state: 'detached' })
  const first = await ask(
    'Sing of the sea.',
    [{ toolCall: 'save_memory', input: { content: 'Loves the sea' } }],
    'O waves!',
  )
  expect(systemPrompt(first)).toContain('Answer in rhymes.')
  expect(systemPrompt(first)).not.toContain('Drinks only tea')

  await button('My Copilots').click()
  await button('Poet').click()
  await dialog.getByRole('button', { name: 'Edit' }).click()
  await dialog.getByText('Loves the sea').waitFor()
  await page.keyboard.press('Escape')
})

test('what an agent is told stays the same over twenty turns, whatever it notes down meanwhile', async () => {
  await storeChats(program.page, [{ id: 'work', name: 'Work', settings: WORK_MODE }])
  await program.page.evaluate(() => location.assign('#/session/work'))
  await program.page.getByTestId('message-input').waitFor()
  const soul = { file_path: SOUL_VIRTUAL_PATH, content: '# Soul\nTalks like a pirate.' }
  const prompts = new Set<string>()
  for (let turn = 1; turn <= 20; turn++) {
    const work: Reply[] = []
    if (turn % 5 === 1) work.push([{ toolCall: 'save_memory', input: { content: `Fact ${turn}` } }])
    if (turn === 8) work.push([{ toolCall: 'write_file', input: soul }])
    if (turn === 12) await program.page.reload()
    prompts.add(systemPrompt(await ask(`Question ${turn}`, ...work, `Answer ${turn}.`)))
  }
  expect(prompts.size).toBe(1)

  await chat.goHome()
  const later = await ask('Who are you?', 'A pirate.')
  expect(systemPrompt(later)).toContain('Fact 16')
}, 120_000)

test('for a model that sees no pictures another one reads them once, also when the program has been started anew', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 20 }))
  const ocrModel = { provider: 'orvenna', model: 'gpt-6-luna' }
  writeFileSync(
    join(userData, 'config.json'),
    JSON.stringify({ settings: { __version: 6, languageInited: true, language: 'en', ocrModel } }),
  )
  const readers = await startModelService({
    reply: ({ messages }) => (messages.some(({ pictures }) => pictures) ? 'CLOSED ON MONDAYS' : 'I see.'),
  })
  onTestFinished(() => readers.close())
  const start = () => startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: readers.origin } })
  let other = await start()
  onTestFinished(() => other.stop())
  await other.page.getByTestId('message-input').waitFor()
  await storeChats(other.page, [
    { id: 'sign', name: 'Sign', settings: { provider: 'orvenna', modelId: 'deepseek-v4.1-flash' } },
  ])
  const askAgain = async (question: string) => {
    await other.page.evaluate(() => location.assign('#/session/sign'))
    await other.page.getByTestId('message-input').waitFor()
    await new ChatPage(other.page).send(question)
    await new ChatPage(other.page).see(messages => {
      const [asked, answer] = messages.slice(-2)
      return Boolean(asked?.text.startsWith(question) && answer?.text.endsWith('I see.') && !answer.generating)
    })
    return readers.requests.flatMap(({ asked }) => asked ?? [])
  }

  await other.page.evaluate(() => location.assign('#/session/sign'))
  const picture = join(userData, '..', `sign-${process.pid}.png`)
  const pixel = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  writeFileSync(picture, Buffer.from(pixel, 'base64'))
  onTestFinished(() => rmSync(picture))
  await other.page.getByTestId('message-input').waitFor()
  await WAYS.pick(other.page, [picture])
  await askAgain('What does it say?')
  await other.page.getByText('Current model deepseek-v4.1-flash does not support image input').waitFor()
  await other.stop()
  other = await start()
  const asked = await askAgain('Really?')
  expect(asked.filter(({ messages }) => messages.some(({ pictures }) => pictures))).toHaveLength(1)
  const heard = asked.at(-1)?.messages.map(({ text }) => text)
  expect(heard?.join('\n')).toContain('CLOSED ON MONDAYS')
}, 90_000)
