import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { searchOfTexts } from '../../settings/frame/search'
import { createCopilotsRoute } from './copilot-routes'

/** The list is read once for all tests. */
const stored = new Map<string, unknown>([
  [
    'myCopilots',
    [
      { id: 'poet', name: 'Poet', prompt: 'Answer in VERSE', createdAt: Date.UTC(2025, 4, 6, 12) },
      {
        id: 'cook',
        name: 'Cook',
        prompt: 'Boil',
        description: 'Knows all about food',
        avatar: { type: 'url', url: 'x:' },
      },
      ...Array.from({ length: 6 }, (_, index) => ({ id: `helper-${index}`, name: `Helper ${index}`, prompt: 'Help' })),
    ],
  ],
])
const storedIds = () => (stored.get('myCopilots') as { id: string }[]).map(({ id }) => id)

let router: ReturnType<typeof openPages>

beforeEach(async () => {
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  setRendererApplication(createTestApplication({ settings: { __version: 6, language: 'en' } }))
  await rendererApplication.bootstrap()
  await page.viewport(1000, 800)
  router = openPages()
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
})

function openPages() {
  const root = createRootRoute()
  const home = createRoute({ getParentRoute: () => root, path: '/', component: () => <h1>A new chat</h1> })
  const history = createMemoryHistory({ initialEntries: ['/copilots'] })
  const router = createRouter({
    routeTree: root.addChildren([home, createCopilotsRoute(root)]),
    history,
    ...searchOfTexts,
  })
  showOnPage(<RouterProvider router={router} />)
  return router
}

const cards = () =>
  page
    .getByRole('listitem')
    .elements()
    .map(({ textContent }) => textContent?.match(/Poet|Cook|Helper \d/)?.[0])
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a pinned copilot stands first, and one is deleted only by a second click', async () => {
  await expect.poll(cards).toEqual(['Poet', 'Cook', 'Helper 0', 'Helper 1', 'Helper 2', 'Helper 3'])
  await expect.element(page.getByText('Created on May 6, 2025')).toBeVisible()
  await button('See All').click()
  await expect.poll(cards).toHaveLength(8)
  await button('More: Helper 5').click()
  await page.getByRole('menuitem', { name: 'Pin' }).click()
  await expect.poll(() => cards()[0]).toBe('Helper 5')

  await button('More: Helper 5').click()
  const remove = page.getByRole('menuitem', { name: 'Delete' })
  await remove.click()
  expect(storedIds()).toContain('helper-5')
  await page.getByRole('menuitem', { name: 'Confirm?' }).click()
  await expect.poll(cards).toHaveLength(7)
  expect(storedIds()).not.toContain('helper-5')
  expect(await findAccessibilityFaults()).toEqual([])
})

test('copilots are found by all that is written of them, and a row of searches is one step back', async () => {
  const search = async (text: string) => {
    await userEvent.clear(page.getByRole('textbox'))
    await userEvent.type(page.getByRole('textbox'), `${text}{Enter}`)
  }
  await button('Search').click()
  await search('verse ')
  await expect.poll(cards).toEqual(['Poet'])
  await search('FOOD')
  await expect.poll(cards).toEqual(['Cook'])
  expect(document.querySelector('mark')?.textContent).toBe('food')
  await search('nobody')
  await expect.element(page.getByText('No copilots matched your search.')).toBeVisible()
  await button('Clear').click()
  await expect.poll(() => router.state.location.pathname).toBe('/copilots')
  await expect.element(page.getByRole('textbox')).not.toBeInTheDocument()
})

test('a card opens all that there is to read, and begins a chat', async () => {
  await button('Cook').click()
  const details = page.getByRole('dialog')
  await expect.element(details.getByText('Knows all about food')).toBeVisible()
  await expect.element(details.getByText('Boil')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await details.getByRole('button', { name: 'Use this Copilot' }).click()
  await expect.element(page.getByText('A new chat')).toBeVisible()
  expect(router.state.location.search).toEqual({ copilotId: 'cook' })
})
