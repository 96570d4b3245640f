/*
 * Drives the copilot pages through a real router in a browser, with the hosted service mocked and
 * storage reads and writes led to one map. Each test gets a new application and router, but the
 * map is not reset: the helper that the first test deletes stays away in the later ones. Tests
 * mostly poll, because reads, writes and navigation end some time after a click.
 */
import { createMemoryHistory, createRootRoute, createRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { listCopilotsByCursor, listCopilotTags } from '../../../models/hosted/copilots'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { storage } from '../../../platform/storage'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { searchOfTexts } from '../../settings/frame/search'
import { createCopilotsRoute } from './copilot-routes'

// Replaces the functions of the module with mocks, whose answers beforeEach sets anew.
vi.mock('../../../models/hosted/copilots')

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
/**
 * Even numbers are tagged Food and odd ones Travel, so each tag fits 10 of the 20.
 */
const published = Array.from({ length: 20 }, (_, index) => ({
  ...{ id: `published-${index}`, name: `Guide ${index}`, prompt: 'Guide', isToldByOthers: true },
  ...{ tags: [index % 2 ? 'Travel' : 'Food'], picUrl: 'data:image/gif,', description: undefined, avatar: undefined },
  ...{ backgroundImage: undefined, screenshots: undefined, createdAt: Date.UTC(2026, 0, index + 1, 12) },
}))
const storedIds = () => (stored.get('myCopilots') as { id: string }[]).map(({ id }) => id)

let router: ReturnType<typeof openPages>

beforeEach(async () => {
  vi.spyOn(storage, 'getItem').mockImplementation(
    async (key, initial) => (stored.get(key) ?? initial) as typeof initial,
  )
  // Written to the map that getItem reads, so a test can check what was saved through storedIds.
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  vi.mocked(listCopilotTags).mockResolvedValue(['Food', 'Travel'])
  // Filters first and pages afterwards, as the cursor counts within what was found. With a limit
  // of 18, the first answer holds 0 to 17 and the cursor "18"; the second ends at 36, past the 20
  // found, and so has no cursor.
  vi.mocked(listCopilotsByCursor).mockImplementation(async (_, { limit, cursor = 0, tag, search }) => {
    const found = published.filter(({ name, tags }) => (!tag || tags.includes(tag)) && (!search || name === search))
    const end = Number(cursor) + limit
    return { copilots: found.slice(Number(cursor), end), nextCursor: end < found.length ? String(end) : undefined }
  })
  // The language is fixed because the tests look for English texts and dates.
  setRendererApplication(createTestApplication({ settings: { __version: 6, language: 'en' } }))
  await rendererApplication.bootstrap()
  await page.viewport(1000, 800)
  router = openPages()
  // The pages are there before any test begins to click.
  await expect.element(page.getByRole('heading', { level: 1 })).toBeVisible()
})

function openPages() {
  const root = createRootRoute()
  const home = createRoute({ getParentRoute: () => root, path: '/', component: () => <h1>A new chat</h1> })
  // The history lives in memory, so the address of the test page itself stays as it is.
  const history = createMemoryHistory({ initialEntries: ['/copilots'] })
  const router = createRouter({
    routeTree: root.addChildren([home, createCopilotsRoute(root)]),
    history,
    ...searchOfTexts,
  })
  showOnPage(<RouterProvider router={router} />)
  return router
}

/**
 * The names of the cards in the order of the page. A list item without a known name gives
 * undefined, which would show up in a comparison.
 */
const cards = () =>
  page
    .getByRole('listitem')
    .elements()
    .map(({ textContent }) => textContent?.match(/Poet|Cook|Helper \d|Guide \d+/)?.[0])
/**
 * Exact, because "Cook" would otherwise also find the menu button "More: Cook".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('a pinned copilot stands first, and one is deleted only by a second click', async () => {
  // The overview shows six of each kind: the first six of the eight own copilots, then six
  // published ones.
  const own = ['Poet', 'Cook', 'Helper 0', 'Helper 1', 'Helper 2', 'Helper 3']
  await expect.poll(cards).toEqual([...own, ...published.slice(0, 6).map(({ name }) => name)])
  // Months count from zero in Date.UTC, so 4 is May. Noon keeps the day the same in nearly every
  // time zone.
  await expect.element(page.getByText('Created on May 6, 2025')).toBeVisible()
  await button('See All').first().click()
  // Poet, Cook and six helpers.
  await expect.poll(cards).toHaveLength(8)
  await button('More: Helper 5').click()
  await page.getByRole('menuitem', { name: 'Pin' }).click()
  // It stood last of the eight, so only the pin can have brought it to the front.
  await expect.poll(() => cards()[0]).toBe('Helper 5')

  await button('More: Helper 5').click()
  const remove = page.getByRole('menuitem', { name: 'Delete' })
  await remove.click()
  // The first click merely turns the item into "Confirm?", and storage still holds the copilot.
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
  // Found in the prompt "Answer in VERSE", despite the other case and the space at the end.
  await search('verse ')
  await expect.poll(cards).toEqual(['Poet'])
  // This time the match is in the description, not in the name or the prompt.
  await search('FOOD')
  await expect.poll(cards).toEqual(['Cook'])
  // The mark keeps the letters of the description, not those that were typed.
  expect(document.querySelector('mark')?.textContent).toBe('food')
  await search('nobody')
  await expect.element(page.getByText('No copilots matched your search.')).toBeVisible()
  await button('Clear').click()
  // One click leaves three searches behind, and the search field goes with them.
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
  // For one of people's own copilots the id is enough in the address.
  expect(router.state.location.search).toEqual({ copilotId: 'cook' })
})

test('published copilots are filtered, fetched page by page, and added to people’s own', async () => {
  // The last of these buttons belongs to the published copilots, the first to people's own.
  await button('See All').last().click()
  await expect.poll(cards).toHaveLength(18)
  await button('Load More').click()
  await expect.poll(cards).toHaveLength(20)
  // The second page was the last, so there is nothing more to load.
  await expect.element(button('Load More')).not.toBeInTheDocument()
  // The cards wear the same word as a badge; the first match is the filter above them.
  await page.getByText('Travel', { exact: true }).first().click()
  await expect.poll(cards).toHaveLength(10)
  await page.getByText('Travel', { exact: true }).first().click() // The same tag again shows all.
  await expect.poll(cards).toHaveLength(20)
  expect(await findAccessibilityFaults()).toEqual([])

  // Again for the same one changes nothing more.
  for (let times = 0; times < 2; times++) {
    await button('Guide 3').click()
    await page.getByRole('button', { name: 'Add to My Copilots' }).click()
    await expect.poll(storedIds).toContain('published-3')
    await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  }
  // Adding twice has to leave one entry. The picture's address has become an avatar, and the tags
  // are not taken over.
  const added = (stored.get('myCopilots') as { id: string }[]).filter(({ id }) => id === 'published-3')
  expect(added).toEqual([
    {
      ...{ id: 'published-3', name: 'Guide 3', prompt: 'Guide', isToldByOthers: true },
      avatar: { type: 'url', url: 'data:image/gif,' },
      ...{ createdAt: expect.any(Number), updatedAt: expect.any(Number) },
    },
  ])
})

test('where the service does not answer, people read that and can try again', async () => {
  // Kept so that the same paging can answer again after the failure.
  const answer = vi.mocked(listCopilotsByCursor).getMockImplementation()
  // Cards and tags fail together, yet the page should show a single alert.
  vi.mocked(listCopilotsByCursor).mockRejectedValue(new Error('No service'))
  vi.mocked(listCopilotTags).mockRejectedValue(new Error('No service'))
  await router.navigate({ to: '/copilots/featured' })
  await expect.element(page.getByRole('alert')).toMatchTextContent('Failed to load')
  if (answer) vi.mocked(listCopilotsByCursor).mockImplementation(answer)
  vi.mocked(listCopilotTags).mockResolvedValue(['Travel'])
  // One click has to repeat both reads: 18 cards prove the first, the Travel checkbox the second.
  await button('Retry').click()
  await expect.poll(cards).toHaveLength(18)
  await expect.element(page.getByRole('checkbox', { name: 'Travel' })).toBeInTheDocument()
})
