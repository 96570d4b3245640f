/*
 * Mounts two pickers over one settings service and follows a catalogue from the faked `fetch`
 * through the query into the settings, and from there to the buttons. As both pickers share the
 * service and the query client, a change made by one must show in the other. `showPickers`
 * registers the application before it renders, because the query and the stars write through it.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { catalogue } from '../../../../tests/services/catalogue'
import { SettingsService } from '../../core/settings/settings-service'
import { type RendererApplication, setRendererApplication } from '../../platform/application'
import { createSettingsStore } from '../../platform/settings/settings-store'
import { orvennaCatalogQuery } from './use-orvenna-catalog'
import { useProviders } from './use-providers'

afterEach(() => vi.unstubAllGlobals())

/** Two pickers over settings whose writes are counted, and a service that publishes the given catalogue. */
async function showPickers(published: { current: unknown }) {
  // Reads `published.current` anew for each request, so a test can swap the catalogue between two
  // fetches. A new response is needed each time, as a body can be read only once.
  vi.stubGlobal('fetch', async () => Response.json(published.current))
  const write = vi.fn(async () => {})
  const nothing = async () => undefined
  const settings = new SettingsService(
    { read: nothing, write, flush: nothing, remove: nothing, keep: nothing },
    { isDesktopLike: true },
  )
  await settings.hydrate()
  // The query tries a failed request once more; without a delay the test need not wait for that.
  const queryClient = new QueryClient({ defaultOptions: { queries: { retryDelay: 0 } } })
  const application: Partial<RendererApplication> = {
    queryClient,
    settings,
    settingsStore: createSettingsStore(settings),
  }
  setRendererApplication(application as RendererApplication)

  const element = document.body.appendChild(document.createElement('main'))
  createRoot(element).render(
    <QueryClientProvider client={queryClient}>
      <Picker />
      <Picker />
    </QueryClientProvider>,
  )
  const find = (text: string) =>
    [...element.querySelectorAll('button')].filter(button => button.textContent?.includes(text))
  return { queryClient, write, find }
}

/** A click on a model gives or takes its star. */
function Picker() {
  const { providers, favoriteModel, unfavoriteModel, isFavoritedModel } = useProviders()
  return providers.flatMap(({ id, models }) =>
    models.map(({ modelId, nickname }) => {
      const isFavorite = isFavoritedModel(id, modelId)
      const change = isFavorite ? unfavoriteModel : favoriteModel
      return (
        <button type="button" key={modelId} onClick={() => change(id, modelId)}>
          {nickname}
          {isFavorite && ' is a favourite'}
        </button>
      )
    }),
  )
}

const renamed = (name: string) => ({
  ...catalogue,
  models: catalogue.models.map(model => (model.id === 'gpt-6-luna' ? { ...model, name } : model)),
})

test('pickers follow the published list, which is written once for each change', async () => {
  const published = { current: renamed('Luna II') }
  const { queryClient, write, find } = await showPickers(published)
  // One button from each picker.
  await expect.poll(() => find('Luna II')).toHaveLength(2)
  expect(write).toHaveBeenCalledOnce()

  // The fetched list equals the stored one in its published fields, so the settings are left alone
  // and the count stays at one.
  await queryClient.refetchQueries(orvennaCatalogQuery)
  expect(write).toHaveBeenCalledOnce()

  // A list without models fails the parser before anything is stored, so the pickers keep the last
  // good one.
  published.current = { ...catalogue, models: [] }
  await queryClient.refetchQueries(orvennaCatalogQuery)
  expect(queryClient.getQueryState(orvennaCatalogQuery.queryKey)?.error?.message).toBe('Invalid catalog')
  expect(find('Luna II')).toHaveLength(2)
})

test('a star shows in every picker at once', async () => {
  const { find } = await showPickers({ current: catalogue })
  await expect.poll(() => find('GPT-6 Luna')).toHaveLength(2)
  find('GPT-6 Luna')[0]?.click()
  await expect.poll(() => find('GPT-6 Luna is a favourite')).toHaveLength(2)
  // The second picker takes back the star that the first one gave.
  find('GPT-6 Luna')[1]?.click()
  await expect.poll(() => find('favourite')).toHaveLength(0)
})
