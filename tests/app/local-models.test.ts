// A model server on the user's own machine, which answers no page of the web unless people change its settings.
import { once } from 'node:events'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { startProgram } from './program'
import { storeChats } from './stored-chats'

test('chats with a local server and with providers that the user has moved there are answered', async () => {
  const service = await startModelService({ reply: ({ modelId }) => `I am ${modelId}.` })
  onTestFinished(() => service.close())
  const apiHost = await startStrictServer(service.origin)
  const program = await startProgram()
  onTestFinished(() => program.stop())

  await program.page.evaluate(async apiHost => {
    const { invoke } = (globalThis as any).parlaneBridge
    const settings = await invoke('getStoreValue', 'settings')
    const moved = { apiHost, apiKey: 'key' }
    const more = {
      customProviders: [{ id: 'mine', name: 'Mine', type: 'openai', isCustom: true }],
      providers: { ollama: { apiHost }, mine: { apiHost }, openai: moved, 'vercel-ai-gateway': moved },
    }
    await invoke('setStoreValue', 'settings', JSON.stringify({ ...settings, ...more }))
  }, apiHost)
  const providers = ['ollama', 'mine', 'openai', 'vercel-ai-gateway']
  await storeChats(
    program.page,
    providers.map(provider => ({ id: provider, name: provider, settings: { provider, modelId: `seer-${provider}` } })),
  )
  const chat = new ChatPage(program.page)
  await program.page.getByTestId('message-input').waitFor()
  for (const provider of providers) {
    await program.page.evaluate(id => location.assign(`#/session/${id}`), provider)
    await program.page.getByRole('heading', { name: provider }).waitFor()
    await chat.send('Who are you?')
    const messages = await chat.see(shown => shown.length === 2 && shown.every(({ generating }) => !generating))
    expect(messages.at(-1)?.text).toBe(`I am seer-${provider}.`)
  }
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
