// Pages that models have made are put where others can open them, in the real window.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import { type HostedService, LOGIN_CODE, startHostedService } from '../services/hosted-service'
import type { Step } from '../services/replies'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
let service: HostedService
let program: Program

beforeAll(async () => {
  service = await startHostedService()
  program = await startProgram({ userData, env: { ...service.env, PARLANE_ORVENNA_ORIGIN: service.origin } })
  const settings = { ...WORK_MODE, provider: 'parlane-ai', modelId: 'qwen3.8-flash' }
  await storeChats(program.page, [
    { id: 'kites', name: 'Kites', settings },
    { id: 'tides', name: 'Tides', settings },
  ])
  await signIn()
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 20 })
})

const press = (name: string | RegExp) => program.page.getByRole('dialog').getByRole('button', { name }).last().click()
const address = () => program.page.getByRole('dialog').getByRole('textbox', { name: 'Link only' }).inputValue()
const countPublished = () => service.requests.filter(({ path }) => path === '/v1/sites/inline').length

/** From the page of the model service, where people look for it. */
async function signIn() {
  const { page } = program
  await page.evaluate(() => location.assign('#/?settings=provider'))
  await page.getByRole('button', { name: 'ParlaneAI' }).click()
  await page.getByTestId('account-login').click()
  await page.getByTestId('account-email').fill('ann@example.com')
  await page.getByTestId('account-email').press('Enter')
  await page.getByTestId('account-code').fill(LOGIN_CODE)
  await page.getByTestId('account-address').getByText('ann@example.com').waitFor()
  await page.getByTestId('settings-close').click()
}

async function ask(chat: string, steps: Step[], answer: string) {
  await program.page.evaluate(id => location.assign(`#/session/${id}`), chat)
  for (const step of steps) service.script([step])
  service.script(answer)
  const shown = new ChatPage(program.page)
  await shown.send(`Make a page ${crypto.randomUUID()}`)
  await shown.see(messages => messages.at(-1)?.role === 'assistant' && messages.at(-1)?.generating === false)
}

const write = (file_path: string, content: string): Step => ({ toolCall: 'write_file', input: { file_path, content } })
const handOver = (file_path: string): Step => ({
  toolCall: 'create_download',
  id: 'call_0',
  input: { file_path, display_name: 'Page' },
})

test('a page is published once by a hasty click, and changed in its place whatever became of the key', async () => {
  const { page } = program
  await ask('kites', [], '```html\n<h1>Kites</h1>\n```')
  await page.getByRole('button', { name: 'Publish Webpage' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Publish', exact: true }).dblclick()
  const url = await address()
  expect(await (await fetch(url)).text()).toContain('<h1>Kites</h1>')
  expect([service.pages.size, countPublished()]).toEqual([1, 1])
  await press('Close')

  service.refusePublishKeys()
  await page.getByRole('button', { name: 'Publish Webpage' }).click()
  await press(/^Publish$/)
  expect(await address()).toBe(url)
  await press('Close')

  service.pages.clear()
  await page.getByRole('button', { name: 'Publish Webpage' }).click()
  await press(/^Publish$/)
  await page.getByText('This page can no longer be updated').waitFor()
  await press('Try Again')
  await press(/^Publish$/)
  expect(await address()).not.toBe(url)
  await press('Close')
})

test('a page of several files works in the preview and at its address, and takes no other page’s place', async context => {
  const { page } = program
  const { available } = await page.evaluate(() => parlaneBridge!.invoke('sandbox:check-availability'))
  context.skip(!available, 'this machine can make no closed room')
  const html =
    '<link rel="stylesheet" href="css/sea.css"><img src="dot.svg" alt=""><p id="said"></p><script src="say.js"></script>'
  const files = [
    write('site/index.html', html),
    write('site/css/sea.css', 'p { color: rgb(1, 2, 3) }'),
    write('site/dot.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'),
    write('site/say.js', "onload = () => { said.textContent = 'Wide ' + document.images[0].naturalWidth }"),
  ]
  const browser = await chromium.launch({ executablePath: findChromium() })
  onTestFinished(() => browser.close())
  const reader = await browser.newPage()
  const urls: string[] = []
  // Both chats number their calls alike.
  for (const chat of ['kites', 'tides']) {
    await ask(chat, [...files, handOver('site/index.html')], 'Here it is.')
    await page.getByRole('group', { name: 'Artifacts' }).getByRole('button', { name: 'Preview' }).click()
    await page.frameLocator('iframe[title="Preview"]').getByText('Wide 30').waitFor()
    await press('Publish Webpage')
    await press(/^Publish$/)
    urls.push(await address())
    await reader.goto(urls.at(-1) ?? '')
    const said = reader.getByText('Wide 30')
    expect(await said.evaluate(element => getComputedStyle(element).color)).toBe('rgb(1, 2, 3)')
    await press('Close')
    await press('Close')
  }
  expect(new Set(urls).size).toBe(2)
})

test('what a service took before the connection was lost is not sent again, but people can try again', async () => {
  const { page } = program
  await ask('tides', [], '```html\n<h1>Ebb</h1>\n```')
  const requests = countPublished()
  service.interfere = path => (path === '/v1/sites/inline' ? { body: undefined, isLost: true } : undefined)
  onTestFinished(() => {
    service.interfere = () => undefined
  })
  await page.getByRole('button', { name: 'Publish Webpage' }).focus()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor()
  await press(/^Publish$/)
  await page.getByRole('dialog').getByRole('alert').waitFor()
  expect(countPublished()).toBe(requests + 1)
  service.interfere = () => undefined
  await page.keyboard.press('Enter') // "Try Again"
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^Publish$/ })
    .waitFor()
  await page.keyboard.press('Enter')
  expect(await (await fetch(await address())).text()).toContain('Ebb')
  expect(countPublished()).toBe(requests + 2)
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('who has signed out is asked to sign in before anything is published', async () => {
  const { page } = program
  await page.evaluate(() => location.assign('#/?settings=parlane-ai'))
  await page.getByTestId('account-logout').click()
  await page.getByTestId('account-login').waitFor()
  await page.getByTestId('settings-close').click()
  await page.evaluate(() => location.assign('#/session/kites'))
  const before = countPublished()
  await page.getByRole('button', { name: 'Publish Webpage' }).first().click()
  await press('Sign in')
  await page.getByTestId('account-login').waitFor()
  expect(countPublished()).toBe(before)
})
