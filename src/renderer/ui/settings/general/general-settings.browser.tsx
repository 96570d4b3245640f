/*
 * Runs the general settings in a real browser page and checks what reaches the settings store, not
 * just what is shown. Each test gets a fresh application, and acts through accessible names as
 * people would. Covered are the colour fields, the life of a preset from making to deleting, and
 * the proxy field.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { getDefaultInterfaceColors, INTERFACE_COLOR_PRESETS } from '../../../../shared/settings/interface-colors'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { GeneralSettings } from './general-settings'

const defaults = getDefaultInterfaceColors()
/**
 * Matches part of a name and ignores case, as `exact` is not set.
 */
const field = (name: string) => page.getByRole('textbox', { name })
/**
 * Needs the exact name: "Save" would otherwise also find "Save Preset", and "Dawn" also "Delete:
 * Dawn".
 */
const click = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Reads anew at each call, so it can be used before and after an action.
 */
const read = () => rendererApplication.settings.getSettings()

beforeEach(async () => {
  await page.viewport(1000, 900)
  // The store belongs to the module and outlives a test, and one test below sets it to dark.
  uiStore.setState({ realTheme: 'light' })
  // Has to come before the page is shown, as the components take their settings from the
  // application set here.
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  showOnPage(<GeneralSettings />)
})

// Each row holds the field, what is typed, what the field shows after Enter, and what changes in
// the light colours. In the first, "zz" is dropped and "#" added, which leaves `#1234ab`. An empty
// object means nothing is stored: white is already the primary background, `#12` is too short, and
// white is refused as a brand, so the field returns to the last colour.
test.each([
  ['Primary Background', '12zz34ab', '#1234ab', { backgroundPrimary: '#1234ab' }],
  ['Primary Background', '#FFFFFF', '#ffffff', {}],
  ['Secondary Background', '#FFFFFF', '#ffffff', { backgroundSecondary: '#ffffff' }],
  ['Secondary Background', '#12', '#f3f3f3', {}],
  ['Brand Color', '#FFFFFF', '#228be6', {}],
])('"%s" written as %s is %s', async (name, typed, shown, changed) => {
  await click('New Preset')
  await field(name).fill(typed)
  // Typing alone is only a draft; the settings must not change before Enter.
  expect(read().interfaceColors).toEqual(defaults)
  await userEvent.keyboard('{Enter}')
  await expect.element(field(name)).toHaveValue(shown)
  expect(read().interfaceColors).toEqual({ ...defaults, light: { ...defaults.light, ...changed } })
})

test('a preset keeps the colours of both modes, of which only the present one changes', async () => {
  // Set after the page is shown, so this also relies on the components following the store.
  uiStore.setState({ realTheme: 'dark' })
  await click('New Preset')
  // No own preset is stored yet, so the number is 0 + 1.
  await expect.element(field('Name')).toHaveValue('Custom Preset 1')
  await expect.element(field('Name')).toHaveFocus()
  await field('Brand Color').fill('#ff8800')
  // Moving on to this field takes the focus from the colour, which commits it. The spaces around
  // the name are trimmed on saving.
  await field('Name').fill(' Dusk ')
  await click('Save Preset')
  // Only `dark` differs from the defaults, yet the preset holds both modes.
  const colors = { ...defaults, dark: { ...defaults.dark, brand: '#ff8800' } }
  expect(read()).toMatchObject({ interfaceColors: colors, interfaceColorPresets: [{ label: 'Dusk', colors }] })

  await click('Mist Blue')
  expect(read().interfaceColors).toEqual(INTERFACE_COLOR_PRESETS[2]?.colors)
  await click('Dusk')
  expect(read().interfaceColors).toEqual(colors)
  // Outside the editing mode, choosing an own preset applies its colours but opens no editor.
  await expect.element(field('Name')).not.toBeInTheDocument()
})

test('presets are renamed and deleted while they are being edited, and leaving that saves', async () => {
  await click('New Preset')
  await click('Save Preset')
  await click('Edit')
  // In the editing mode, the same click also opens the editor for the preset.
  await click('Custom Preset 1')
  await field('Name').fill('')
  // The editor has a "Save" too. The first is the one beside the heading, which ends the editing
  // mode and must be blocked by an empty name.
  await expect.element(page.getByRole('button', { name: 'Save' }).first()).toBeDisabled()
  await field('Name').fill('Dawn')
  // Goes through the end of the editing mode rather than the form. One label in the list shows
  // that the preset was replaced and not added a second time.
  await page.getByRole('button', { name: 'Save' }).first().click()
  expect(read().interfaceColorPresets.map(({ label }) => label)).toEqual(['Dawn'])

  await click('Edit')
  await click('Dawn')
  await click('Delete: Dawn')
  // Deleting the preset that is open must close its editor as well.
  await expect.element(field('Name')).not.toBeInTheDocument()
  expect(read().interfaceColorPresets).toEqual([])
})

test('a proxy counts once it is written, and what is none stays there to be mended', async () => {
  // Set up here, after `beforeEach` has put the new application in place, so that the spy sits on
  // the one in use.
  const update = vi.spyOn(rendererApplication.settings, 'updateSettings')
  const proxy = field('Network Proxy')
  // The space in the host makes this no valid address.
  await proxy.fill('socks5://local host')
  // Leaving the field is one of the two ways to commit, the other being Enter further down.
  await userEvent.tab()
  await expect.element(proxy).toHaveValue('socks5://local host')
  await expect.element(proxy).toHaveAccessibleDescription('Enter an address like socks5://127.0.0.1:6153.')
  expect(await findAccessibilityFaults()).toEqual([])
  await proxy.fill('socks5://localhost:1')
  // Covers both the refused address and the valid one that is still only typed.
  expect(update).not.toHaveBeenCalled()
  await userEvent.keyboard('{Enter}')
  expect(read().proxy).toBe('socks5://localhost:1')
  await expect.element(proxy).not.toHaveAccessibleDescription()
  // One write for the whole test: the refused address caused none, and Enter caused a single one.
  expect(update).toHaveBeenCalledTimes(1)
})
