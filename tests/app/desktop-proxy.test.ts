// An office, where the proxy that the desktop names is the only way out.
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { startProgram } from './program'
import { storeChats } from './stored-chats'
import { setSystemProxy } from './system-proxy'

/** Nobody but the proxy can find a host of this name. */
const ORIGIN = 'http://models.example'
/**
 * Spread before the settings of a test, which can thus override it. The language matters, as the
 * tests find controls by their English names.
 */
const KNOWN_USER = { __version: 6, languageInited: true, language: 'en' }

/**
 * Everything that the program reads at its start has to exist before it: the service, the settings
 * file and the proxy, whose address goes into the desktop's settings. At the end the program stops
 * first, then the proxy, then the folder goes, and the service closes last.
 */
async function startInOffice(settings = {}) {
  const service = await startModelService({ reply: () => 'I got it.' })
  onTestFinished(() => service.close())
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 5 }))
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings: { ...KNOWN_USER, ...settings } }))
  const desktop = setSystemProxy(join(userData, 'home'), await startProxy(service.origin))
  const program = await startProgram({ userData, env: { ...desktop, PARLANE_ORVENNA_ORIGIN: ORIGIN } })
  onTestFinished(() => program.stop())
  return { service, program, chat: new ChatPage(program.page) }
}

test('a service that refuses the page is reached through the main process', async () => {
  // The host exists for the proxy alone, so the reply at the end can only have come by way of it.
  const mine = { apiKey: 'key', apiHost: `${ORIGIN}/v1`, models: [{ modelId: 'seer' }], useProxy: true }
  const { program, chat } = await startInOffice({
    customProviders: [{ id: 'mine', name: 'Mine', type: 'openai', isCustom: true }],
    providers: { mine },
  })
  await storeChats(program.page, [{ id: 'office', name: 'Office', settings: { provider: 'mine', modelId: 'seer' } }])
  await program.page.getByTestId('message-input').waitFor()
  // Changing the hash switches the view without loading the page anew.
  await program.page.evaluate(() => location.assign('#/session/office'))
  await program.page.getByRole('heading', { name: 'Office' }).waitFor()
  await chat.send('Hello')
  await chat.see(messages => messages.at(-1)?.text === 'I got it.')
})

test('a picture of more than 1 MB reaches the model like a short text', async () => {
  const { service, program, chat } = await startInOffice()
  // Compares only the end of the chat, as many messages as there are texts given: two texts are
  // held against the last two messages.
  const see = (...texts: string[]) =>
    expect.poll(async () => (await chat.read()).slice(-texts.length).map(({ text }) => text)).toEqual(texts)

  await chat.send('A text')
  await see('A text', 'I got it.')
  await attachNoise(program.page)
  await chat.send('A picture')
  await see('A picture', 'I got it.')
  const question = service.requests.find(({ asked }) => asked?.messages.at(-1)?.pictures)
  // 600 by 600 pixels with three random bytes each are 1,080,000 bytes that hardly shrink, and
  // base64 makes about 1,440,000 characters of them.
  expect(JSON.stringify(question?.body).length).toBeGreaterThan(1_000_000)
})

test('whoever takes out a proxy of their own is back at that of the desktop', async () => {
  // Nothing here listens at this address, so as long as the setting holds, no reply can arrive.
  const { program, chat } = await startInOffice({ proxy: 'http://127.0.0.1:9' })
  const { page } = program
  await page.evaluate(() => location.assign('#/?settings=general'))
  const proxy = page.getByRole('textbox', { name: 'Network Proxy' })
  // The stored value has to be in the field before it is emptied, or the test would not show that
  // anything was taken out.
  await expect.poll(() => proxy.inputValue()).toBe('http://127.0.0.1:9')
  await proxy.fill('')
  await proxy.press('Enter')
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await chat.send('Hello')
  await chat.see(messages => messages.at(-1)?.text === 'I got it.')
})

/** A picture that can't be made small. */
async function attachNoise(page: Page): Promise<void> {
  // The function runs inside the page, so it can use nothing from this module and makes the
  // picture there.
  await page.getByTestId('attachment-image-input').evaluate(async input => {
    const canvas = new OffscreenCanvas(600, 600)
    // Four bytes a pixel, the fourth being opacity: indexes 3, 7, 11 and so on get 255. Full
    // opacity keeps the random colours as they are, where transparent pixels would lose theirs on
    // the canvas.
    const noise = Uint8ClampedArray.from({ length: 4 * 600 * 600 }, (_, at) =>
      at % 4 === 3 ? 255 : Math.random() * 256,
    )
    canvas.getContext('2d')?.putImageData(new ImageData(noise, 600), 0, 0)
    // A script can't construct a FileList, but a DataTransfer hands one out.
    const files = new DataTransfer()
    files.items.add(new File([await canvas.convertToBlob()], 'noise.png', { type: 'image/png' }))
    Object.assign(input, { files: files.files })
    // Setting the files by script fires no event, so the page would not notice them. It bubbles to
    // reach listeners further up.
    input.dispatchEvent(new Event('change', { bubbles: true }))
  })
  await page.getByRole('img', { name: 'Image' }).waitFor()
}

/** Hands every plain request to the service, whatever host it names. */
async function startProxy(origin: string): Promise<string> {
  const proxy = createServer((incoming, response) => {
    const { url = '', method, headers } = incoming
    const { pathname, search } = new URL(url)
    const onward = request(`${origin}${pathname}${search}`, { method, headers }, answer => {
      response.writeHead(answer.statusCode ?? 502, answer.headers)
      // Piped rather than collected, so a reply that comes in pieces is passed on in pieces.
      answer.pipe(response)
    })
    incoming.pipe(onward)
  })
  onTestFinished(() => {
    // Closing the server alone would leave connections in use open, and wait for them.
    proxy.closeAllConnections()
    proxy.close()
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  proxy.listen(0, '127.0.0.1')
  await once(proxy, 'listening')
  return `127.0.0.1:${(proxy.address() as AddressInfo).port}`
}
