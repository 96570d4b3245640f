// From one question to a short list of web pages, by the service that people have chosen.
import { LRUCache } from 'lru-cache'
import { cutText } from '../../../shared/cut-text'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import type { SearchResultItem } from '../../../shared/session/model-call-result'
import type { Settings, WebSearchProvider } from '../../../shared/settings/settings'
import { readWebSearchAccess } from '../../core/settings/web-search-setup'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { searchBing, searchBingNews } from './bing'
import {
  readPageWithParlaneAI,
  readPageWithTavily,
  searchBocha,
  searchParlaneAI,
  searchQuerit,
  searchSearxng,
  searchTavily,
  type WebPage,
} from './search-services'

const MAX_CONTEXT_ITEMS = 10
const MAX_SNIPPET_LENGTH = 150

const log = getLogger('web-search')

export interface SearchProvider {
  name: string
  search(query: string, signal?: AbortSignal): Promise<SearchResultItem[]>
  /** Only some can read a page. */
  parseLink?(url: string, signal?: AbortSignal): Promise<WebPage>
}

export interface WebSearchOutput {
  query: string
  searchResults: SearchResultItem[]
}

/** Models like to ask the same again within one reply. */
const recent = new LRUCache<string, SearchResultItem[]>({ max: 200, ttl: 5 * 60_000 })

/**
 * Answers from the cache when the same question went to the same service within the last five
 * minutes. An empty list is a hit too, as only undefined lets the search run. Writing a hit back
 * starts its five minutes again. A search that throws never gets to the write, so the next call
 * tries afresh.
 */
export async function webSearchExecutor({ query }: { query: string }, signal?: AbortSignal): Promise<WebSearchOutput> {
  const { provider, searxngBaseUrl } = getWebSearchSettings()
  // Two SearXNG servers can give different pages, so the address becomes part of the key, and
  // after a switch of servers the old one's results are not found.
  const place = provider === 'searxng' ? `${provider}:${searxngBaseUrl}` : provider
  const key = `search-context:${place}:${query}`
  const searchResults = recent.get(key) ?? (await searchRelatedResults(query, signal))
  recent.set(key, searchResults)
  return { query, searchResults }
}

/** What the chosen service is made of. Fails where it still lacks its key or address. */
export function getSearchProviders(settings: Settings = rendererApplication.settings.getSettings()): SearchProvider[] {
  const { webSearch } = settings.extension
  const access = readWebSearchAccess({ ...webSearch, serviceKey: settings.serviceKey })
  // The access holds either a value or what is missing, so a service that is not set up throws
  // here, before any search is sent.
  if ('missing' in access) {
    const { error } = access.missing
    throw ParlaneAIAPIError.fromCodeName(`Web search: ${error}`, error)
  }
  return CONNECT[webSearch.provider](access.value, settings)
}

/** Each takes its key or address, and what else the settings say of it. */
const CONNECT: Record<WebSearchProvider, (access: string, settings: Settings) => SearchProvider[]> = {
  'build-in': key => [
    {
      name: 'ParlaneAI',
      search: (query, signal) => searchParlaneAI(key, query, signal),
      parseLink: (url, signal) => readPageWithParlaneAI(key, url, signal),
    },
  ],
  bing(_, { language }) {
    const pages: SearchProvider = { name: 'Bing', search: (query, signal) => searchBing(query, language, signal) }
    const news: SearchProvider = {
      name: 'Bing News',
      search: (query, signal) => searchBingNews(query, language, signal),
    }
    // Pages stand first, so at equal rank a page comes before a news item. With zh-Hans the news
    // search is left out.
    return language === 'zh-Hans' ? [pages] : [pages, news]
  },
  tavily: key => [
    {
      name: 'Tavily',
      search: (query, signal) => searchTavily(key, query, signal),
      parseLink: (url, signal) => readPageWithTavily(key, url, signal),
    },
  ],
  bocha: key => [{ name: 'BoCha', search: (query, signal) => searchBocha(key, query, signal) }],
  querit(key, { extension }) {
    const { queritMaxResults: maxResults, queritTimeRange: timeRange } = extension.webSearch
    return [{ name: 'Querit', search: (query, signal) => searchQuerit({ key, maxResults, timeRange }, query, signal) }]
  },
  // Here the access string is the server's address, not a key.
  searxng: baseUrl => [{ name: 'SearXNG', search: (query, signal) => searchSearxng(baseUrl, query, signal) }],
}

export const getWebSearchSettings = () => rendererApplication.settings.getSettings().extension.webSearch

/** The best of each provider first. One that fails costs the others nothing. */
async function searchRelatedResults(query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const providers = getSearchProviders()
  // Waits for all, even after one has failed. Outcomes keep the order of the providers, which lets
  // the loop below find a name by its index.
  const outcomes = await Promise.allSettled(providers.map(provider => provider.search(query, signal)))
  // A stop has to throw before the outcomes are read. Otherwise aborted searches would be logged
  // as failures, and a partial list could end up in the cache.
  signal?.throwIfAborted()
  for (const [index, outcome] of outcomes.entries())
    if (outcome.status === 'rejected') log.error(`${providers[index]?.name} search error:`, outcome.reason)
  const found = outcomes.flatMap(outcome => (outcome.status === 'fulfilled' ? [outcome.value] : []))
  const failed = outcomes.find(outcome => outcome.status === 'rejected')
  // "Nothing found" is true only when all have looked.
  if (failed && found.every(items => items.length === 0)) throw failed.reason

  const merged: SearchResultItem[] = []
  // Takes rank 0 of each list, then rank 1, and so on: [a1, a2, a3] and [b1] give a1, b1, a2, a3.
  // A list that has run out adds an empty array, which flatMap drops. Two full lists reach ten
  // after five rounds.
  for (let rank = 0; merged.length < MAX_CONTEXT_ITEMS && found.some(items => rank < items.length); rank++)
    merged.push(...found.flatMap(items => items[rank] ?? []))
  // A round is added whole, so the list can pass the limit: three full lists would hold 12 after
  // the fourth round.
  return merged
    .slice(0, MAX_CONTEXT_ITEMS)
    .map(({ title, snippet, link }) => ({ title, snippet: shorten(snippet), link }))
}

/**
 * The dots count towards the limit: 150 characters stay as they are, while 151 are cut with a
 * limit of 147 and get three dots.
 */
const shorten = (snippet: string) =>
  snippet.length > MAX_SNIPPET_LENGTH ? `${cutText(snippet, MAX_SNIPPET_LENGTH - 3)}...` : snippet
