// The built page without the program around it: plain files on a web server, opened in a browser.
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import { type PreviewServer, preview } from 'vite'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { freePort } from './program'
import { storeChats } from './stored-chats'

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
  page = await browser.newPage()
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

test('a question is answered, and the chat is there when the page is loaded anew', async () => {
  const chat = new ChatPage(page)
  await page.getByRole('button', { name: 'Enter your Orvenna key' }).click()
  await page.locator('input:focus').fill(KEY)
  await page.keyboard.press('Enter')
  await page.getByText('Your key is saved.').waitFor()
  await page.keyboard.press('Escape')

  await chat.send('Is there life on Mars?')
  const isAnswered = () =>
    chat.see(([, answer]) => answer?.text.includes('life on Mars') === true && !answer.generating)
  const messages = await isAnswered()
  await page.reload()
  expect(await isAnswered()).toEqual(messages)
  await chat.goHome()
  await chat.send('And on Venus?')
  await chat.see(([, answer]) => answer?.text.includes('on Venus') === true)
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
