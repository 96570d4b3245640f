// The services that answer with lists of results, each under a key of the user or at an address of theirs.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { ParlaneAIAPIError } from '../../../shared/errors/hosted-service-errors'
import { lenient } from '../../../shared/lenient'
import type { SearchResultItem } from '../../../shared/session/model-call-result'
import { parseUserLinkPro, searchWithParlaneAI } from '../../models/hosted/web'
import { getLogger } from '../../platform/logging/logger'
import { requestJson } from './search-request'

const log = getLogger('web-search')

/** Absent and wrong fields of a result read as empty. */
const text = z.string().catch('')
/**
 * Where this is used, a list may come out as undefined, so its readers give an empty one in its
 * place.
 */
const listOf = <Entry extends z.ZodType>(entry: Entry) => lenient(z.array(entry))

const bearer = (key: string) => ({ Authorization: `Bearer ${key}` })

// The hosted service

export async function searchParlaneAI(key: string, query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const links = await searchWithParlaneAI(key, query, signal)
  return links.map(({ title, url, content }) => ({ title, link: url, snippet: content }))
}

/**
 * A page without text is a failure here, so callers can rely on content not being empty.
 */
export async function readPageWithParlaneAI(key: string, url: string, signal?: AbortSignal): Promise<WebPage> {
  const { title, content } = await parseUserLinkPro({ serviceKey: key, url, signal })
  if (content) return { url, title, content }
  throw ParlaneAIAPIError.fromCodeName(`parse_link returned no text for URL ${url}`, 'parse_link_failed')
}

// Tavily

const TavilyResults = z.object({ results: listOf(z.object({ title: text, url: text, content: text })) })

export async function searchTavily(key: string, query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const body = { query, search_depth: 'basic', include_domains: [], exclude_domains: [] }
  const answer = await requestJson(`${addresses.tavilyOrigin}/search`, { headers: bearer(key), body, signal })
  const { results = [] } = TavilyResults.parse(answer)
  return results.map(({ title, url, content }) => ({ title, link: url, snippet: content }))
}

export interface WebPage {
  url: string
  title: string
  content: string
}

const TavilyPages = z.object({
  results: listOf(z.object({ url: text, raw_content: text })),
  failed_results: listOf(z.object({ url: text })),
})

/** The readable text of one page. */
export async function readPageWithTavily(key: string, url: string, signal?: AbortSignal): Promise<WebPage> {
  const request = { headers: bearer(key), body: { urls: [url] }, signal }
  const { results, failed_results: failed } = TavilyPages.parse(
    await requestJson(`${addresses.tavilyOrigin}/extract`, request),
  )
  // One address was sent, so the first result is the page.
  const [page] = results ?? []
  if (!page) {
    // Names the address that the service reports as failed, and the one that was asked for if it
    // reports none.
    const message = `Tavily extract API returned no results for ${failed?.[0]?.url || url}`
    throw ParlaneAIAPIError.fromCodeName(message, 'parse_link_failed')
  }
  const address = page.url.trim() ? page.url : url
  return { url: address, title: URL.parse(address)?.host || address, content: page.raw_content }
}

// BoCha

const BochaPages = z.object({ value: z.array(z.object({ name: text, url: text, summary: text, snippet: text })) })
/**
 * The pages may come under data or at the top level; askBocha takes those under data first. Both
 * are optional, because an answer that reports an error may carry only a code and a message.
 */
const BochaAnswer = z.object({
  code: z.unknown().optional(),
  msg: lenient(z.string()),
  message: lenient(z.string()),
  data: lenient(z.object({ webPages: lenient(BochaPages) })),
  webPages: lenient(BochaPages),
})

/** The second address is asked when the first one fails, in whatever way. */
export async function searchBocha(key: string, query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  try {
    // The await matters: a promise returned without it would reject outside this try, and the
    // second address would not be asked.
    return await askBocha(addresses.bochaOrigin, key, query, signal)
  } catch (error) {
    // A cancelled search must not go on to the second address.
    signal?.throwIfAborted()
    log.warn('The first address of BoCha failed:', error)
    // If this fails too, its error is the one that callers see; the first is only in the log.
    return askBocha(addresses.alternateBochaOrigin, key, query, signal)
  }
}

async function askBocha(origin: string, key: string, query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const body = { query, freshness: 'noLimit', summary: true, count: 10 }
  const request = { headers: bearer(key), body, signal }
  const answer = BochaAnswer.parse(
    await requestJson(`${origin}/v1/web-search`, request, status => `BoCha API error: ${status}`),
  )
  const { code, msg, message, data, webPages } = answer
  // The code may be a number or a string, so both 200 and '200' pass, and so does an answer
  // without one. A failure can thus arrive with a good HTTP status and still throws here, which
  // makes searchBocha try its other address.
  if (code !== undefined && Number(code) !== 200) throw new Error(msg || message || `BoCha API error: ${code}`)
  const pages = data?.webPages ?? webPages
  if (!pages) throw new Error('BoCha API malformed payload: webPages.value is not an array')
  // An absent summary reads as an empty string, not undefined, so only || reaches the snippet.
  return pages.value.map(({ name, url, summary, snippet }) => ({ title: name, link: url, snippet: summary || snippet }))
}

// Querit

const QueritAnswer = z.object({
  error_code: z.unknown().optional(),
  error: z.unknown().optional(),
  results: lenient(z.object({ result: listOf(z.object({ title: text, url: text, snippet: text })) })),
})

interface QueritOptions {
  key: string
  maxResults?: number
  timeRange?: string | null
}

export async function searchQuerit(
  { key, maxResults = 5, timeRange }: QueritOptions,
  query: string,
  signal?: AbortSignal,
): Promise<SearchResultItem[]> {
  // No range, an empty one and 'none' all leave the filter out: spreading undefined into the body
  // adds nothing.
  const filters = timeRange && timeRange !== 'none' ? { filters: { timeRange: { date: timeRange } } } : undefined
  const request = { headers: bearer(key), body: { query, count: maxResults, ...filters }, signal }
  const answer = await requestJson(
    `${addresses.queritOrigin}/v1/search`,
    request,
    status => `Querit search failed with status ${status}`,
  )
  const { error_code, error, results } = QueritAnswer.parse(answer)
  // Only the number 200 counts as success. Any other code, or none, is logged and gives an empty
  // list, where askBocha throws.
  if (error_code !== 200) {
    log.error('Querit search API error:', error_code, error)
    return []
  }
  return (results?.result ?? []).map(({ title, url, snippet }) => ({ title, link: url, snippet }))
}

// SearXNG

const SearxngAnswer = z.object({ results: z.array(z.unknown()) })
/**
 * Title and address are required here, unlike in the schemas above, so that an entry without them
 * fails to parse and can be dropped. The entries of SearxngAnswer are unknown for the same reason:
 * one bad entry must not spoil the whole list.
 */
const SearxngResult = z.object({
  title: z.string().trim().min(1),
  url: z.string().trim().min(1),
  content: text,
  snippet: text,
})

/** An instance that people run themselves. */
export async function searchSearxng(baseUrl: string, query: string, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const request = { query: { q: query, format: 'json' }, headers: { Accept: 'application/json' }, signal }
  // Text that isn't JSON and JSON without a list of results end in the same message. The catch
  // belongs to the request alone, so its other errors reach the caller instead of being reported
  // as a bad answer.
  const answer = SearxngAnswer.safeParse(await requestJson(`${baseUrl}/search`, request).catch(failAsNoJson))
  if (!answer.success) throw new Error(NO_SEARXNG_ANSWER)
  return answer.data.results.flatMap(result => {
    // Without success there is no data, so the entry is left out. A content of mere spaces counts
    // as empty and gives way to the snippet.
    const found = SearxngResult.safeParse(result).data
    return found ? { title: found.title, link: found.url, snippet: found.content.trim() || found.snippet.trim() } : []
  })
}

const NO_SEARXNG_ANSWER = 'SearXNG returned an invalid JSON search response'

/** Many instances have switched their JSON off and answer with a page. */
function failAsNoJson(error: unknown): never {
  // JSON.parse throws a SyntaxError. Failures of the connection, bad statuses and cancellation
  // pass through unchanged, with their own words.
  throw error instanceof SyntaxError ? new Error(NO_SEARXNG_ANSWER) : error
}
