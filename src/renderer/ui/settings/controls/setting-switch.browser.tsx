import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { SettingSwitch } from './setting-switch'

test('a switch shows its setting, also one that was never chosen, and stores what people make of it', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  const getSettings = () => rendererApplication.settings.getSettings()
  showOnPage(
    <>
      <SettingSwitch setting="showWordCount" label="Words" description="Below each message" />
      <SettingSwitch setting="spellCheck" absent label="Spelling" />
    </>,
  )
  const words = page.getByRole('switch', { name: 'Words' })
  const spelling = page.getByRole('switch', { name: 'Spelling' })
  await expect.element(words).not.toBeChecked()
  await expect.element(spelling).toBeChecked()

  await words.click()
  await expect.element(words).toBeChecked()
  expect(getSettings().showWordCount).toBe(true)
  await userEvent.tab()
  await userEvent.keyboard(' ')
  await expect.element(spelling).not.toBeChecked()
  expect(getSettings()).toMatchObject({ showWordCount: true, spellCheck: false })
  expect(await findAccessibilityFaults()).toEqual([])
})
