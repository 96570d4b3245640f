/*
 * Draws settings in a real browser and checks that the table, the pages and the stored settings
 * agree. Each test begins with an application of its own, put in place and started before anything
 * is shown. The first test goes through the whole table page by page. The others work single
 * controls as people would and then look at what was stored.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { settingsTable, tabledSettings } from '../../../core/settings/settings-table'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { ITEMS } from '../frame/sections'
import { SettingRows } from './setting-rows'

beforeEach(async () => {
  await page.viewport(1000, 900) // Choices on a small screen come from below.
  // Has to come before bootstrap, which is called on the application that was set here. The
  // components reach the same one through rendererApplication.
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})
const getSettings = () => rendererApplication.settings.getSettings()

/**
 * The accessible role by which each kind of control is found. 'checked' has no entry, so such rows
 * must be skipped before a role is looked up.
 */
const ROLES = {
  switch: 'switch',
  checkbox: 'checkbox',
  choice: 'combobox',
  radio: 'radiogroup',
  slider: 'slider',
  text: 'textbox',
  model: 'button',
} as const

test('each setting of the table stands on the page that its row names', async () => {
  // A row whose need isn't met is not drawn at all, so the platform is made to report an updater.
  vi.spyOn(platform, 'hasUpdater').mockResolvedValue(true)
  // The spreads keep the other values of extension and webSearch beside the new provider.
  rendererApplication.settings.updateSettings(({ extension }) => ({
    extension: { ...extension, webSearch: { ...extension.webSearch, provider: 'querit' } },
  }))
  const rows = tabledSettings.map(setting => settingsTable[setting]).filter(row => row.page !== undefined)
  for (const { label, page: Page } of ITEMS) {
    const ofPage = rows.filter(row => row.page === label)
    if (!ofPage.length) continue
    // A page that can be loaded ahead is awaited here, so the search for its rows doesn't have to
    // wait for its code.
    await Page.preload?.()
    showOnPage(<Page />)
    for (const row of ofPage) {
      // Keys are drawn by their pages, for the service that is chosen.
      if (row.control === 'checked') continue
      await expect.element(page.getByRole(ROLES[row.control], { name: row.label })).toBeVisible()
    }
  }
  // The loop goes by ITEMS and would pass over a row whose page isn't among them without failing.
  // Such rows are caught here.
  expect(rows.filter(row => !ITEMS.some(({ label }) => label === row.page))).toEqual([])
})

test('a switch shows its setting, also one that was never chosen, and stores what people make of it', async () => {
  showOnPage(<SettingRows page="Agent" />)
  const memory = page.getByRole('switch', { name: 'Memory' })
  await expect.element(memory).toBeChecked()
  // The switch is on although nothing is stored: it shows the absent value of its row, and showing
  // it must not write it.
  expect(getSettings().memoryEnabled).toBeUndefined()
  await memory.click()
  await expect.element(memory).not.toBeChecked()
  expect(getSettings().memoryEnabled).toBe(false)
  // The click left the focus on the switch, so the space key turns it back.
  await userEvent.keyboard(' ')
  await expect.element(memory).toBeChecked()
  expect(getSettings().memoryEnabled).toBe(true)
  expect(await findAccessibilityFaults()).toEqual([])
})

test('what goes with a choice is stored in the same write', async () => {
  showOnPage(<SettingRows page="General Settings" section="Display Settings" />)
  const update = vi.spyOn(rendererApplication.settings, 'updateSettings')
  await page.getByRole('combobox', { name: 'Language' }).click()
  await page.getByRole('option', { name: 'Deutsch' }).click()
  expect(getSettings()).toMatchObject({ language: 'de', languageInited: true })
  // The match above would also pass if language and languageInited were written one after the
  // other. The count shows that it was one write.
  expect(update).toHaveBeenCalledTimes(1)
  await page.getByRole('combobox', { name: 'Theme' }).click()
  await page.getByRole('option', { name: 'Dark Mode' }).click()
  expect(getSettings().theme).toBe(0)
})
