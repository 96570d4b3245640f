/*
 * Tests the image creator page in a real browser, with a fresh test application for each test and
 * the desktop side played by the shared answers and blobs. Most tests store records or references
 * first, draw the page, act through roles and labels as people would, and wait for the result.
 * Direct requests are refused, so no picture is really generated. Between them they cover model
 * and shape choices, keyboard focus, the limit on references, picture sizes and reloading.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { answers, blobs } from '../../../../../tests/page-writes'
import { createTestApplication } from '../../../application/test-application'
import { addReference, getChosenReferences } from '../../../engine/pictures/chosen-references'
import { setCurrentRecordId } from '../../../engine/pictures/current-generation'
import { createRecord } from '../../../engine/pictures/picture-records'
import { hostedModelsQuery } from '../../../models/hosted/use-parlane-ai-models'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { showOnPage } from '../../render/theme/test-page'
import { ImageCreatorPage } from './image-creator-page'

/**
 * A filled canvas gives a valid PNG of exact size as a data URL, so a test needs no picture file
 * and no stored blob.
 */
function draw(width: number, height: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.fillRect(0, 0, width, height)
  return canvas.toDataURL('image/png')
}
/**
 * Fetching a data URL gives its bytes as a blob, which is then wrapped like a file picked from
 * disk.
 */
const toFile = async (picture: string, type = 'image/png') =>
  new File([await (await fetch(picture)).blob()], 'a', { type })

const model = { provider: 'openai', modelId: 'gpt-image-2' }
/**
 * The extra fields are spread last, so a test can replace the prompt or add a source.
 */
const store = (generatedImages: string[], more: object = {}) =>
  createRecord({ prompt: 'A kite', referenceImages: [], model, generatedImages, status: 'done', ...more })

/** As high as the window, like every page. */
const showCreator = () =>
  showOnPage(
    <div className="h-dvh">
      <ImageCreatorPage />
    </div>,
  )

beforeEach(async () => {
  // The window size is fixed because the pictures measured below depend on the room they get.
  await page.viewport(1600, 1100)
  // Makes each direct request fail as it would offline.
  answers['desktop-direct-request:start'] = () => Promise.reject(new TypeError('There is no network'))
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  const key = { apiKey: 'k' }
  // Both providers need a key, as the tests switch between models of the two.
  rendererApplication.settings.updateSettings({ providers: { openai: key, gemini: key } })
  // Some tests open a record, so each one starts with none open.
  setCurrentRecordId(null)
})

test('a shape stays as long as the model offers it', async () => {
  showCreator()
  // The pattern finds the button by its current label, which changes with the choice, so each call
  // below names the model chosen before it.
  const choose = async (button: RegExp, choice: string) => {
    await page.getByRole('button', { name: button }).click()
    await page.getByRole('menuitemradio', { name: choice, exact: true }).click()
  }
  const ratio = page.getByRole('button', { name: /Aspect Ratio/ })
  await choose(/^(Gemini|Google|OpenAI)/, 'Nano Banana Pro')
  await choose(/Aspect Ratio/, '16:9')
  await choose(/Nano Banana Pro$/, 'Nano Banana 2')
  // Both models offer 16:9, so the shape survives the switch.
  await expect.element(ratio).toMatchTextContent('16:9')
  await choose(/Nano Banana 2$/, 'GPT Image 2')
  // This model does not keep 16:9, so the choice falls back to Auto.
  await expect.element(ratio).toMatchTextContent('Auto')
  await choose(/GPT Image 2$/, 'Nano Banana 2')
  // Going back does not restore 16:9: the fallback replaced the choice and did not just hide it.
  await expect.element(ratio).toMatchTextContent('Auto')
})

test('the model that people see stays, also when the hosted service can be reached a moment later', async () => {
  const offline = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('There is no network'))
  // Puts the real fetch back even if the test fails, so the mock doesn't leak into later tests.
  onTestFinished(() => offline.mockRestore())
  rendererApplication.settings.updateSettings({ serviceKey: 'k', language: 'en' })
  showCreator()
  // Matches a label with a provider before the dash, which tells a model used with one's own key
  // from a hosted one.
  const own = page.getByRole('button', { name: / - (Nano Banana|GPT Image)/ })
  await expect.element(own).toBeVisible()
  const imageModels = [{ modelId: 'brush', nickname: 'Brush', type: 'image' as const }]
  const { queryKey } = hostedModelsQuery('en', 'k')
  // Writes the answer straight into the query cache, as if the hosted service had just replied.
  rendererApplication.queryClient.setQueryData(queryKey, { models: [], list: null, imageModels })
  // The expected button is already there, so checking at once would pass even if the page switched
  // models a moment later.
  await new Promise(resolve => setTimeout(resolve, 50)) // The page has heard of it.
  await expect.element(own).toBeVisible()
  await own.click()
  // The late model can be chosen, which proves that the page did take in the new data.
  await expect.element(page.getByRole('menuitemradio', { name: 'Brush', exact: true })).toBeVisible()
})

test('who takes away one picture after the other with the keyboard stays among them', async () => {
  showCreator()
  await expect.element(page.getByRole('button', { name: 'Upload' })).toBeVisible()
  // Added straight to the shared references, without an upload, as only their Remove buttons
  // matter here.
  for (const storageKey of ['picture:a', 'picture:b']) addReference({ storageKey, isTempUpload: false })
  const remove = page.getByRole('button', { name: 'Remove' })
  await expect.element(remove.last()).toBeVisible()
  remove.first().element().focus()
  await userEvent.keyboard('{Enter}')
  // A list with a single true proves two things at once: one button is left, and it has the focus.
  await expect.poll(() => remove.elements().map(element => element === document.activeElement)).toEqual([true])
})

test('who deletes pictures that a chat shows reads that they are gone from there, too', async () => {
  // The source is what makes the record one from a chat, and so what changes the question.
  const source = { type: 'parlane_cli', sessionId: 'chat', toolCallId: 'call' }
  await store([draw(4, 4)], { prompt: 'Asked for in a chat', source })
  showCreator()
  const remove = page.getByRole('button', { name: 'Delete: Asked for in a chat' })
  await expect.element(remove).toBeInTheDocument()
  remove.element().focus()
  await userEvent.keyboard('{Enter}')
  // The words are found in a dialog element, polled for because it opens after the key press.
  await expect.poll(() => document.querySelector('[role=dialog]')?.textContent).toContain('Its images disappear')
})

test('a request holds fourteen pictures, whatever else people pick, and leaving the page gives them back', async () => {
  const shown = showCreator()
  const field = await vi.waitUntil(() => document.querySelector<HTMLElement>('input[type=file]'))
  const picture = await toFile(draw(4, 4))
  const text = new File(['text'], 'notes.txt', { type: 'text/plain' })
  // The text file is not counted: of eleven files, ten become references.
  await userEvent.upload(field, [text, ...Array(10).fill(picture)])
  await expect.poll(() => getChosenReferences().length, { timeout: 10_000 }).toBe(10)
  await userEvent.upload(field, [text, ...Array(10).fill(picture)])
  // Ten held and ten more would make twenty, but the request stops at fourteen.
  await expect.poll(() => getChosenReferences().length, { timeout: 10_000 }).toBe(14)
  await expect.element(page.getByRole('button', { name: 'Add Reference Image' })).not.toBeInTheDocument()
  // Each reference has its own blob, though all were made from the same picture.
  expect(blobs.size).toBe(14)
  // Draws nothing in place of the page, which unmounts it. Its blobs are removed a little later,
  // hence the wait.
  shown.draw(null)
  await vi.waitFor(() => expect(blobs.size).toBe(0))
  expect(getChosenReferences()).toEqual([])
})

// Each row gives the picture's own size and then the size expected on the page, in the same
// proportions. The wide one is 840 across, and 840 × 90 / 160 is 472.5, which rounds to 473.
test.each([
  ['a tall one', 100, 200, 320, 640],
  ['a square one', 100, 100, 600, 600],
  ['a wide one', 160, 90, 840, 473],
])('%s has its own shape on the page', async (_, width, height, shownWidth, shownHeight) => {
  const record = await store([draw(width, height)])
  setCurrentRecordId(record.id)
  showCreator()
  const picture = page.getByRole('img', { name: 'Generated image' })
  // Retried until it holds, since the box has its final size only after the picture has loaded.
  await vi.waitFor(() => {
    const box = picture.element().getBoundingClientRect()
    expect([Math.round(box.width), Math.round(box.height)]).toEqual([shownWidth, shownHeight])
  })
})

test('a picture that can’t be read says so, and is there as soon as it can', async () => {
  // The key has no blob behind it yet, so the record is finished but its picture can't be read.
  const record = await store(['picture:image-gen:later'])
  setCurrentRecordId(record.id)
  showCreator()
  await expect.element(page.getByText('Image generated, but failed to load')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Download' })).toBeDisabled()
  // The blob now exists, and the button makes the page read the same key again.
  blobs.set('picture:image-gen:later', draw(20, 20))
  await page.getByRole('button', { name: 'Reload image' }).click()
  await expect.element(page.getByRole('img', { name: 'Generated image' })).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Download' })).toBeEnabled()
  // Removes the blob so that later tests can count from zero.
  blobs.clear()
})
