// The road from the address or command of a server to a model that uses it, as people go it.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type McpService, mcpProgram, signInGate, startMcpService } from '../services/mcp-server'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const folder = mkdtempSync(join(tmpdir(), 'parlane-servers-'))
const opener = join(folder, 'opener')
let models: ModelService
let service: McpService
let program: Program

const start = async () => {
  const env = { HOME: folder, PARLANE_OPENER: opener, PARLANE_ORVENNA_ORIGIN: models.origin }
  // Both starts of a test use the same data folder, which is how the added server and the stored
  // chats outlast the stop.
  program = await startProgram({ userData: join(folder, 'data'), env })
}

beforeEach(async () => {
  // Signs in as soon as the page for that opens.
  writeFileSync(opener, `#!${process.execPath}\nfetch(process.argv[2])`, { mode: 0o755 })
  service = await startMcpService(signInGate())
  models = await startModelService({
    reply(asked) {
      const answer = asked.messages.findLast(({ role }) => role === 'tool')
      // A tool result anywhere in the chat ends the round, so a chat that already has one never
      // calls the tool again.
      if (answer) return `It says: ${answer.text}`
      const tool = asked.toolNames.find(name => name.endsWith('__weather'))
      // The fallback makes a missing server show up as an answer, so the test fails on the text
      // and not by waiting in vain.
      return answerProgram(asked) ?? (tool ? [{ toolCall: tool, input: { town: 'Oslo' } }] : 'I have no such tool.')
    },
  })
  await start()
})
afterEach(async () => {
  await program.stop()
  await models.close()
  service.close()
})
afterAll(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))

/** Over the page that is open. */
async function addServer(fields: Record<string, string>) {
  const { page } = program
  // The settings are added to the address of the open chat, as in "#/session/first?settings=mcp",
  // so that chat is still there once they close.
  await page.evaluate(() => location.assign(`${location.hash}?settings=mcp`))
  await page.getByRole('button', { name: 'Add Server' }).click()
  await page.getByRole('option', { name: 'Add Custom Server' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add MCP Server' })
  await dialog.getByRole('textbox', { name: 'Name' }).fill('Weather')
  // The type is chosen before the loop below, which needs a box labelled "Command" to fill.
  if (fields.Command) {
    await dialog.getByRole('combobox', { name: 'Type' }).click()
    await page.getByRole('option', { name: 'Local (stdio)' }).click()
  }
  // The keys of the fields are the labels of the boxes.
  for (const [label, text] of Object.entries(fields)) await dialog.getByRole('textbox', { name: label }).fill(text)
  await dialog.getByRole('button', { name: 'Connect' }).click()
  // The tool is listed once the connection, with any sign-in, has worked; only then is the server
  // saved.
  await dialog.getByRole('listitem').filter({ hasText: 'weather' }).waitFor()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.waitFor({ state: 'detached' })
  await page.getByTestId(TestId.settings.close).click()
}

/** Does not wait for the servers, as people don't. */
async function askForWeather() {
  const chat = new ChatPage(program.page)
  await chat.send('How is the weather?')
  // The default covers a chat that has no message yet.
  const isAnswered = (text = '') => /It says|no such tool/.test(text)
  return (await chat.see(messages => isAnswered(messages.at(-1)?.text) && !messages.at(-1)?.generating)).at(-1)?.text
}

async function openChat(id: string) {
  await program.page.getByTestId(TestId.chat.messageInput).waitFor()
  await program.page.evaluate(id => location.assign(`#/session/${id}`), id)
  await program.page.getByTestId(TestId.session.headerMenuTrigger).waitFor()
}

const { command, args } = mcpProgram()

// The fields come from functions because this table is built while the file loads, before any
// service has an address.
test.each([
  ['a program', () => ({ Command: [command, ...args].join(' ') })],
  ['a service that asks for a sign-in', () => ({ URL: service.url })],
])(
  '%s that people add is used in the next message, and in the first one after the next start',
  async (_, getFields) => {
    await program.page.getByTestId(TestId.chat.messageInput).waitFor()
    // Both chats are stored before the server is added, so the second one is opened for the first
    // time after the restart.
    await storeChats(
      program.page,
      ['first', 'second'].map(id => ({ id, name: id, settings: WORK_MODE })),
    )
    await openChat('first')
    await addServer(getFields())
    expect(await askForWeather()).toContain('It is raining in Oslo.')

    await program.stop()
    await start()
    // A new chat is needed here: in the first one the model would find the old tool result and
    // repeat it without asking the server.
    await openChat('second')
    expect(await askForWeather()).toContain('It is raining in Oslo.')
  },
)
