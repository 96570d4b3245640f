// What models read beside the words of a chat, in the real window.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { ChatPage } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const { message: ids } = TestId
/**
 * Outlives the restart in the first test, which is what makes that restart a test of stored data.
 */
const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
let service: ModelService
let program: Program

/**
 * Both starts use the same folder and the same service, so the second program finds the chats and
 * blobs of the first, and its requests land in the same record.
 */
const start = () => startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })

beforeAll(async () => {
  service = await startModelService()
  program = await start()
})
// Either variable is still undefined when beforeAll fails halfway, hence the question marks: the
// folder has to go in that case, too. The program stops before the service that it asks.
afterAll(async () => {
  await program?.stop()
  await service?.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Ties the file in the message to its text in the blob store. The second test uses the same key
 * again, as that of a file from another chat.
 */
const storageKey = 'file:/sea/tides.pdf-2-1'
const messages: Message[] = [
  {
    id: 'question',
    role: 'user',
    contentParts: [],
    files: [{ id: storageKey, name: 'tides.pdf', fileType: 'application/pdf', storageKey }],
  },
  { id: 'answer', role: 'assistant', contentParts: [{ type: 'text', text: 'A table of tides.' }] },
]

/** All that the model was told in the first request that fits. */
const findAsked = (fits: (last: string) => boolean) =>
  until(async () => {
    // The fit is judged by the last message alone, as later requests repeat earlier questions in
    // their history. A request without messages counts as an empty text.
    const isWanted = ({ messages }: AskedFor) => fits(messages.at(-1)?.text ?? '')
    // Takes the earliest request that fits. Whoever waits for the same question a second time must
    // empty the record first.
    const request = service.requests.find(({ asked }) => asked && isWanted(asked))
    return request?.asked?.messages.map(({ text }) => text).join('\n')
  })

test('every request of a chat holds the text of its files, also after a restart', async () => {
  const settings = { provider: 'orvenna', modelId: 'gpt-6-luna' }
  await storeChats(program.page, [{ name: 'Untitled', messages, settings }])
  await program.page.evaluate(
    blob => (globalThis as any).parlaneBridge.invoke('setStoreBlob', ...blob),
    [storageKey, 'High: 六時\nLow: zwölf'],
  )
  // After the restart nothing is left in memory, so the text of the file has to come from the
  // disk.
  await program.stop()
  program = await start()

  const { page } = program
  const chat = new ChatPage(page)
  await chat.open('#/session/chat-0')
  const gauge = page.getByRole('button', { name: 'Estimated Token Usage' })
  // Gives undefined until the label ends in a colon and a number, so the reading waits for the
  // estimate. It is taken before the question is sent and therefore covers the file and the old
  // answer, not the question.
  const shown = await until(async () => /: (\d+)$/.exec((await gauge.textContent()) ?? '')?.[1])
  await chat.send('When is it low?')
  expect(await findAsked(last => last === 'When is it low?')).toContain('\nHigh: 六時\nLow: zwölf\n</FILE_CONTENT>')
  const sent = service.requests.flatMap(({ asked }) => asked?.messages ?? [])
  // The message that carries the file, frame included, is counted whole, since the frame costs
  // tokens as well.
  const withFile = sent.find(({ text }) => text.includes('<FILE_NAME>tides.pdf<'))?.text ?? ''
  // Where the text meets its frame, a token may hold the end of one and the beginning of the other.
  expect(Math.abs(Number(shown) - countTokens(withFile) - countTokens('A table of tides.'))).toBeLessThan(3)
  // The request that asks for a name of the chat is a separate one, and has to mention the file,
  // too.
  expect(await findAsked(last => last.includes('Name this conversation'))).toContain('tides.pdf')

  // Four messages are the two stored ones, the question and its answer. Retrying before the answer
  // is complete would act on a message that still changes.
  await chat.see(shown => shown.length === 4 && !shown.some(({ generating }) => generating))
  // Empties the record in place. Otherwise findAsked would return the first sending of this
  // question, and the check would pass without any retry.
  const earlier = service.requests.splice(0)
  await page.getByTestId(ids.actionBarRetry).last().click()
  expect(await findAsked(last => last === 'When is it low?')).toContain('Low: zwölf')
  expect(earlier).not.toHaveLength(0)

  await chat.see(shown => shown.length === 4 && !shown.some(({ generating }) => generating))
  await gauge.click()
  await page.getByRole('menuitem', { name: 'Compress Conversation' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  expect(await findAsked(last => last.startsWith('Summarize'))).toContain('Low: zwölf')
})

test('of a long file a model sees the beginning, searches the rest, and reads no file of another chat', async () => {
  // The numbers in the text start at 1, so index 554 becomes the line "555: storm", the one that
  // differs from the other 599.
  const log = Array.from({ length: 600 }, (_, line) => `${line + 1}: ${line === 554 ? 'storm' : 'calm'}`).join('\n')
  const file = { id: 'log', name: 'sea.log', fileType: 'text/plain', storageKey: 'file:/sea/sea.log-9-1' }
  await storeChats(program.page, [
    {
      id: 'sea',
      name: 'Sea',
      settings: { provider: 'orvenna', modelId: 'gpt-6-luna' },
      messages: [
        { id: 'log', role: 'user', contentParts: [{ type: 'text', text: 'My log' }], files: [file] },
        { id: 'thanks', role: 'assistant', contentParts: [{ type: 'text', text: 'Thanks.' }] },
      ],
    },
  ])
  await program.page.evaluate(
    blob => (globalThis as any).parlaneBridge.invoke('setStoreBlob', ...blob),
    [file.storageKey, log],
  )
  const chat = new ChatPage(program.page)
  await chat.open('#/session/sea')
  const gauge = program.page.getByRole('button', { name: 'Estimated Token Usage' })
  const shown = await until(async () => /: (\d+)$/.exec((await gauge.textContent()) ?? '')?.[1])

  // The first scripted answer holds two tool calls at once: a search in this chat's own file, and
  // a read of the file from the first test. The text scripted after it is the reply once the
  // results are back.
  service.script([
    { toolCall: 'search_file_content', input: { fileKey: file.storageKey, query: 'storm' }, id: 'own' },
    { toolCall: 'read_file', input: { fileKey: storageKey }, id: 'other' },
  ])
  service.script('On line 555.')
  await chat.send('When was the storm?')
  const asked = await findAsked(last => last === 'When was the storm?')
  expect(asked).toContain('\n100: calm\n')
  expect(asked).not.toContain('101: calm')
  await chat.see(shown => shown.at(-1)?.text.includes('On line 555.') ?? false)
  // The list is compared whole and in order. The foreign file is refused although its text lies in
  // the same store, so it is the chat that decides and not the existence of the key.
  const answers = service.requests.flatMap(({ asked }) => asked?.messages ?? []).filter(({ role }) => role === 'tool')
  expect(answers.map(({ text }) => text)).toEqual([
    'Line 555:\n555: storm',
    expect.stringContaining('File not found or inaccessible'),
  ])
  const sent = service.requests.flatMap(({ asked }) => asked?.messages ?? [])
  const withFile = sent.find(({ text }) => text.includes('<FILE_NAME>sea.log<'))?.text ?? ''
  // The estimate is held against the shortened text that was really sent, not against the 600
  // lines of the file.
  expect(Math.abs(Number(shown) - countTokens(withFile) - countTokens('Thanks.'))).toBeLessThan(3)
})

test('an agent follows what the folders that it works in tell it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-workspace-'))
  writeFileSync(join(folder, 'AGENTS.md'), 'Write dates as 2026-03-01.')
  await storeChats(program.page, [
    { id: 'tides', name: 'Tides', settings: { ...WORK_MODE, workingDirectories: [folder] } },
  ])
  await program.page.evaluate(() => location.assign('#/session/tides'))
  await new ChatPage(program.page).send('When is spring?')
  const asked = await findAsked(last => last === 'When is spring?')
  // The folder goes only after the request has arrived, as the program reads AGENTS.md while it
  // puts that request together.
  rmSync(folder, { recursive: true })
  expect(asked).toContain(`<AGENTS_MD path="${folder}/AGENTS.md">\nWrite dates as 2026-03-01.\n</AGENTS_MD>`)
})
