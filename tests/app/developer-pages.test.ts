// The pages that `npm run dev` has in addition, in a build of their own.
import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import axe from 'axe-core'
import type { Page } from 'playwright'
import { build } from 'vite'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createEmbeddingSettings } from '../services/embedding-settings'
import { makeBook } from '../services/long-file-program'
import { type ModelService, startModelService } from '../services/model-service'
import { WAYS } from './attach-files'
import { preferPlainChats } from './chat-page'
import { until } from './desktop'
import { findFaults } from './find-faults'
import { type Program, startProgram } from './program'

/**
 * Five minutes for the preparation, since it builds the whole renderer before a test can run.
 */
const BUILD_TIME = 300_000

const userData = mkdtempSync(join(tmpdir(), 'parlane-developer-'))
const files = mkdtempSync(join(tmpdir(), 'parlane-files-')) // The program gives nobody what lies in its own folder.
/**
 * Filled before the first test and shared by all of them: the tests work one after another in the
 * same window, with the same data, and each finds what the one before left.
 */
let folder: string
let service: ModelService
let program: Program
let page: Page

beforeAll(async () => {
  // Read first, because the same variable is pointed at the copy further down.
  const release = process.env.PARLANE_PROGRAM ?? ''
  // mkdtempSync makes only the last folder of its path and fails without the parent.
  mkdirSync('dist', { recursive: true })
  folder = mkdtempSync(resolve('dist/developer-')) // where the main process finds its packages
  cpSync(dirname(release), join(folder, 'main'), { recursive: true })
  // Only the renderer is built, in development mode, and laid beside the copied main process.
  await build({
    configFile: 'vite.config.ts',
    mode: 'development',
    logLevel: 'warn',
    build: { outDir: join(folder, 'renderer'), minify: false, sourcemap: false },
  })
  process.env.PARLANE_PROGRAM = join(folder, 'main/main.js')
  service = await startModelService()
  // The providers are taken out so that only openai goes back in, now with a key.
  const { providers, ...embedding } = createEmbeddingSettings(service.origin)
  const openai = { ...providers.openai, apiKey: 'sk-s3cret' }
  const settings = { ...embedding, __version: 6, languageInited: true, language: 'en', providers: { openai } }
  // Two secrets in two places, a provider's key and a value outside the settings. Both contain
  // "s3cret", so one word is enough to look for either.
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ settings, keptSettings: { key: 's3cret' } }))
  program = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
}, BUILD_TIME)
afterAll(async () => {
  // The hook also runs when the preparation failed, and then there may be no program or service
  // yet.
  await program?.stop()
  await service?.close()
  rmSync(folder, { recursive: true, force: true })
  rmSync(files, { recursive: true })
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Works from any view that has the Dev Tools button, and returns only when the tool's own heading
 * is there, so that the next step doesn't act on the page before.
 */
const openTool = async (name: string) => {
  await page.getByRole('button', { name: 'Dev Tools' }).last().click()
  await page.getByRole('button', { name: `Open Preview: ${name}` }).click()
  await page.getByRole('heading', { name, level: 1 }).waitFor()
}

test('a switch for developers shows everybody what the home page has for new people', async () => {
  await page.getByRole('button', { name: 'Dev Tools' }).click()
  await page.getByText('0 active').waitFor()
  await page.getByRole('switch', { name: 'New user scenario cards' }).press('Space')
  await page.getByText('1 active').waitFor()
  // The switch has to outlast a reload, so its state must be stored and not just held by the page.
  await page.reload()
  await page.getByText('1 active').waitFor()
  // Switched back, as the later tests use the same window and data.
  await page.getByRole('switch', { name: 'New user scenario cards' }).press('Space')
})

test('whoever looks into the storage reads and finds what is there, but no key', async () => {
  await openTool('Storage Explorer')
  await page.getByRole('button', { name: 'View settings' }).click()
  const text = page.getByRole('dialog').getByRole('region', { name: 'Content' })
  // Waiting for the replaced key proves that the content has loaded. Without it the next check
  // would also pass on an empty region.
  await text.getByText('"apiKey": "(hidden)"').waitFor()
  expect(await text.textContent()).not.toContain('s3cret')
  await page.keyboard.press('Escape')

  const search = page.getByRole('textbox', { name: 'Search by key or preview' })
  // Spaces around the word and other capitals must not matter: this still has to find
  // keptSettings.
  await search.fill(' KEPTset ')
  await page.getByRole('button', { name: 'View keptSettings' }).waitFor()
  // The search must not find a secret either, or people could guess at a hidden value through it.
  // Both stored entries contain this word.
  await search.fill('s3cret')
  await page.getByText('No items match the current filter.').waitFor()
})

test('maintenance leaves the long file of a draft, and nothing is cleared by a single key', async () => {
  const path = join(files, 'book.txt')
  writeFileSync(path, makeBook(300_000))
  await page.getByRole('button', { name: 'New Chat' }).click()
  await preferPlainChats(page)
  await WAYS.drop(page, [path])
  // The file has to be read before the inspector can count it as ready.
  await page.getByRole('button', { name: 'book.txt: Parser: Local' }).waitFor()

  await openTool('Session RAG Inspector')
  // With exact, the text must match as a whole, so "ready 10" would not do.
  await page.getByText('ready 1', { exact: true }).waitFor()
  const maintain = page.getByRole('button', { name: 'Run Maintenance' })
  await maintain.click()
  // The button can be used again once the run is over. Only then does the count say whether
  // maintenance spared the draft's file.
  await until(() => maintain.isEnabled())
  await page.getByText('attachments 1', { exact: true }).waitFor()

  await page.getByRole('button', { name: 'Clear DB' }).click()
  await page.getByRole('dialog').getByText('This cannot be undone.').waitFor()
  // Pressed straight after the dialog opens, Enter must close it without clearing anything.
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  // Read anew from the database, since a count left on the screen would prove nothing.
  await page.getByRole('button', { name: 'Refresh' }).click()
  await page.getByText('Loading debug snapshot...').waitFor({ state: 'detached' })
  await page.getByText('attachments 1', { exact: true }).waitFor()

  // The counterpart: a deliberate click on Confirm does clear it, so the unchanged count before
  // was not due to a button without effect.
  await page.getByRole('button', { name: 'Clear DB' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Confirm' }).click()
  await page.getByText('attachments 0', { exact: true }).waitFor()
})

test('a generated conversation becomes a chat, with as many tokens as were asked for', async () => {
  await openTool('Context Generator')
  await page.getByRole('combobox', { name: 'Generation Mode' }).click()
  await page.getByRole('option', { name: 'By Target Tokens' }).click()
  await page.getByRole('textbox', { name: 'Target Token Count' }).fill('2000')
  await page.getByRole('button', { name: 'Generate', exact: true }).click()
  await page.getByRole('row', { name: /^1 system \d+/ }).waitFor()
  await page.getByRole('button', { name: 'Save as Session' }).click()
  // The title has to name between 2,000 and 2,999 tokens: no fewer than were asked for, and not a
  // thousand more.
  await page.getByRole('heading', { name: /^Test Context \(\d+ msgs, 2,\d{3} tokens\)$/ }).waitFor()
  await page.locator('[data-message-role=user]').last().waitFor()
})

test('the catalogue of the interface finds a page by its words, and leads there', async () => {
  await openTool('UI Inventory')
  await page.getByRole('textbox', { name: 'Search' }).fill('no telemetry')
  // One hit among a hundred or more entries, so the words lead to this page alone.
  await page.getByText(/^Showing 1 of \d{3}\./).waitFor()
  await page.getByRole('button', { name: 'Missing Fixture: ui/shell/about/about-page' }).click()
  await page.getByRole('dialog').getByText('Missing real fixture').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Open Route: ui/shell/about/about-page' }).click()
  await page.getByRole('heading', { name: 'About Orvenna' }).first().waitFor()
})

/**
 * Kept as literal types, since emulateMedia takes only certain words as a colour scheme.
 */
const looks = [
  { width: 1000, colorScheme: 'light' },
  { width: 280, colorScheme: 'dark' },
] as const

test.each(looks)('nobody is shut out, $width wide, $colorScheme', async ({ width, colorScheme }) => {
  await page.setViewportSize({ width, height: 700 })
  await page.emulateMedia({ colorScheme })
  // The theme has to be in place before colours are judged, or those of the other scheme would be
  // measured.
  await page.locator(`html[data-theme=${colorScheme}]`).waitFor()
  // Puts axe into the page once. It stays there for the whole test, as the views below change by
  // hash and without a reload.
  await page.evaluate(axe.source)
  await page.evaluate(() => location.assign('#/dev'))
  const tools = page.getByRole('button', { name: /^Open Preview/ })
  await tools.first().waitFor()
  expect(await findFaults(page)).toEqual([])
  // The buttons are looked up anew in each round, because opening a tool removes the list and the
  // end of the round brings it back.
  for (let index = 0; index < (await tools.count()); index++) {
    await tools.nth(index).click()
    // Without this the next line could be content with a heading of the list.
    await tools.first().waitFor({ state: 'detached' })
    await page.getByRole('heading', { level: 1 }).waitFor()
    // Halfway through a fade, text has colours that it doesn't keep, and the contrast would be
    // measured wrongly.
    await until(() => page.evaluate(() => document.getAnimations().every(({ playState }) => playState !== 'running')))
    const search = page.getByRole('textbox', { name: 'Search', exact: true })
    // Asked without waiting, as not every tool has this field.
    if (await search.count()) {
      await search.fill('ui/shell/about/') // Of hundreds of cards, a few say as much.
      await page.getByText(/^Showing \d of/).waitFor()
    }
    // The colours are also shown on white, where nothing in the program has them.
    expect((await findFaults(page)).filter(fault => !/^color-contrast: .*>White</.test(fault))).toEqual([])
    await page.evaluate(() => location.assign('#/dev'))
    await tools.first().waitFor()
  }
})
