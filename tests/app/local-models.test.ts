// A model server on the user's own machine, which answers no page of the web unless people change its settings.
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { startProgram } from './program'
import { storeChats } from './stored-chats'

test('chats with a local server and with providers that the user has moved there are answered', async () => {
  const service = await startModelService({ reply: ({ modelId }) => `I am ${modelId}.` })
  onTestFinished(() => service.close())
  const apiHost = await startStrictServer(service.origin)
  const keyed = await startModelService({ key: 'right-key', reply: () => 'The key fits.' })
  onTestFinished(() => keyed.close())
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  const settings = {
    __version: 6,
    languageInited: true,
    language: 'en',
    customProviders: [{ id: 'mine', name: 'Mine', type: 'openai', isCustom: true }],
    providers: {
      ollama: { apiHost },
      mine: { apiHost },
      openai: { apiHost },
      'vercel-ai-gateway': { apiHost },
      minimax: { apiHost: keyed.origin, apiKey: 'wrong-key' },
    },
  }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings }))
  const program = await startProgram({ userData })
  onTestFinished(() => program.stop())

  const providers = ['ollama', 'mine', 'openai', 'vercel-ai-gateway']
  await storeChats(
    program.page,
    [...providers, 'minimax'].map(provider => ({
      id: provider,
      name: provider,
      settings: { provider, modelId: `seer-${provider}` },
    })),
  )
  const chat = new ChatPage(program.page)
  await program.page.getByTestId('message-input').waitFor()
  const ask = async (provider: string) => {
    await program.page.evaluate(id => location.assign(`#/session/${id}`), provider)
    await program.page.getByRole('heading', { name: provider }).waitFor()
    await chat.send('Who are you?')
  }
  for (const provider of providers) {
    await ask(provider)
    await chat.see(messages => messages.at(-1)?.text === `I am seer-${provider}.`)
  }

  // A wrong key is mended where the notice leads to, and the reply comes in the same chat.
  const { page } = program
  await ask('minimax')
  await page.getByRole('alert').getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('heading', { name: 'MiniMax Global' }).waitFor()
  await page.getByTestId('settings-provider-api-key').fill('right-key')
  await page.getByTestId('settings-provider-check').click()
  await page.getByRole('button', { name: 'MiniMax-M3', exact: true }).click()
  await page.getByText('Connection successful!').waitFor()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByTestId('settings-close').click()
  await chat.press('message-error-retry')
  await chat.see(messages => messages.at(-1)?.text === 'The key fits.')
})

/** Stands before the service and turns away whoever names an origin. */
async function startStrictServer(origin: string): Promise<string> {
  const server = createServer((incoming, response) => {
    const { url = '', method, headers } = incoming
    if (headers.origin) return response.writeHead(403).end()
    const onward = request(`${origin}${url}`, { method, headers }, answer => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      answer.pipe(response)
    })
    incoming.pipe(onward)
  })
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
