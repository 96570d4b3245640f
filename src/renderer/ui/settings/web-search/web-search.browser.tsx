/*
 * Tests the web search page in a real browser against a fresh test application. Requests never
 * leave it: the mocked request function hands each one to `service.answer`, which a test replaces
 * to play the search service. The tests then work the page as people do and compare the status
 * text, the requests or the stored settings.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { WebSearchSettings } from '../../../../shared/settings/settings'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { WebSearch } from './web-search'

interface Asked {
  url: string
  headers: Record<string, string>
}

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this object. Tests
 * that check a service set `answer` themselves, as nothing resets it between them.
 */
const service = vi.hoisted(() => ({ answer: async (_: Asked) => new Response() }))
vi.mock('../../../models/request/desktop-direct-request', () => ({
  // Looks up `answer` at each call, so a test can swap it between two requests.
  desktopDirectRequest: (_: unknown, request: Asked) => service.answer(request),
}))

const read = () => rendererApplication.settings.getSettings().extension.webSearch
/**
 * Replaces the web search settings as a whole, so nothing is left over from the defaults.
 */
const change = (webSearch: WebSearchSettings) =>
  rendererApplication.settings.updateSettings(({ extension }) => ({ extension: { ...extension, webSearch } }))
const check = page.getByRole('button', { name: 'Check' })
const status = page.getByRole('status')

beforeEach(async () => {
  await page.viewport(1000, 700) // Choices on a small screen come from below.
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  // Has to come before the page is shown, which reads its settings from this application.
  setRendererApplication(createTestApplication())
  showOnPage(<WebSearch />)
})

test('a key is checked as it was typed, and an answer counts only for the key that was sent', async () => {
  await page.getByRole('combobox', { name: 'Search Provider' }).click()
  await page.getByRole('option', { name: 'Tavily' }).click()
  const key = page.getByLabelText('Tavily API Key')
  await key.fill(' ')
  await expect.element(check).toBeDisabled()
  await expect.element(page.getByRole('img', { name: 'Unavailable' })).not.toBeInTheDocument()

  // Holds the resolver of the first request, so the test decides when that answer arrives.
  let answerFirst = (_: Response) => {}
  service.answer = () => new Promise(resolve => (answerFirst = resolve))
  await key.fill('first')
  await check.click()
  // From here on the service accepts one key, with the space at its end. A key that was trimmed on
  // the way would get the 401.
  service.answer = async ({ headers }) =>
    headers.Authorization === 'Bearer right ' ? Response.json({ results: [] }) : new Response('', { status: 401 })
  await key.fill('second')
  // The late success for `first` arrives when `second` is already in the field, and must not be
  // taken for its result.
  answerFirst(Response.json({ results: [] }))
  await check.click()
  await expect.element(status).toMatchTextContent('API key invalid!')
  expect(await findAccessibilityFaults()).toEqual([])
  await key.fill('right ')
  // Editing takes the old verdict away before a new check.
  await expect.element(status).toBeEmptyDOMElement()
  await check.click()
  await expect.element(status).toMatchTextContent('Connection successful!')
  expect(read()).toMatchObject({ provider: 'tavily', tavilyApiKey: 'right ' })
})

test('an instance that answers with a page fails, and is asked without the slash at its end', async () => {
  change({ provider: 'searxng', searxngBaseUrl: 'https://search.example/' })
  const asked: string[] = []
  service.answer = async ({ url }) => {
    asked.push(url)
    // The status is 200, but the body is no JSON, and that has to count as a failure.
    return new Response('<html>')
  }
  await check.click()
  await expect.element(status).toMatchTextContent('Connection failed!')
  // With the slash kept, the path would begin with two and the pattern would not match.
  expect(asked).toEqual([expect.stringMatching(/^https:\/\/search\.example\/search\?q=Parlane/)])
})

test('the options of one service are stored beside all others', async () => {
  change({ provider: 'querit', queritMaxResults: 0, tavilyApiKey: 'key' })
  const results = page.getByRole('combobox', { name: 'Max Results' })
  // A stored 0 is shown as the standard 5.
  await expect.element(results).toHaveValue('5')
  await results.click()
  await page.getByRole('option', { name: '8' }).click()
  await page.getByRole('combobox', { name: 'Time Range' }).click()
  await page.getByRole('option', { name: 'Week' }).click()
  // Compares the whole object, so it would notice a lost Tavily key as well as a stray new
  // setting.
  expect(read()).toEqual({ provider: 'querit', queritMaxResults: 8, queritTimeRange: 'w1', tavilyApiKey: 'key' })
  change({ provider: 'build-in' })
  await expect.element(page.getByRole('combobox', { name: 'Search Provider' })).toHaveValue('')
})
