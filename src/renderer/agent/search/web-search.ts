// From one question to a short list of web pages, by the service that people have chosen.
import { LRUCache } from 'lru-cache'
import { cutText } from '../../../shared/cut-text'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import type { SearchResultItem } from '../../../shared/session/model-call-result'
import type { Settings, WebSearchProvider } from '../../../shared/settings/settings'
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

/** Services that also read a page. */
export const PROVIDERS_WITH_PARSE_LINK: ReadonlySet<WebSearchProvider> = new Set(['build-in', 'tavily'])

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

export async function webSearchExecutor({ query }: { query: string }, signal?: AbortSignal): Promise<WebSearchOutput> {
  const { provider, searxngBaseUrl } = getWebSearchSettings()
  const place = provider === 'searxng' ? `${provider}:${normalizeSearxngBaseUrl(searxngBaseUrl)}` : provider
  const key = `search-context:${place}:${query}`
  const searchResults = recent.get(key) ?? (await searchRelatedResults(query, signal))
  recent.set(key, searchResults)
  return { query, searchResults }
}

/** What the chosen service is made of. Fails where it still lacks its key or address. */
export function getSearchProviders(settings: Settings = rendererApplication.settings.getSettings()): SearchProvider[] {
  const { language, extension } = settings
  const { webSearch } = extension
  switch (webSearch.provider) {
    case 'build-in': {
      const { serviceKey } = settings
      if (!serviceKey) throw lacking('search_sign_in_required')
      return [
        {
          name: 'ParlaneAI',
          search: (query, signal) => searchParlaneAI(serviceKey, query, signal),
          parseLink: (url, signal) => readPageWithParlaneAI(serviceKey, url, signal),
        },
      ]
    }
    case 'bing': {
      const pages = {
        name: 'Bing',
        search: (query: string, signal?: AbortSignal) => searchBing(query, language, signal),
      }
      const news: SearchProvider = {
        name: 'Bing News',
        search: (query, signal) => searchBingNews(query, language, signal),
      }
      return language === 'zh-Hans' ? [pages] : [pages, news]
    }
    case 'tavily': {
      const key = webSearch.tavilyApiKey
      if (!key) throw lacking('tavily_api_key_required')
      return [
        {
          name: 'Tavily',
          search: (query, signal) => searchTavily(key, query, signal),
          parseLink: (url, signal) => readPageWithTavily(key, url, signal),
        },
      ]
    }
    case 'bocha': {
      const key = webSearch.bochaApiKey
      if (!key) throw lacking('bocha_api_key_required')
      return [{ name: 'BoCha', search: (query, signal) => searchBocha(key, query, signal) }]
    }
    case 'querit': {
      const { queritApiKey: key, queritMaxResults: maxResults, queritTimeRange: timeRange } = webSearch
      if (!key) throw lacking('querit_api_key_required')
      return [
        { name: 'Querit', search: (query, signal) => searchQuerit({ key, maxResults, timeRange }, query, signal) },
      ]
    }
    case 'searxng': {
      const baseUrl = normalizeSearxngBaseUrl(webSearch.searxngBaseUrl)
      if (!baseUrl) throw lacking('searxng_base_url_required')
      return [{ name: 'SearXNG', search: (query, signal) => searchSearxng(baseUrl, query, signal) }]
    }
  }
}

export const getWebSearchSettings = () => rendererApplication.settings.getSettings().extension.webSearch

/** The best of each provider first. One that fails costs the others nothing. */
async function searchRelatedResults(query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const providers = getSearchProviders()
  const outcomes = await Promise.allSettled(providers.map(provider => provider.search(query, signal)))
  signal?.throwIfAborted()
  for (const [index, outcome] of outcomes.entries())
    if (outcome.status === 'rejected') log.error(`${providers[index]?.name} search error:`, outcome.reason)
  const found = outcomes.flatMap(outcome => (outcome.status === 'fulfilled' ? [outcome.value] : []))
  if (found.length === 0) throw outcomes.find(outcome => outcome.status === 'rejected')?.reason

  const merged: SearchResultItem[] = []
  for (let rank = 0; merged.length < MAX_CONTEXT_ITEMS && found.some(items => rank < items.length); rank++)
    merged.push(...found.flatMap(items => items[rank] ?? []))
  return merged
    .slice(0, MAX_CONTEXT_ITEMS)
    .map(({ title, snippet, link }) => ({ title, snippet: shorten(snippet), link }))
}

const shorten = (snippet: string) =>
  snippet.length > MAX_SNIPPET_LENGTH ? `${cutText(snippet, MAX_SNIPPET_LENGTH - 3)}...` : snippet

const normalizeSearxngBaseUrl = (baseUrl = '') => baseUrl.trim().replace(/\/+$/, '')

const lacking = (name: Parameters<typeof ParlaneAIAPIError.fromCodeName>[1]) =>
  ParlaneAIAPIError.fromCodeName(`Web search: ${name}`, name)
