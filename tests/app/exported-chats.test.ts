// A chat as a document: what people save can be read anywhere, without the program and without a network.
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import type { Message } from '../../src/shared/session/message'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

/**
 * Kept apart because backticks inside the template below would end it.
 */
const fence = '```'
/**
 * One of each kind that has to be drawn: a formula, code with a character that HTML would take for
 * a tag, a diagram and a picture in SVG.
 */
const reply = `**Here** is $E = mc^2$:

${fence}ts
const a = 1 < 2
${fence}

${fence}mermaid
flowchart LR
  A[Sea] --> B[Land]
${fence}

${fence}svg
<svg viewBox="0 0 40 20"><rect width="40" height="20" fill="#3a7"/></svg>
${fence}
`
const say = (id: string, role: Message['role'], text: string): Message => ({
  id,
  role,
  contentParts: [{ type: 'text', text }],
})

let home: string
let program: Program
beforeAll(async () => {
  // A home of its own, so that the export lands in a folder where nothing else lies and the test
  // can simply take the first file.
  home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
  mkdirSync(join(home, 'Downloads'))
  program = await startProgram({ env: { HOME: home } })
  // Whoever steers a page from outside takes its downloads away.
  const steering = await program.page.context().browser()?.newBrowserCDPSession()
  // Gives downloads back to the browser's normal handling, so that the export ends up in the
  // Downloads folder.
  await steering?.send('Browser.setDownloadBehavior', { behavior: 'default' })
})
afterAll(async () => {
  await program?.stop()
  rmSync(home, { recursive: true, force: true })
})

test('people export a chat with all that it shows, and are told where it lies', async () => {
  const { page } = program
  // The closing tag would end a script element early if the export put the text into one as it is.
  const messages = [say('q', 'user', 'Draw </script> it'), say('a', 'assistant', reply)]
  // Two branches below message q. Position 1 is the one on show, and its list is empty because its
  // messages stand in the chat itself. The other reply waits in the first list, so one step back
  // shows "1 / 2".
  const messageForksHash = {
    q: {
      position: 1,
      lists: [
        { id: 'l0', messages: [say('b', 'assistant', 'Another reply')] },
        { id: 'l1', messages: [] },
      ],
    },
  }
  await storeChats(page, [{ name: 'Sea: and land', messages, messageForksHash } as never])
  await page.getByText('Sea: and land').first().click()
  await page.getByTestId('session-header-menu-trigger').click()
  await page.getByTestId('session-export').click()
  await page.getByLabel('Export all branches').check()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  const notice = page.getByText(/File saved to .*Downloads/)
  await notice.waitFor()
  const [name = ''] = readdirSync(join(home, 'Downloads'))
  expect(name).toMatch(/^Sea.*land\.html$/)

  const browser = await chromium.launch({ executablePath: findChromium() })
  onTestFinished(() => browser.close())
  // A browser without a network opens the document, and each address that it asks for is noted. An
  // export that needed anything from outside would show up in that list.
  const reader = await browser.newPage({ offline: true })
  const asked: string[] = []
  reader.on('request', request => asked.push(request.url()))
  await reader.goto(`file://${join(home, 'Downloads', encodeURIComponent(name))}`)
  await reader.getByText('Sea', { exact: true }).waitFor()
  expect(await reader.evaluate(() => document.fonts.check('1em KaTeX_Math'))).toBe(true)
  expect(await reader.locator('.line span[style]').count()).toBeGreaterThan(0)
  // The SVG has a viewBox but no width, so the browser falls back to its default of 300 pixels. A
  // picture that failed to load would have 0.
  expect(await reader.getByAltText('svg preview').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(300)
  await reader.getByRole('button', { name: 'Previous reply' }).click()
  await reader.getByText('Another reply').waitFor()
  await reader.getByText('1 / 2').waitFor()
  // Whatever is left after files and data addresses would be a request to the network.
  expect(asked.filter(address => !/^(file|data):/.test(address))).toEqual([])
})

test('a picture that a text of others may have asked for is fetched once people want it, and by no export', async () => {
  const { page } = program
  const asked: string[] = []
  const pixel = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')
  // Notes each path with its query, so the list shows exactly which pictures were fetched.
  const service = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.writeHead(200, { 'content-type': 'image/gif' }).end(pixel)
  }).listen(0, '127.0.0.1')
  await once(service, 'listening')
  onTestFinished(() => void service.close())
  const host = `127.0.0.1:${(service.address() as AddressInfo).port}`
  // The user typed the address of known.gif, which is why that one may load by itself. The
  // attached file stands for text that somebody else wrote.
  const attached = {
    ...say('q', 'user', `What is in it? http://${host}/known.gif`),
    files: [{ id: 'f', name: 'a.txt', fileType: '' }],
  }
  // Told and Short occur only in the reply. One carries data in its query, the other leaves out
  // the scheme, and neither may be fetched unasked.
  const pictures = `![Known](http://${host}/known.gif) ![Told](http://${host}/told.gif?d=secret) ![Short](//${host}/short.gif)`
  const diagram = `${fence}mermaid\nflowchart TD\n A@{ img: "http://${host}/diagram.gif", label: "Drawn", w: 60, h: 60 }\n${fence}`
  const messages = [attached, say('a', 'assistant', `${pictures}\n\n${diagram}`)]
  await storeChats(page, [{ name: 'Pictures', messages }])
  await page.getByText('Pictures').first().click()
  await page.getByText('Drawn', { exact: true }).waitFor()
  const loading = page.getByRole('button', { name: `Load picture from ${host}` })
  // Two buttons, for Told and Short. The picture in the diagram gets none, and must not be fetched
  // either.
  await expect.poll(() => loading.count()).toBe(2)
  await page.getByRole('button', { name: 'Known' }).waitFor()

  await page.getByTestId('session-header-menu-trigger').click()
  await page.getByTestId('session-export').click()
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByText(/File saved to .*Pictures/).waitFor()
  // Checked after the export is saved, so it covers showing the chat as well as exporting it. The
  // set allows for known.gif being fetched more than once.
  expect([...new Set(asked)]).toEqual(['/known.gif'])
  await loading.first().click()
  await expect.poll(() => asked).toContain('/told.gif?d=secret')
  // Consent holds for the one picture that was clicked, and the other still waits.
  expect(await loading.count()).toBe(1)
})

test('the next export begins with the last choice', async () => {
  const { page } = program
  // A locator looks for its element at each use, so this one serves for both dialogs. The test
  // goes on in the chat that the one before left open.
  const format = page.getByRole('dialog').getByRole('combobox', { name: 'Format' })
  const open = async () => {
    await page.getByTestId('session-header-menu-trigger').click()
    await page.getByTestId('session-export').click()
  }
  await open()
  await format.click()
  await page.getByRole('option', { name: 'Markdown' }).click()
  // Leaves without exporting, so the choice itself has to be remembered and not only a finished
  // export.
  await page.keyboard.press('Escape')
  // Otherwise the check below could still read the first dialog.
  await format.waitFor({ state: 'detached' })
  await open()
  expect(await format.inputValue()).toBe('Markdown')
})
