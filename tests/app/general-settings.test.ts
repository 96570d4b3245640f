// Each setting of the general page and of the keys changes what it names, at once.
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

const folder = mkdtempSync(join(tmpdir(), 'parlane-general-'))
/** What arrives at a proxy, and at those who count how the program is used. */
const asked: string[] = []
const server = createServer((request, response) => {
  asked.push(request.url ?? '')
  response.end('here')
})
let program: Program

beforeAll(async () => {
  // Port 0 lets the system choose a free one. It is known only once the server listens, so the
  // program, which needs the address in its environment, starts after that.
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  // With XDG_CONFIG_HOME in the temporary folder, the autostart entry is written there and not
  // into the desktop of whoever runs the tests.
  program = await startProgram({
    env: {
      XDG_CONFIG_HOME: folder,
      PARLANE_ANALYTICS_ORIGIN: getOrigin(),
      PARLANE_ANALYTICS_ID: 'id',
      PARLANE_ANALYTICS_SECRET: 'secret',
    },
  })
  // The cases below open this chat as chat-0.
  await storeChats(program.page, [{ name: 'Last' }])
})
afterAll(async () => {
  await program?.stop()
  server.close()
  // close only stops new connections, and those kept alive would hold the server open.
  server.closeAllConnections()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * Works only while the server listens, as address() gives null before.
 */
const getOrigin = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}`

async function choose(page: Page, field: string, option: string) {
  await page.getByRole('combobox', { name: field }).click()
  // Matched exactly, so an option that merely contains the name isn't taken.
  await page.getByRole('option', { name: option, exact: true }).click()
}
const readStyle = (page: Page, property: string) =>
  page.evaluate(name => getComputedStyle(document.documentElement).getPropertyValue(name), property)
/**
 * A fetch that fails rejects the whole evaluate and is caught outside it. The inner catch is for
 * an answer that breaks off while its text is read. Either way the result is "nobody".
 */
const read = (page: Page, url: string) =>
  page.evaluate(async url => (await fetch(url)).text().catch(() => 'nobody'), url).catch(() => 'nobody')

/**
 * look may give a value or a promise, as expect.poll waits for both.
 */
type Case = [name: string, change: (page: Page) => Promise<unknown>, look: (page: Page) => unknown, seen: unknown]

// The cases share one program and run in this order, each on what the ones before have left. "no
// Network Proxy" clears the proxy that was just entered, and Language comes last, because the
// others find their controls by English names.
test.each<Case>([
  [
    'Theme',
    page => choose(page, 'Theme', 'Dark Mode'),
    page => page.locator('html').getAttribute('data-theme'),
    'dark',
  ],
  [
    'Color Presets',
    page => page.getByRole('button', { name: 'Mist Blue' }).click(),
    page => readStyle(page, '--parlane-background-primary'),
    '#1c252e',
  ],
  [
    'Font Size',
    page => page.getByRole('slider', { name: 'Font Size' }).press('End'),
    page => readStyle(page, '--parlane-msg-font-size'),
    '22px',
  ],
  [
    'Network Proxy',
    async page => {
      const proxy = page.getByRole('textbox', { name: 'Network Proxy' })
      await proxy.pressSequentially(getOrigin())
      // Typing alone must not switch the proxy; only Enter does, or leaving the field as in the
      // next case.
      expect(await read(page, 'http://service.example/typed')).toBe('nobody')
      await proxy.press('Enter')
    },
    page => read(page, 'http://service.example/entered'),
    'here',
  ],
  [
    'no Network Proxy',
    async page => {
      await page.getByRole('textbox', { name: 'Network Proxy' }).fill('')
      // Leaves the field, which applies the empty value without Enter.
      await page.keyboard.press('Tab')
    },
    page => read(page, 'http://service.example/left'),
    'nobody',
  ],
  [
    'Error Reporting',
    async page => {
      // Nothing may have been reported before people agree to it.
      expect(asked.filter(url => url.includes('collect'))).toEqual([])
      await page.getByRole('checkbox', { name: /anonymous reporting/ }).check()
    },
    async page => {
      // These steps run again at each poll until a report has arrived.
      await page.evaluate(() => location.assign('#/session/chat-0'))
      await page.locator('main h1 + button').click() // of which the program tells
      await page.getByTestId(TestId.settings.sessionSave).click()
      return asked.some(url => url.includes('collect'))
    },
    true,
  ],
  [
    'Launch at system startup',
    page => page.getByRole('switch', { name: 'Launch at system startup' }).click(),
    () => existsSync(join(folder, 'autostart', 'parlane.desktop')),
    true,
  ],
  [
    'Startup Page',
    page => page.getByRole('radio', { name: 'Last Session' }).check(),
    async page => {
      // The address goes back to the start first. Otherwise the reload would keep whatever page
      // was open and prove nothing about the startup page.
      await page.evaluate(() => location.assign('#/'))
      await page.reload()
      await page.getByTestId(TestId.chat.messageInput).waitFor()
      return page.evaluate(() => location.hash)
    },
    '#/session/chat-0',
  ],
  ['Language', page => choose(page, 'Language', 'Deutsch'), page => page.locator('html').getAttribute('lang'), 'de'],
])('%s', async (_, change, look, seen) => {
  const { page } = program
  // Cases leave the page in different places, so each opens the settings anew.
  await page.evaluate(() => location.assign('#/about?settings=general'))
  await page.getByRole('dialog').getByRole('heading', { level: 2 }).last().waitFor()
  await change(page)
  // Polled, as a change may need a moment to reach the page, the proxy or the disk.
  await expect.poll(() => look(page)).toEqual(seen)
})

test('Escape closes the colours that a field offers, and then the settings', async () => {
  const { page } = program
  // The language is German by now, so the button is found by its icon and not by its name.
  await page.getByRole('dialog').locator('button:has(.tabler-icon-plus)').click()
  const dialogs = () => page.getByRole('dialog').count()
  const colors = page.locator('.mantine-ColorPicker-saturation')
  // Opens the colours by moving the focus into the field.
  await page.keyboard.press('Tab')
  await colors.waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(() => colors.count()).toBe(0)
  // The first Escape may close only the colours; the settings have to stay open for the second.
  expect(await dialogs()).toBe(1)
  await page.keyboard.press('Escape')
  await expect.poll(dialogs).toBe(0)
})
