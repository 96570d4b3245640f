import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type Program, startProgram } from './program'

let userData: string
let program: Program

beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  program = await startProgram({ userData })
})

afterEach(async () => {
  await program.stop()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

test('settings and chats survive a reload, a closed window and a restart, however soon after a change', async () => {
  await addChat(program.page)
  await choose(program.page, 'Theme', 'Dark Mode')
  await program.page.reload()
  await see(program.page, { theme: 'dark', chats: 1 })

  await choose(program.page, 'Theme', 'Light Mode')
  await program.page.evaluate(() => void parlaneBridge?.invoke('window:close'))
  await program.stop()
  program = await startProgram({ userData })
  await see(program.page, { theme: 'light', chats: 1 })

  await choose(program.page, 'Language', 'العربية')
  await program.stop()
  program = await startProgram({ userData })
  await see(program.page, { theme: 'light', language: 'ar', chats: 1 })
})

test('what has been saved survives the sudden end of the program', async () => {
  await addChat(program.page)
  await choose(program.page, 'Theme', 'Dark Mode')
  await expect.poll(() => readFileSync(join(userData, 'config.json'), 'utf8')).toMatch(/"theme": ?0/)
  await program.kill()
  program = await startProgram({ userData })
  await see(program.page, { theme: 'dark', chats: 1 })
})

test('data of a newer version is left alone, and the start says so', async () => {
  await addChat(program.page)
  await openDatabase(program.page, 1000)
  await program.page.reload()
  await program.page.getByText('Your data was created by a newer version of Parlane').waitFor()
  await program.page.getByRole('button', { name: 'Reload' }).waitFor()
  expect(await openDatabase(program.page)).toContainEqual(expect.stringMatching(/^session:/))
})

async function choose(page: Page, setting: string, option: string) {
  await page.evaluate(() => {
    location.hash = '/settings/general'
  })
  await page.getByRole('combobox', { name: setting }).click()
  await page.getByRole('option', { name: option }).click()
}

/** The list shows it once it is stored. */
async function addChat(page: Page) {
  await page.getByTestId(TestId.chat.messageInput).fill('Hello')
  await page.getByTestId(TestId.chat.messageInput).press('Enter')
  await page.getByTestId(TestId.sidebar.sessionItem).waitFor()
}

/** In any language. */
async function see(page: Page, expected: { theme: string; language?: string; chats: number }) {
  await expect.poll(() => page.getByTestId(TestId.sidebar.sessionItem).count()).toBe(expected.chats)
  const root = page.locator('html')
  expect(await root.getAttribute('data-theme')).toBe(expected.theme)
  if (expected.language) expect(await root.getAttribute('lang')).toBe(expected.language)
}

/** The keys of the page's stored values. With a version, as a newer program opens them. */
function openDatabase(page: Page, version?: number) {
  return page.evaluate(
    version =>
      new Promise<IDBValidKey[]>((read, fail) => {
        const opening = indexedDB.open('parlanestore', version)
        opening.onerror = () => fail(opening.error)
        opening.onsuccess = () => {
          const keys = opening.result.transaction('values').objectStore('values').getAllKeys()
          keys.onsuccess = () => {
            opening.result.close()
            read(keys.result)
          }
        }
      }),
    version,
  )
}
