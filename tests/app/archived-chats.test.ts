// The archived chats in the settings, in the real window.
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let program: Program
let page: Page

beforeAll(async () => {
  program = await startProgram()
  page = program.page
  await page.setViewportSize({ width: 1000, height: 700 })
})
// The optional call covers a program that failed to start, where there is nothing to stop.
afterAll(() => program?.stop())

test('archived chats are found, opened, brought back and deleted', async () => {
  // The times fall by one from chat to chat, from 1000 for Old 1 to 881 for Old 120, so no two
  // chats tie and the order of the list is settled.
  const archived = Array.from({ length: 120 }, (_, index) => {
    return { name: `Old ${index + 1}`, hidden: true, archivedAt: 1000 - index }
  })
  await storeChats(page, [{ name: 'Today' }, ...archived])
  const dialog = page.getByRole('dialog', { name: 'Settings' })
  const rows = dialog.getByRole('listitem')
  // The match is exact because "Old 9" would otherwise also find "Old 90". Locators look anew at
  // each use, so these still hold after the dialog is reopened.
  const row = (name: string) => rows.filter({ has: page.getByText(name, { exact: true }) })
  const inList = (name: string) => page.getByTestId(TestId.sidebar.sessionTitle).getByText(name, { exact: true })
  const openArchive = async () => {
    await page.getByTestId(TestId.sidebar.settingsTrigger).click()
    await dialog.getByRole('button', { name: 'Archived Chats' }).click()
  }

  await openArchive()
  await expect.poll(() => rows.count()).toBe(50)
  await dialog.getByRole('button', { name: 'Load More' }).click()
  await expect.poll(() => rows.count()).toBe(100)

  // Nobody who tidies up is sent back to the beginning.
  await row('Old 90').getByRole('button', { name: 'Restore' }).click()
  await row('Old 90').waitFor({ state: 'detached' })
  await row('Old 91').getByRole('button', { name: 'Delete' }).click()
  await row('Old 91').waitFor({ state: 'detached' })
  // Old 92 belongs to the second fifty. Had the list fallen back to its first 50 rows after the
  // two removals, this wait would time out.
  await row('Old 92').waitFor()

  // Old 119 lies beyond the rows loaded so far, so the search has to reach chats that the list has
  // not shown yet. The small letter checks that case does not matter.
  await dialog.getByRole('searchbox').fill('old 119')
  await row('Old 119').getByText('Old 119').click()
  await page.getByRole('heading', { name: 'Old 119' }).waitFor()
  await dialog.waitFor({ state: 'detached' })
  await inList('Old 90').waitFor()

  await openArchive()
  await dialog.getByRole('button', { name: 'Delete All' }).click()
  const question = page.getByRole('dialog', { name: 'Delete all archived chats?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await question.waitFor({ state: 'detached' })
  await row('Old 1').waitFor()
  await dialog.getByRole('button', { name: 'Delete All' }).click()
  await question.getByRole('button', { name: 'Delete All' }).click()
  await dialog.getByText('No archived chats').waitFor()
  expect(await dialog.getByRole('button', { name: 'Delete All' }).count()).toBe(0)
  await page.reload()
  await inList('Today').waitFor()
  await inList('Old 90').waitFor()
  // A count does not wait, and would be 0 in a list that is still empty. The two waits above make
  // sure that the list is there first.
  expect(await inList('Old 1').count()).toBe(0)
})
