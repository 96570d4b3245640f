/*
 * Drives the real window to check what surrounds the chats: addresses, history, the settings and
 * the start. The first group shares one program, and each of its tests begins on the About page of
 * a wide window; steps go through the address, the keyboard or buttons, and then wait for
 * headings. The test of the key has a program and a service of its own. The last group prepares a
 * profile with a first run, edits its files while nothing runs, and starts again with a link.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import { type Program, startProgram } from './program'
import { type StoredChat, storeChats } from './stored-chats'

const WIDE = { width: 1000, height: 700 }
const NARROW = { width: 400, height: 700 }

describe('getting about', () => {
  let program: Program
  let page: Page

  beforeAll(async () => {
    program = await startProgram()
    page = program.page
  })
  afterAll(() => program?.stop())
  // Goes home first, so that the step to About is a real change of address even if the last test
  // ended there. This also leaves a page below About for Back to reach, and closes settings that
  // were left open.
  beforeEach(async () => {
    await page.setViewportSize(WIDE)
    await type('/')
    await type('/about')
    await title('About').waitFor()
  })

  // Only the part after # changes, so the page is not loaded anew and the history gets a step, as
  // if people typed the address. It returns before the new page is shown, so wait for a heading
  // afterwards.
  const type = (path: string) => page.evaluate(path => location.assign(`#${path}`), path)
  // Pages have a heading of level 1 and sections in the dialog one of level 2. That keeps the
  // About page apart from anything in the settings above it.
  const title = (name: string) => page.getByRole('heading', { name, level: 1 })
  const settings = () => page.getByRole('dialog', { name: 'Settings' })
  const section = (name: string) => settings().getByRole('heading', { name, level: 2 })
  const openSettings = () => page.keyboard.press('Control+,')
  const gone = () => settings().waitFor({ state: 'detached' })

  test('settings lie over the page, and Back, Forward and Escape know that', async () => {
    await openSettings()
    await section('Orvenna 模型服务').waitFor()
    await settings().getByRole('button', { name: 'General Settings' }).click()
    await section('General Settings').waitFor()
    await page.keyboard.press('Escape')
    await gone()
    expect(await title('About').isVisible()).toBe(true)

    // One step forward shows the section that was opened first, not General Settings. So Escape
    // has to go back over all steps made inside the dialog, down to the page below it.
    await page.goForward()
    await section('Orvenna 模型服务').waitFor()
    await page.goBack()
    await gone()
    // With the dialog gone, the next step back leaves About itself. Forward then stops at About,
    // without the settings, which are one step further on.
    await page.goBack()
    await title('About').waitFor({ state: 'detached' })
    await page.goForward()
    await title('About').waitFor()
    expect(await settings().count()).toBe(0)
  })

  test('a double click closes the settings, and does not lead back once more', async () => {
    await openSettings()
    await settings().getByRole('button', { name: 'Close' }).dblclick()
    await gone()
    await title('About').waitFor()
    // The second click must not count as another step back, which would end at '#/'. The exact
    // address also shows that nothing about the settings is left in it.
    expect(await page.evaluate(() => location.hash)).toBe('#/about')
  })

  test('the same settings page can be asked for again after moving on inside the dialog', async () => {
    await openSettings()
    await settings().getByRole('button', { name: 'General Settings' }).click()
    await section('General Settings').waitFor()
    await openSettings()
    await section('Orvenna 模型服务').waitFor()
  })

  // The open section has to be in the address for this, since a reload forgets whatever the page
  // kept in memory. Closing must work afterwards too, although the dialog was not opened by this
  // page.
  test('a reload shows the same page with the same dialog', async () => {
    await openSettings()
    await section('Orvenna 模型服务').waitFor()
    await page.reload()
    await section('Orvenna 模型服务').waitFor()
    await settings().getByRole('button', { name: 'Close' }).click()
    await gone()
    await title('About').waitFor()
  })

  // The settings part may be a short name or a whole path: %2Fsettings%2Fnowhere reads
  // /settings/nowhere. Unknown or empty values fall back to the first section instead of an empty
  // dialog. Escape has to lead to About here as well, where the dialog came straight from an
  // address.
  test.each([
    ['a section in short', '/about?settings=general', 'General Settings'],
    ['a section that nobody knows', '/about?settings=%2Fsettings%2Fnowhere', 'Orvenna 模型服务'],
    ['no section', '/about?settings=', 'Orvenna 模型服务'],
    ['the page of a provider', '/about?settings=provider/openai', 'OpenAI'],
  ])('an address may name %s', async (_, path, heading) => {
    await type(path)
    await section(heading).waitFor()
    await page.keyboard.press('Escape')
    await gone()
    await title('About').waitFor()
  })

  test('an unknown path leads home and leaves no trace', async () => {
    await type('/dev/storage')
    await expect.poll(() => page.evaluate(() => location.hash)).toBe('#/')
    // One step back must reach About. If the unknown path had stayed in the history, Back would
    // land on it and be sent home again, and people could never get past it.
    await page.goBack()
    await title('About').waitFor()
  })

  test('whoever uses the buttons around a chat can write on at once', async () => {
    await type('/')
    for (const name of ['Collapse', 'Expand', 'New Chat']) {
      await page.getByRole('button', { name, exact: true }).click()
      await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe('TEXTAREA')
    }
  })

  test('on a narrow window the settings are a page: first the sections, then one of them', async () => {
    await page.setViewportSize(NARROW)
    await openSettings()
    await title('Settings').waitFor()
    await page.getByRole('button', { name: 'General Settings' }).click()
    await page.getByRole('combobox', { name: 'Theme' }).waitFor()
    // The list of sections must make way for the one that was chosen, unlike in the wide dialog,
    // where both are there together.
    expect(await page.getByRole('button', { name: 'General Settings' }).count()).toBe(0)
    await page.getByRole('button', { name: 'Back' }).click()
    await page.getByRole('button', { name: 'About' }).click()
    await title('About').waitFor()

    await page.goBack()
    await title('Settings').waitFor()
    // Settings that were opened as a page stay one when the window grows: the section shows, but
    // no dialog appears.
    await page.setViewportSize(WIDE)
    await page.getByRole('heading', { name: 'Orvenna 模型服务' }).waitFor()
    expect(await settings().count()).toBe(0)
  })

  // The counterpart of the test above: settings that began as a dialog stay one on a narrow
  // window, where Back leads from the section to the list.
  test('a dialog that became narrow still leads to every section', async () => {
    await openSettings()
    await section('Orvenna 模型服务').waitFor()
    await page.setViewportSize(NARROW)
    await settings().getByRole('button', { name: 'Back' }).click()
    await settings().getByRole('button', { name: 'General Settings' }).click()
    await section('General Settings').waitFor()
  })
})

test('a new user finds the field for the key, saves it, and sees the newest models', async () => {
  // This model exists only in the catalogue of this service, so seeing its name proves that the
  // list was fetched and not built in.
  const models = [{ id: 'new-model', name: 'A Model of Tomorrow', input: ['text'] }]
  const service = await startModelService({
    catalogue: () => ({ schemaVersion: 1, models, defaultModel: 'new-model' }),
  })
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  // Registered as soon as both are running, so that they are also closed if a later step fails.
  onTestFinished(async () => {
    await program.stop()
    await service.close()
  })
  const { page } = program
  await page.getByRole('button', { name: 'Settings' }).click()
  const field = page.getByRole('textbox', { name: '个人 API Key' })
  await field.fill('my password')
  await field.press('Enter')
  await page.getByText('请填写本站生成的完整 API Key，不是登录密码。').waitFor()
  // The blanks around the key are on purpose, as copying often brings them along. The field must
  // show the key without them in the end.
  await field.fill(' or-demo-demo-demo-demo-demo ')
  await page.getByRole('button', { name: '保存个人密钥' }).click()
  await page.getByText('个人密钥已保存。').waitFor()
  await page.getByText('A Model of Tomorrow').waitFor()
  expect(await field.inputValue()).toBe('or-demo-demo-demo-demo-demo')
})

describe('a start with a link', () => {
  const link = 'parlane://provider/import?config=eyJhIjoxfQ%3D%3D'
  let userData: string
  let program: Program | undefined

  beforeEach(() => {
    userData = mkdtempSync(join(tmpdir(), 'parlane-link-'))
  })
  afterEach(async () => {
    await program?.stop()
    rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
  })

  // Leaves a profile behind as if its user had last been in this chat. The run made here is
  // stopped here too; `program` is for the start that a test is about.
  async function closeWithLastChat(chat: StoredChat) {
    const { page, stop } = await startProgram({ userData })
    await page.getByTestId('message-input').waitFor()
    await storeChats(page, [chat])
    // The value is kept as JSON, hence the quotes within the quotes. chat-0 is the id of the first
    // chat that storeChats puts in.
    await page.evaluate(() => localStorage.setItem('_currentSessionIdCachedAtom', '"chat-0"'))
    // The file may be changed only after the program has ended, since a running one could write
    // its own settings over it. The spreads keep all other settings and change the start page
    // alone.
    await stop()
    const file = join(userData, 'config.json')
    const stored = JSON.parse(readFileSync(file, 'utf8'))
    writeFileSync(file, JSON.stringify({ ...stored, settings: { ...stored.settings, startupPage: 'session' } }))
  }

  test('shows the last chat, and over it what the link is about', async () => {
    await closeWithLastChat({ name: 'Last' })
    program = await startProgram({ userData, args: [link] })
    const { page } = program
    await page.getByRole('dialog', { name: 'Settings' }).getByRole('heading', { name: 'Orvenna' }).waitFor()
    await page.keyboard.press('Escape')
    // The chat must have been opened under the dialog: once the settings are closed, its address
    // is what remains.
    await expect.poll(() => page.evaluate(() => location.hash)).toBe('#/session/chat-0')
  })

  test('does not look for a chat that was put away', async () => {
    // The remembered id still points to this chat, but it is hidden and archived. The start has to
    // notice that and open something else below the settings.
    await closeWithLastChat({ name: 'Last', hidden: true, archivedAt: 1 })
    program = await startProgram({ userData, args: [link] })
    const { page } = program
    await page.getByRole('dialog', { name: 'Settings' }).waitFor()
    await page.keyboard.press('Escape')
    // Waits until no dialog of any kind is left, so that the address is read after closing has
    // changed it.
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    expect(await page.evaluate(() => location.hash)).not.toContain('session')
  })
})
