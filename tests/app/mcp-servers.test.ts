/*
 * Runs the program against five MCP servers from its settings file: two started as programs, two
 * reached over HTTP, and one that is switched off. A scripted model calls one tool of each enabled
 * server and then repeats what the tools said, so the text in the chat shows that every answer
 * made the whole way round. The HTTP service has to run before the settings are written, because
 * they hold its address, and the message is sent only once the log counts four running servers.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createMessage } from '../../src/shared/session/message'
import type { MCPServerConfig, MCPTransportConfig } from '../../src/shared/settings/settings'
import { mcpProgram, startMcpService } from '../services/mcp-server'
import { startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const server = (name: string, transport: MCPTransportConfig, protocolMode?: 'auto'): MCPServerConfig => {
  // Without a protocol mode the key is undefined, and JSON.stringify leaves it out of the settings
  // file.
  return { id: name, name, enabled: true, transport, protocolMode }
}

/** The lines of the page that is open now. */
const countRunning = (program: Program) =>
  program
    .log()
    .split('the page is ready')
    .at(-1)
    ?.match(/" runs and offers/g)?.length

test('a model asks servers of every kind, and answers from what they say', async () => {
  // Many serve only their own pages and programs, and send the others on to the address with a last slash.
  const service = await startMcpService(({ headers, url }) => {
    if (headers.has('origin')) return new Response('Invalid Origin', { status: 403 })
    // Status 307 keeps the method and the body, so a POST arrives as a POST at the address with
    // the slash.
    return url.endsWith('/') ? undefined : Response.redirect(`${url}/`, 307)
  })
  onTestFinished(() => service.close())
  const http = { type: 'http' as const, url: service.url, headers: { 'x-key': 'secret' } }
  const servers = [
    server('New Program', mcpProgram({ MOOD: 'sunny' }), 'auto'),
    server('Old Program', mcpProgram()),
    server('New Service', http, 'auto'),
    server('Old Service', http),
    { ...server('Off', mcpProgram()), enabled: false },
  ]
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  // Vitest runs these hooks last to first, so the program has stopped before its folder goes.
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 20 }))
  const settings = { __version: 6, languageInited: true, language: 'en', mcp: { servers, enabledBuiltinServers: [] } }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings }))

  const models = await startModelService({
    reply(asked) {
      // The first request has no tool results and gets the four calls; the next one has them and
      // gets the text.
      const answers = asked.messages.filter(({ role }) => role === 'tool').map(({ text }) => text)
      if (answers.length) return `They say: ${answers.join(' ')}`
      return (
        answerProgram(asked) ?? [
          { toolCall: 'mcp__new_program__variable', input: { name: 'MOOD' } },
          { toolCall: 'mcp__old_program__weather', input: { town: 'Oslo' } },
          { toolCall: 'mcp__new_service__weather', input: { town: 'Rome' } },
          { toolCall: 'mcp__old_service__fail', input: {} },
        ]
      )
    },
  })
  onTestFinished(() => models.close())
  const program = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
  onTestFinished(() => program.stop())
  await program.page.getByTestId('message-input').waitFor()
  const greeting = { ...createMessage('assistant', 'Hello'), id: 'greeting' }
  await storeChats(program.page, [{ id: 'work', name: 'Work', messages: [greeting], settings: WORK_MODE }])
  await program.page.evaluate(() => location.assign('#/session/work'))
  await program.page.locator('#greeting').waitFor()
  await expect.poll(() => countRunning(program)).toBe(4)

  const chat = new ChatPage(program.page)
  await chat.send('What do they say?')
  const messages = await chat.see(
    shown => shown.at(-1)?.text.includes('They say') === true && !shown.at(-1)?.generating,
  )
  // The order of the pattern is the order of the calls, and the failed call must reach the model
  // as text too.
  expect(messages.at(-1)?.text).toMatch(/They say: .*sunny.*raining in Oslo.*raining in Rome.*no weather today/)

  const offered = models.requests.find(({ asked }) => asked?.toolNames.length)?.asked?.toolNames
  const names = offered?.filter(name => name.startsWith('mcp__')) ?? []
  // For example, "mcp__new_program__weather" gives "new_program". The set keeps the order in which
  // names first come, so this also checks the order of the servers and that "Off" offers nothing.
  const owners = [...new Set(names.map(name => name.split('__')[1]))]
  expect(owners).toEqual(['new_program', 'old_program', 'new_service', 'old_service'])
  // A browser's preflight cannot carry the key itself, so OPTIONS requests are left out.
  expect(
    service.requests.filter(({ method, headers }) => method !== 'OPTIONS' && headers.get('x-key') !== 'secret'),
  ).toEqual([])
})
