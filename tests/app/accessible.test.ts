// Looks over every screen for what shuts people out or gets into their way.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import axe from 'axe-core'
import type { Page } from 'playwright'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { catalogues } from '../../src/renderer/locales/catalogues'
import en from '../../src/renderer/locales/en.json'
import ownTexts from '../../src/renderer/locales/own-texts.json'
import { TestId } from '../../src/renderer/ui/test-ids'
import type { ImageGeneration } from '../../src/shared/session/image-generation'
import { drawPicture } from '../services/draw-picture'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type ModelService, startModelService } from '../services/model-service'
import { WAYS } from './attach-files'
import { preferPlainChats } from './chat-page'
import { until } from './desktop'
import { findFaults } from './find-faults'
import { type Program, startProgram } from './program'
import { storeValues } from './stored-chats'
import { storePictureRecords } from './stored-pictures'

/** As people get there: the path, what the screen shows when it is ready, and what to do then. */
const screens: [name: string, path: string, ready: string, then?: (page: Page) => Promise<unknown>][] = [
  ['home', '/', `[data-testid=${TestId.chat.messageInput}]`],
  ['a chat', '/session/ID', `[data-testid=${TestId.message.item}]`],
  ['the settings of a chat', '/session/ID', 'main h1 + button', showSessionSettings],
  ['the threads of a chat', '/session/ID', `[data-testid=${TestId.message.item}]`, showThreads],
  ['the text of a file', '/session/ID', `[data-testid=${TestId.message.item}]`, showFileText],
  ['files in a draft', '/', `[data-testid=${TestId.chat.messageInput}]`, attachFiles],
  ['what is wrong with a file', '/', `[data-testid=${TestId.chat.messageInput}]`, explainFile],
  ['the copilots', '/copilots', 'main h2'],
  ['the scenarios for new people', '/about', 'main h1', showScenarios],
  ['the published copilots', '/copilots/featured', 'main li'],
  ['a published copilot', '/copilots/featured', 'main li', showCopilot],
  ['copilots that were searched for', '/copilots/search?q=ferry', 'main li'],
  ['a report', '/session/ID', `[data-testid=${TestId.message.item}]`, reportReply],
  ['the page for pictures', '/image-creator', 'main h2'],
  ['pictures of which one failed', '/image-creator', 'main h2', showPictures],
  ['pictures in a chat', '/session/pictures', 'main [role=group] img'],
  ['about', '/about', 'main h1'],
  ['the guide', '/guide', 'main h1'],
  ['the model service', '/about?settings=provider', '[role=dialog] input'],
  ['a model provider', '/about?settings=provider/openai', '[role=dialog] li'],
  ['the account of the hosted service', '/about?settings=parlane-ai', '[role=dialog] h2'],
  ['the default models', '/about?settings=default-models', '[role=dialog] h2'],
  ['the keyboard shortcuts', '/about?settings=hotkeys', '[role=dialog] table'],
  ['the general settings', '/about?settings=general', '[role=dialog] input'],
  ['a backup that is none', '/about?settings=general', '[role=dialog] input', restoreNothing],
  ['a new colour preset', '/about?settings=general', '[role=dialog] input', addPreset],
  ['the agent', '/about?settings=agent', '[role=dialog] textarea:enabled'],
  ['a notice', '/about?settings=agent', '[role=dialog] textarea:enabled', saveSoul],
  ['the web search', '/about?settings=web-search', '[role=dialog] input'],
  ['the MCP servers', '/about?settings=mcp', '[role=dialog] h2'],
  ['a new MCP server', '/about?settings=mcp', '[role=dialog] h2', addServer],
  ['the knowledge bases', '/about?settings=knowledge-base', '[role=dialog] h3', showDocuments],
  ['a new knowledge base', '/about?settings=knowledge-base', '[role=dialog] h3', addKnowledgeBase],
  ['the document parser', '/about?settings=document-parser', '[role=dialog] input'],
  ['the chat settings', '/about?settings=chat', '[role=dialog] h2'],
  ['the archived chats', '/about?settings=archive', '[role=dialog] h2'],
  ['the skills', '/about?settings=skills', '[role=dialog] h4'],
  ['an open list', '/about?settings=general', '[role=dialog] input', page => page.getByRole('combobox').last().click()],
  ['the settings as a page', '/settings', 'main nav button'],
  ['a search', '/session/ID', `[data-testid=${TestId.message.item}]`, searchChats],
  ['the sidebar', '/about', 'main h1', showSidebar],
]

/**
 * One round over the whole list of screens. The height of the window stays at 700, whatever the
 * width.
 */
interface Appearance {
  theme: 'light' | 'dark'
  language: string
  width: number
  /**
   * When it is left out, the stored settings get no interfaceColors at all. When it is set,
   * chosenColors stand for both the light and the dark theme.
   */
  colors?: 'chosen'
}

/** Of which none carries the texts of the others. */
const chosenColors = {
  backgroundPrimary: '#ffffff',
  backgroundSecondary: '#1a1a1a',
  backgroundTertiary: '#808080',
  brand: '#ffe000',
}

/**
 * The rounds share one running program in this order, so what a screen stores for good, such as
 * the saved soul, is still there in the next round.
 */
const appearances: Appearance[] = [
  { theme: 'light', language: 'en', width: 1000 },
  { theme: 'dark', language: 'en', width: 1000 },
  { theme: 'light', language: 'ar', width: 320 },
  { theme: 'light', language: 'ru', width: 640 }, // Long words, and the sidebar takes its part of the room.
  { theme: 'dark', language: 'de', width: 280 },
  { theme: 'light', language: 'en', width: 1000, colors: 'chosen' },
]

/**
 * The empty file is there to be complained about: attachFiles waits until the draft says that no
 * text was found in it. The other holds 7 bytes, the size that the upload to the knowledge base
 * states.
 */
const files = { 'notes.md': '# Notes', 'empty.txt': '' }
const folder = mkdtempSync(join(tmpdir(), 'parlane-files-')) // The program gives nobody what lies in its own.
const userData = mkdtempSync(join(tmpdir(), 'parlane-accessible-'))
let service: ModelService
let hosted: HostedService
let program: Program
/**
 * Taken from the address once the first chat exists. It replaces "ID" in the paths of the screens.
 */
let sessionId: string
/** What the program says in the language of the round, by its English words. */
let texts: Readonly<Record<string, string>> = {}

// Makes once, for all rounds, what the screens need to show: a chat with an older thread and a
// file, a knowledge base with a document, and pictures in several states. A screen that waits for
// one of these would run into its timeout without it.
beforeAll(async () => {
  // This has to lie in the folder before the program starts on it. The set-up below finds a button
  // by its name, and each round replaces these settings with its own.
  writeFileSync(
    join(userData, 'config.json'),
    JSON.stringify({ settings: { __version: 6, languageInited: true, language: 'en' } }),
  )
  // Both files must exist before they are picked or uploaded, since that is done by their paths.
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  // Both services start before the program, because their addresses are handed to it in its
  // environment.
  service = await startModelService()
  hosted = await startHostedService()
  // With a home of its own, where no other agent has left memories that the program would offer.
  program = await startProgram({
    userData,
    env: { ...hosted.env, PARLANE_ORVENNA_ORIGIN: service.origin, HOME: folder },
  })
  const { page } = program
  await preferPlainChats(page)
  // Enter sends the message, as inputBoxSendMessage is initially set; the stored settings say
  // nothing about shortcuts.
  const say = async (text: string) => {
    await page.getByTestId(TestId.chat.messageInput).fill(text)
    await page.getByTestId(TestId.chat.messageInput).press('Enter')
  }
  await say('Hello')
  await page.waitForURL(/#\/session\//)
  await page.locator('[data-message-role=assistant]:not([aria-busy])').waitFor() // Nothing else is taken before.
  // Moves "Hello" into an older thread, which gives showThreads an entry to wait for. The button
  // for rolling back shows that the new thread has begun, so the next message goes there.
  await page.getByTestId(TestId.chat.newThread).click()
  await page.getByTestId(TestId.chat.rollbackThread).waitFor()
  await WAYS.pick(page, [join(folder, 'notes.md')])
  // The file goes out with this message, and showFileText later opens it from there.
  await say('Show me everything')
  await page.getByTestId(TestId.message.item).getByRole('button', { name: 'notes.md' }).waitFor()
  // The function runs in the page and can't see the variables of this test, so the path is passed
  // in as an argument. The base must be made first, since the upload needs its id. showDocuments
  // looks for this document.
  await page.evaluate(
    async path => {
      const request = { name: 'Birds', embeddingModel: 'openai:text-embedding-3-small' }
      const { id } = (await parlaneBridge?.invoke('kb:create', request)) ?? { id: 0 }
      await parlaneBridge?.invoke('kb:file:upload', id, { name: 'notes.md', path, type: 'text/markdown', size: 7 })
    },
    join(folder, 'notes.md'),
  )
  // The address ends in "#/session/" and the id, so the second piece of the split is the id alone.
  sessionId = page.url().split('/session/')[1] ?? ''
  const picture = `data:image/png;base64,${drawPicture('a kite')}`
  // It has a picture and an error at once, so that a single record shows a result as well as a
  // failure.
  const kite: ImageGeneration = {
    id: 'kite',
    createdAt: 1,
    prompt: 'A kite above the dunes',
    model: { provider: 'openai', modelId: 'gpt-image-2' },
    referenceImages: [picture],
    generatedImages: [picture],
    status: 'error',
    errorCode: 'image_generation_failed',
    errorItemUuid: '5e0f-1',
  }
  // Copies the kite and overrides what differs. Without "as const" the status would widen to
  // string, and the records below would no longer fit ImageGeneration.
  const unfinished = { ...kite, createdAt: 0, status: 'generating' } as const
  // Besides the failed one there are two that are still generating: one has a task id and keeps
  // its picture, the other has neither.
  const records: ImageGeneration[] = [
    kite,
    { ...unfinished, id: 'resumable', taskId: 't' },
    { ...unfinished, id: 'interrupted', generatedImages: [] },
  ]
  await storePictureRecords(page, records)
  // Each record also becomes a reply in a chat. The message carries no picture itself, only the id
  // of the record, so the records have to be stored as well.
  const messages = records.map(record => {
    return { id: record.id, role: 'assistant', contentParts: [askForPictures(record)] }
  })
  // The key fits the path "/session/pictures" in the list of screens. That path has no "ID" in it
  // and is opened as it stands.
  await storeValues(page, { 'session:pictures': { id: 'pictures', name: 'Kites', messages } })
})
// The question marks matter when beforeAll fails halfway: what did start is still stopped. The
// program goes first, as it uses both services and the two folders. Removing its data is tried
// again up to five times, should something still hold a file there for a moment.
afterAll(async () => {
  await program?.stop()
  await service?.close()
  await hosted?.close()
  rmSync(folder, { recursive: true })
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

describe.each(appearances)('$theme, $language, $width wide, $colors', ({ theme, language, width, colors }) => {
  beforeAll(async () => {
    // Later entries win, so a text that the language lacks stays English. The catalogue is a JSON
    // string, and a language without one adds nothing.
    texts = { ...en, ...ownTexts, ...JSON.parse(catalogues[language] ?? '{}') }
    const { page } = program
    await page.setViewportSize({ width, height: 700 })
    // Dark is stored as 0 and light as 1. Spreading an undefined colors adds no key.
    const settings = {
      __version: 6,
      languageInited: true,
      language,
      theme: theme === 'dark' ? 0 : 1,
      ...(colors && { interfaceColors: { light: chosenColors, dark: chosenColors } }),
    }
    await page.evaluate(
      settings => parlaneBridge?.invoke('setStoreValue', 'settings', JSON.stringify(settings)),
      settings,
    )
    // The page starts anew with the stored settings. The theme and the language on the html
    // element prove that they have been taken, so no screen is looked over in the appearance of
    // the round before.
    await page.reload()
    await page.locator(`html[data-theme=${theme}][lang=${language}]`).waitFor()
    // It has to come after the reload, which drops all scripts that were put into the page
    // earlier.
    await page.evaluate(axe.source)
  })

  test.each(screens)('%s', async (_, path, ready, then) => {
    const { page } = program
    // Only the part after # changes, so the page isn't loaded again and axe stays in it. If the
    // same address is already open, as with two neighbouring screens of one path, nothing moves
    // and the page stays as the last test left it.
    await page.evaluate(path => location.assign(`#${path}`), path.replace('ID', sessionId))
    await page.locator(ready).first().waitFor()
    // The dialog of the screen before may still be fading away.
    if (!path.includes('settings=')) await until(async () => (await page.locator('[role=dialog]').count()) === 0)
    await then?.(page)
    // What still fades in has other colours.
    await until(() => page.evaluate(() => document.getAnimations().every(({ playState }) => playState !== 'running')))
    // Gets the texts of this round's language with the English ones filled in, not the keys.
    const faults = await findFaults(page, Object.values(texts))
    await page.keyboard.press('Escape') // Whatever was found: the next screen must not have this one's dialog over it.
    expect(faults).toEqual([])
  })
})

async function restoreNothing(page: Page) {
  // Four bytes with the name and type of a zip file hold no backup, so the program has to answer
  // with an alert.
  const file = { name: 'backup.zip', mimeType: 'application/zip', buffer: Buffer.from('PK\x05\x06') }
  await page.locator('input[accept*=zip]').setInputFiles(file)
  await page.getByRole('dialog').getByRole('alert').waitFor()
  await until(async () => (await page.getByRole('dialog').count()) === 1) // What covered the window has gone.
}

/**
 * The button is the element by which the list knows that this screen is ready.
 */
async function showSessionSettings(page: Page) {
  await page.locator('main h1 + button').click()
  await page.getByTestId(TestId.settings.sessionSave).waitFor()
}

/** What a chat holds of pictures that its model has asked for. */
const askForPictures = ({ id: recordId }: ImageGeneration) => ({
  ...{ type: 'tool-call', state: 'result', toolCallId: recordId, toolName: 'parlane_cli', args: {} },
  result: {
    ...{ ok: true, command: 'image generate', accepted: true, background: true, status: 'pending', startedAt: 1 },
    ...{ recordId, wait: { mode: 'callback', managedBy: 'parlane', modelShouldPoll: false } },
  },
})

/**
 * Works for both layouts. Where the list of pictures is hidden behind a button, that is clicked
 * first and the list opens in a dialog; otherwise it stands in an aside. The last wait ends at
 * once if there was no dialog, and else keeps it from covering the pictures.
 */
async function showPictures(page: Page) {
  const inSheet = page.locator('main button:has(.tabler-icon-history):not([aria-expanded])')
  if (await inSheet.count()) await inSheet.click()
  await page.locator(':is(aside, [role=dialog]) li button[title]').first().click()
  await page.locator('main figure img[data-shown]').waitFor()
  await page.locator('[role=dialog]').waitFor({ state: 'detached' })
}

async function showCopilot(page: Page) {
  await page.locator('main li button').first().click()
  await page.getByRole('dialog').locator('h3').first().waitFor()
}

/**
 * The entry is found by its icon, because its words change with the language. The menu must be
 * gone at the end, or it would be looked over together with the dialog.
 */
async function reportReply(page: Page) {
  const reply = page.locator('[data-message-role=assistant]').last()
  await reply.hover()
  await reply.getByTestId(TestId.message.actionMore).click()
  await page.getByTestId(TestId.message.actionMenu).locator('button:has(.tabler-icon-flag)').click()
  await page.getByRole('dialog').locator('textarea').waitFor()
  await page.getByTestId(TestId.message.actionMenu).waitFor({ state: 'detached' })
}

/**
 * Relies on the thread that beforeAll left behind; with no older one the drawer might have no
 * entry to wait for.
 */
async function showThreads(page: Page) {
  await page.getByTestId(TestId.session.headerMenuTrigger).click()
  await page.getByTestId(TestId.session.threadHistory).click()
  await page.getByTestId(TestId.session.threadHistoryDrawer).getByRole('listitem').first().waitFor()
}

/**
 * The name of the file is the same in every language, so it can serve to find the button.
 */
async function showFileText(page: Page) {
  await page.getByRole('button', { name: 'notes.md' }).click()
  await page.getByRole('dialog').getByText('# Notes').waitFor()
}

async function attachFiles(page: Page) {
  const paths = Object.keys(files).map(name => join(folder, name))
  await WAYS.pick(page, paths)
  // The name of the button is put together from the file and the translated text, for which
  // beforeAll of the round must have filled texts.
  await page.getByRole('button', { name: `empty.txt: ${texts['No text found']}` }).waitFor()
}

/**
 * Builds on attachFiles, whose last wait makes sure that the button to click is there.
 */
async function explainFile(page: Page) {
  await attachFiles(page)
  await page.getByRole('button', { name: `empty.txt: ${texts['No text found']}` }).click()
  await page.getByRole('dialog').waitFor()
}

/**
 * The settings are a dialog themselves, so the new one is the last of two. Its first text field
 * shows that the form is ready.
 */
async function addServer(page: Page) {
  await page.getByRole('dialog').locator('button:has(.tabler-icon-plus)').click()
  await page.getByRole('option').first().click()
  await page.getByRole('dialog').last().getByRole('textbox').first().waitFor()
}

async function addPreset(page: Page) {
  await page.getByRole('dialog').locator('button:has(.tabler-icon-plus)').click()
  await page.getByRole('dialog').locator('form input').last().click() // which offers colours to pick
}

/**
 * The documents appear only after a click on the heading of the base. This waits for the one that
 * beforeAll uploaded.
 */
async function showDocuments(page: Page) {
  await page.getByRole('dialog').locator('h4 button').click()
  await page.getByRole('dialog').getByRole('listitem').filter({ hasText: 'notes.md' }).waitFor()
}

/**
 * Takes the first plus, as there may be more than one here. The form is in the last dialog, above
 * that of the settings.
 */
async function addKnowledgeBase(page: Page) {
  await page.getByRole('dialog').locator('button:has(.tabler-icon-plus)').first().click()
  await page.getByRole('dialog').last().locator('form').waitFor()
}

/**
 * Starts from another page on purpose: the flag is set before home opens. It is removed once the
 * cards are there, so that home looks as usual in the later rounds.
 */
async function showScenarios(page: Page) {
  const flag = 'dev-tools:force-show-new-user-scenario-cards'
  await page.evaluate(flag => localStorage.setItem(flag, 'true'), flag)
  await page.evaluate(() => location.assign('#/'))
  await page.locator('main li button').last().waitFor()
  await page.evaluate(flag => localStorage.removeItem(flag), flag)
}

async function saveSoul(page: Page) {
  const soul = page.locator('[role=dialog] section:has(textarea)')
  // The time makes the text differ from the one that an earlier round saved, so there is a change
  // to save each time.
  await soul.locator('textarea').fill(`# Soul ${Date.now()}`)
  await soul.getByRole('button').first().click()
  await page.locator('.fixed[role=status] p').first().waitFor()
}

/**
 * Finds the "Hello" that beforeAll sent; the search has to ignore case and reach into the older
 * thread.
 */
async function searchChats(page: Page) {
  await page.keyboard.press('Control+k')
  await page.keyboard.type('hello')
  await page.keyboard.press('Enter')
  await page.getByRole('option').locator('article').first().waitFor()
}

/**
 * In a wide window the sidebar may be there already. isVisible answers at once without waiting, so
 * the button is clicked only where it is shown.
 */
async function showSidebar(page: Page) {
  const toggle = page.locator('[data-controls] button[aria-expanded]')
  if (await toggle.isVisible()) await toggle.click()
  await page.getByTestId(TestId.sidebar.newChat).waitFor()
}
