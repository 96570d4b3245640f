/*
 * Runs the picker in a real browser, with a test application behind it and no network.
 * `showPicker` draws it with one chosen model and one that is disabled; the tests then work it by
 * keyboard, pointer and small screen, and read the listed names back from the page. The hosted
 * list comes from a shared variable, which a test must fill before it draws the picker. The last
 * cases check only the arithmetic that places the hover card.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import type { HostedModelList } from '../../../../models/lists/hosted-models'
import { getUsableProviders } from '../../../../models/lists/offered-providers'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { placeBeside } from './model-hover-card'
import { ModelPicker } from './model-picker'
import { ModelPickerTrigger } from './model-picker-trigger'

/**
 * `vi.mock` is moved above the imports, so what its factory uses must be hoisted with it. The
 * mocked hook reads `list` at each render, but a change of it draws nothing anew.
 */
const hosted = vi.hoisted(() => ({ list: undefined as HostedModelList | undefined }))
vi.mock('../../../../models/hosted/use-parlane-ai-models', () => ({ useHostedModelList: () => hosted.list }))

const trigger = page.getByTestId('model-selector-trigger')
const search = page.getByTestId('model-search-input')
/**
 * A function, since the rows change: each call reads the page again, in the order in which the
 * rows stand.
 */
const names = () =>
  page
    .getByTestId('model-option-name')
    .elements()
    .map(element => element.textContent)

// Storage is emptied before the application is created, so that no favourite or setting of an
// earlier test is loaded. The viewport is set again because the test for small screens leaves it
// at 320 pixels.
beforeEach(async () => {
  localStorage.clear()
  hosted.list = undefined
  // Each request gets a 503, so the lists can't depend on what a server answers.
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  await page.viewport(1000, 700)
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Gives back the spy for `onSelect`. "MiMo V2.5" is listed but disabled here, which several tests
 * rely on.
 */
function showPicker() {
  const onSelect = vi.fn()
  const model = { provider: 'orvenna', modelId: 'gpt-6-luna' }
  showOnPage(
    <div className="pt-100">
      <ModelPicker
        position="top-end"
        selectedProviderId={model.provider}
        selectedModelId={model.modelId}
        modelDisabledCheck={({ modelId }) => (modelId === 'mimo-v2.5' ? 'It sleeps' : undefined)}
        onSelect={onSelect}
      >
        <ModelPickerTrigger model={model} />
      </ModelPicker>
    </div>,
  )
  return onSelect
}

test('a model is found and chosen with the keyboard alone', async () => {
  const onSelect = showPicker()
  await trigger.click()
  await expect.element(search).toHaveFocus()
  // The first arrow goes from the search to the first row, the second to the next one: "Claude
  // Opus 5", which Enter then chooses.
  await userEvent.keyboard('claude{ArrowDown}{ArrowDown}')
  expect(names()).toEqual(['Claude Fable 5.1', 'Claude Opus 5', 'Claude Sonnet 5.5'])
  await userEvent.keyboard('{Enter}')
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('orvenna', 'claude-opus-5')
  await expect.element(search).not.toBeInTheDocument()

  await trigger.click()
  await expect.element(search).toHaveValue('')
  expect(await findAccessibilityFaults()).toEqual([])
  // Enter clicks the first model found, but that one is disabled, so the count of choices stays at
  // one and the list stays open for the next step.
  await userEvent.keyboard('mimo{Enter}')
  expect(onSelect).toHaveBeenCalledOnce()
  await userEvent.fill(search, 'no such model')
  await expect.element(page.getByText('No eligible models available')).toBeVisible()
})

test('favourites have a list of their own', async () => {
  showPicker()
  await trigger.click()
  await page.getByText('GPT-6 Astra').hover()
  // `nth` counts from zero: this is the star of the second row, "GPT-6 Astra".
  await page.getByRole('button', { name: 'Add to favorites' }).nth(1).click()
  await page.getByText('Favorite', { exact: true }).click()
  await expect.poll(names).toEqual(['GPT-6 Astra'])

  // Where people look first they come first, and no row moves under the pointer while a star is clicked.
  await userEvent.keyboard('{Escape}')
  // The group of favourites is fixed when the panel mounts, so the list has to be closed and
  // opened again before the new favourite leads it.
  await trigger.click()
  await page.getByText('All', { exact: true }).click()
  const group = page.getByRole('region', { name: 'Favorite' })
  await expect.element(group.getByText('(ORVENNA)')).toBeVisible()
  const listed = names()
  expect(listed[0]).toBe('GPT-6 Astra')
  await group.getByRole('button', { name: 'Remove from favorites' }).click()
  // Taking the star away leaves the same rows in the same places until the next opening.
  expect(names()).toEqual(listed)
  // A search drops the leading group, so only the match in its provider's own list remains.
  await userEvent.fill(search, 'mimo')
  await expect.poll(names).toEqual(['MiMo V2.5'])
  await page.getByText('Favorite', { exact: true }).click()
  await expect.element(page.getByText('No favorite models')).toBeVisible()
})

test('whoever opens the list while it still fades away begins anew', async () => {
  showPicker()
  await trigger.click()
  await userEvent.fill(search, 'mimo')
  const button = trigger.element()
  if (!(button instanceof HTMLElement)) throw new Error('no button')
  await userEvent.keyboard('{Escape}')
  // A direct DOM click doesn't wait for the page to settle, so it falls into the closing
  // transition.
  button.click()
  await expect.element(search).toHaveValue('')
  await expect.element(search).toHaveFocus()
  expect(names().length).toBeGreaterThan(1)
})

test('where no provider has such models, the list leads to those that could', async () => {
  const onSelect = vi.fn()
  // The spy also replaces the call, so the page doesn't really go to the settings.
  const go = vi.spyOn(settingsNavigation, 'navigateToSettings').mockImplementation(() => {})
  showOnPage(
    <ModelPicker
      getProviders={getUsableProviders}
      showAuto
      modelFilter={({ type }) => type === 'rerank'}
      onSelect={onSelect}
    >
      <button type="button">Choose</button>
    </ModelPicker>,
  )
  await page.getByRole('button', { name: 'Choose' }).click()
  await expect.element(page.getByText('No eligible models available')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('button', { name: 'SiliconFlow' }).click()
  expect(go).toHaveBeenCalledExactlyOnceWith('/provider/siliconflow')

  // With a key the provider becomes usable. The link has closed the picker, so it must be opened
  // again to show the new models.
  rendererApplication.settings.updateSettings({ providers: { siliconflow: { apiKey: 'k' } } })
  await page.getByRole('button', { name: 'Choose' }).click()
  await page.getByText('bge-reranker-v2-m3').click()
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('siliconflow', 'BAAI/bge-reranker-v2-m3')
})

test('on a small screen a sheet lists the models, and another one tells about each', async () => {
  await page.viewport(320, 600)
  const onSelect = showPicker()
  await trigger.click()
  // The sheet has come to rest.
  await page.getByText('Claude Fable 5.1').hover()
  // `force` is needed because the browser driver waits for an enabled element, and this row is
  // `aria-disabled`.
  await page.getByText('MiMo V2.5').click({ force: true })
  await expect.element(page.getByText('It sleeps')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('button', { name: 'Close' }).click()
  await page.getByText('Claude Opus 5').click()
  expect(onSelect).toHaveBeenCalledExactlyOnceWith('orvenna', 'claude-opus-5')
})

test('the hosted service comes first, in its groups, and says what can not be had', async () => {
  const model = (modelId: string, available: boolean) => ({
    modelId,
    modelName: modelId.toUpperCase(),
    costLevel: 'high',
    description: 'For long texts',
    access: { available },
  })
  // The id "unknown" has no entry in `models`. The names expected below show that such an id is
  // passed over.
  hosted.list = {
    provider: { id: 'parlane-ai', name: 'ParlaneAI' },
    groups: [
      { id: 'advanced', modelIds: ['big'] },
      { id: 'basic', modelIds: ['small', 'unknown'] },
    ],
    models: { big: model('big', false), small: model('small', true) },
  }
  const onSelect = showPicker()
  await trigger.click()
  expect(names().slice(0, 3)).toEqual(['BIG', 'SMALL', 'Claude Fable 5.1'])
  await page.getByText('BIG').hover()
  await expect.element(page.getByText('Consumes more token')).toBeVisible()
  await expect.element(page.getByText('Unavailable')).toBeVisible()
  // Folding "Basic" takes away "SMALL" and leaves the other group as it was.
  await page.getByRole('button', { name: 'Basic:' }).click()
  await expect.poll(() => names().slice(0, 2)).toEqual(['BIG', 'Claude Fable 5.1'])
  await page.getByText('BIG').first().click({ force: true })
  expect(onSelect).not.toHaveBeenCalled()
})

// A card 200 high is centred on its row: 300 + 40 / 2 - 200 / 2 = 220, and it stands 8 to the
// right, at 460 + 8 = 468. At the foot, centring would give 570 and reach 770 in a window of 700,
// so the card moves up to 488, which leaves 12 below it.
test.each([
  ['to the right', { left: 100, right: 460, top: 300, height: 40 }, { x: 468, y: 220 }],
  ['to the left where there is no room', { left: 600, right: 960, top: 300, height: 40 }, { x: 264, y: 220 }],
  ['inside the window at its foot', { left: 100, right: 460, top: 650, height: 40 }, { x: 468, y: 488 }],
])('a card stands beside its row: %s', (_, row, place) => {
  expect(placeBeside(row, 200, { width: 1000, height: 700 })).toEqual(place)
})
