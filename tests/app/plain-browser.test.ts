// The built page without the program around it: plain files on a web server, opened in a browser.
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { join, resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import { type PreviewServer, preview } from 'vite'
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import { TestId } from '../../src/renderer/ui/test-ids'
import { makePdf } from '../services/make-pdf'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { freePort } from './program'
import { storeChats } from './stored-chats'

/** One blue pixel. */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const KEY = 'or-demo-demo-demo-demo-demo'
const files = resolve(process.env.PARLANE_PROGRAM ?? '', '../../renderer')

let service: ModelService
let server: PreviewServer
let browser: Browser
let page: Page
beforeEach(async () => {
  service = await startModelService()
  server = await preview({ configFile: false, build: { outDir: files }, preview: { port: await freePort() } })
  browser = await chromium.launch({ executablePath: findChromium() })
  page = await (await browser.newContext()).newPage()
  // No environment tells such a page of other addresses.
  await page.route('https://api.orvenna.example/**', async route => {
    const { pathname } = new URL(route.request().url())
    await route.fulfill({ response: await route.fetch({ url: service.origin + pathname }) })
  })
  await page.goto(server.resolvedUrls?.local[0] ?? '')
})
afterEach(async () => {
  await browser?.close()
  await server?.close()
  await service?.close()
})

const chat = () => new ChatPage(page)
const isAnswered = (text: string) =>
  chat().see(messages => {
    const answer = messages.at(-1)
    return answer?.role === 'assistant' && answer.text.includes(text) && !answer.generating
  })

async function enterKey() {
  await page.getByRole('button', { name: 'Enter your Orvenna key' }).click()
  await page.locator('input:focus').fill(KEY)
  await page.keyboard.press('Enter')
  await page.getByText('Your key is saved.').waitFor()
  await page.keyboard.press('Escape')
}

test('a question is answered, and the chat is there when the page is loaded anew', async () => {
  // As in browsers that lack them
  await page.addInitScript(() => {
    for (const name of ['scheduler', 'requestIdleCallback', 'cancelIdleCallback'])
      Reflect.deleteProperty(globalThis, name)
  })
  await page.reload()
  const reminder = page.getByRole('complementary').filter({ hasText: 'Download Desktop App' })
  await reminder.getByRole('button', { name: 'Close' }).click()
  await enterKey()
  await chat().send('Is there life on Mars?')
  const messages = await isAnswered('life on Mars')
  await page.reload()
  expect(await isAnswered('life on Mars')).toEqual(messages)
  expect(await reminder.count()).toBe(0)
  await chat().goHome()
  await chat().send('And on Venus?')
  await isAnswered('on Venus')
  expect(JSON.stringify(service.requests.at(-1)?.headers)).toContain(KEY)
})

test('what people take out of one browser is there in another', async () => {
  const message = {
    id: 'm',
    role: 'user' as const,
    contentParts: [{ type: 'image' as const, storageKey: 'picture:1' }],
  }
  await page.addInitScript(() => Reflect.deleteProperty(globalThis, 'showSaveFilePicker')) // as in most browsers
  const picture = 'data:image/png;base64,YWJj'
  await page.evaluate(text => parlaneBridge?.invoke('setStoreBlob', 'picture:1', text), picture)
  await storeChats(page, [{ name: 'Taken along', messages: [message] }])
  const openSettings = (page: Page) => page.evaluate(() => location.assign('#/about?settings=general'))
  await openSettings(page)
  await page.getByRole('button', { name: 'Export Selected Data' }).click()
  const downloading = page.waitForEvent('download')
  await page.getByRole('link', { name: 'Download' }).click()
  const backup = await (await downloading).path()

  const other = await (await browser.newContext()).newPage()
  await other.goto(page.url())
  await openSettings(other)
  const restarted = other.waitForEvent('load')
  await other.locator('input[accept*=zip]').setInputFiles({
    name: 'backup.zip',
    mimeType: 'application/zip',
    buffer: readFileSync(backup),
  })
  await restarted
  expect(await other.evaluate(() => parlaneBridge?.invoke('getStoreBlob', 'picture:1'))).toBe(picture)
  await other.getByText('Taken along').waitFor()
})

test('what an older version has left in the browser opens, and nothing of it stays where nobody would delete it', async () => {
  const old = await browser.newContext()
  await old.addInitScript(() => {
    if (localStorage.getItem('configVersion') !== null) return
    localStorage.setItem('configVersion', '6')
    localStorage.setItem('settings', '{"openaiKey":"sk-old","language":"en"}')
    const messages = [{ id: 'm', role: 'user', content: 'Hello from long ago' }]
    localStorage.setItem('chat-sessions', JSON.stringify([{ id: 'a', name: 'Old chat', type: 'chat', messages }]))
  })
  const first = await old.newPage()
  await first.goto(page.url())
  await first.getByText('Old chat').click()
  await first.getByText('Hello from long ago').waitFor()
  expect(await first.evaluate(() => JSON.stringify(localStorage))).not.toMatch(/sk-old|long ago/)
})

test('files and pictures are read in the page, and are still there for the next question', async () => {
  await enterKey()
  await page.getByTestId(TestId.chat.attachmentFileInput).setInputFiles([
    { name: 'notes.txt', mimeType: 'text/plain', buffer: Buffer.from('Zoë was here') },
    { name: 'paper.pdf', mimeType: 'application/pdf', buffer: makePdf(['氷河が溶ける'], { japanese: true }) },
    { name: 'dot.png', mimeType: 'image/png', buffer: Buffer.from(DOT, 'base64') },
  ])
  await page.locator('.input-card img').waitFor()
  await chat().send('What do they say?')
  await isAnswered('What do they say?')
  await page.reload()
  await page.getByTestId('message-input').waitFor()
  await chat().send('Again, please')
  await isAnswered('Again, please')
  const asked = service.requests.findLast(request => request.asked?.messages.at(-1)?.text.includes('Again, please'))
  for (const part of ['Zoë was here', '氷河が溶ける', 'data:image/png']) {
    expect(JSON.stringify(asked?.body)).toContain(part)
  }
})

test('two tabs never write over each other: one has the chats, and the other gets them with all that was written', async () => {
  await enterKey()
  await chat().send('Asked in the first tab')
  await isAnswered('Asked in the first tab')
  await page.getByTestId(TestId.chat.messageInput).fill('Half a thought')
  const first = page
  page = await first.context().newPage()
  await page.goto(first.url())
  await page.getByRole('button', { name: 'Use it here' }).click()
  await page.getByTestId(TestId.chat.messageInput).waitFor()
  await isAnswered('Asked in the first tab')
  expect(await page.getByTestId(TestId.chat.messageInput).inputValue()).toBe('Half a thought')
  await page.getByTestId(TestId.chat.messageInput).fill('A whole thought')
  await first.getByRole('button', { name: 'Use it here' }).click()
  await expect.poll(() => first.getByTestId(TestId.chat.messageInput).inputValue()).toBe('A whole thought')
  await page.getByText('Parlane is open in another tab').waitFor()
})

test('the page for previews shows nothing to others, who could otherwise read the chats with it', async () => {
  const [name] = readdirSync(join(files, 'assets')).filter(file => file.startsWith('preview-frame'))
  const address = new URL(`assets/${name}`, page.url()).href
  await page.goto(service.origin) // any other page of this machine
  await page.evaluate(async address => {
    const frame = Object.assign(document.createElement('iframe'), { src: address })
    document.body.append(frame)
    await new Promise(resolve => frame.addEventListener('load', resolve))
    setInterval(() => frame.contentWindow?.postMessage({ type: 'html', code: 'I am one of yours' }, '*'), 50)
  }, address)
  const shown = page
    .frames()[1]
    ?.evaluate(
      () =>
        new Promise(resolve => addEventListener('message', () => resolve(document.querySelector('iframe')?.srcdoc))),
    )
  expect(await shown).toBe('')
})

test('another page of the same machine can not show it, and have people click into their chats', async () => {
  await storeChats(page, [{ name: 'Plans' }])
  await page.getByText('Plans').first().waitFor()
  const shown = `<iframe src="${page.url()}"></iframe>`
  const other = createServer((_, answer) => answer.end(shown))
  onTestFinished(() => void other.close())
  const port = await freePort()
  await once(other.listen(port), 'listening')
  page = await page.context().newPage()
  await page.goto(`http://localhost:${port}`)
  const frame = page.frameLocator('iframe')
  await frame.getByText('Parlane opens only in a tab of its own').waitFor()
  expect(await frame.getByText('Plans').count()).toBe(0)
})
