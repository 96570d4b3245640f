/*
 * Tests the page of chat settings in a real browser, against a fresh test application for each
 * test. The tests work the fields as people do and then read the settings back from the
 * application, so they cover the way from a control to the stored value. They look at when a
 * prompt is written, how an empty prompt differs from none, which threshold gets which
 * explanation, and which background pictures are accepted.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { drawPictureFile, showOnPage } from '../../render/theme/test-page'
import { ChatSettingsPage } from './chat-settings-page'

beforeEach(async () => {
  await page.viewport(1000, 900)
  // The application has to be set before `bootstrap` runs, since `rendererApplication` is what the
  // page and `getSettings` below both use.
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
})
const getSettings = () => rendererApplication.settings.getSettings()
const prompt = page.getByRole('textbox', { name: 'Compaction Prompt' })

test('a prompt is stored once people pause, and what they have just written when they leave the page', async () => {
  const { draw } = showOnPage(<ChatSettingsPage />)
  const update = vi.spyOn(rendererApplication.settings, 'updateSettings')
  await prompt.fill('')
  await userEvent.type(prompt, 'Keep every name and number')
  await expect.poll(() => getSettings().compactionPrompt).toBe('Keep every name and number')
  // Typing 26 letters must not lead to 26 writes, so the bound only has to be far below that.
  expect(update.mock.calls.length).toBeLessThan(5) // A busy machine makes pauses of its own.
  // The page is taken away right after this letter, without waiting for a pause. The last check
  // therefore shows that leaving writes what was still waiting.
  await userEvent.type(prompt, '!')
  draw(null)
  await expect.element(prompt).not.toBeInTheDocument()
  expect(getSettings().compactionPrompt).toBe('Keep every name and number!')
})

test('an empty prompt stays empty until people want the built-in one back', async () => {
  showOnPage(<ChatSettingsPage />)
  await expect.poll(() => prompt.element()).toHaveProperty('value', expect.stringContaining('handoff briefing'))
  await prompt.fill('')
  await userEvent.tab()
  // An empty text is a choice of its own and is kept, whereas undefined, as after Restore Default
  // below, brings the built-in prompt back.
  expect(getSettings().compactionPrompt).toBe('')
  await expect.element(prompt).toHaveValue('')
  await page.getByRole('button', { name: 'Restore Default' }).click()
  expect(getSettings().compactionPrompt).toBeUndefined()
  await expect.poll(() => prompt.element()).toHaveProperty('value', expect.stringContaining('handoff briefing'))
})

// The values lie on both sides of each border: 0.5 and 0.55 around the first, 0.75 and 0.8 around
// the second.
test.each([
  [0.5, /^Cost Priority/],
  [0.55, /^Balanced/],
  [0.75, /^Balanced/],
  [0.8, /^Context Priority/],
])('at %d people read what that means for them', async (compactionThreshold, meaning) => {
  rendererApplication.settings.updateSettings({ compactionThreshold })
  showOnPage(<ChatSettingsPage />)
  await expect.element(page.getByText(meaning)).toBeVisible()
})

test('what is too large or no picture is refused, and the background can be seen through as far as people want', async () => {
  // Storage is replaced so that no picture is really written or read; the test follows only the
  // key in the settings.
  vi.spyOn(storage, 'setBlob').mockResolvedValue()
  vi.spyOn(storage, 'getBlob').mockResolvedValue(null)
  showOnPage(<ChatSettingsPage />)
  const background = page.getByRole('group', { name: 'Background Image' })
  await expect.element(background).toBeVisible()
  // The query may give null, so a detached input stands in to satisfy the types. The check above
  // has already made sure that the group is there.
  const field = background.element().querySelector('input') ?? document.createElement('input')
  const opacity = page.getByRole('textbox', { name: 'Background Image Opacity' })
  const picture = await drawPictureFile()
  // Name and type always claim a PNG, so a refusal must come from the content or the size.
  const pick = (...parts: BlobPart[]) => userEvent.upload(field, new File(parts, 'a.png', { type: 'image/png' }))
  await pick('no picture')
  await expect.element(page.getByRole('alert')).toMatchTextContent('smaller than 5MB')
  expect(getSettings().backgroundImageKey).toBe('')
  await expect.element(opacity).not.toBeInTheDocument()

  await pick(picture)
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  // The field takes percent and the settings hold a share: 40 is stored as 0.4.
  await opacity.fill('40')
  await userEvent.keyboard('{Enter}')
  expect(getSettings()).toMatchObject({
    backgroundImageKey: expect.stringMatching(/^picture:background-image:/),
    backgroundImageOpacity: 0.4,
  })
  const { backgroundImageKey } = getSettings()
  // The added 5 × 1024 × 1024 = 5,242,880 bytes put the file over the limit by the size of the
  // picture itself. The refusal must leave the earlier key in place.
  await pick(picture, new Uint8Array(5 * 1024 * 1024))
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect(getSettings().backgroundImageKey).toBe(backgroundImageKey)
  await background.getByRole('button', { name: 'Remove' }).click()
  expect(getSettings().backgroundImageKey).toBe('')
})
