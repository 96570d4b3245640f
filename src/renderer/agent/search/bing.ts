// Bing's result pages, read as people see them.

import { addresses } from '../../../shared/addresses'
import type { SearchResultItem } from '../../../shared/session/model-call-result'
import type { Language } from '../../../shared/settings/languages'
import { requestText } from './search-request'

const MOST_ENTRIES = 10

/**
 * Takes title, address and snippet from the markup of the ordinary result page, so a class name
 * that changes there shows up as missing results or fields. A page without the list throws, while
 * a list without entries gives an empty array: callers can tell a refusal from a search that found
 * nothing.
 */
export async function searchBing(query: string, language: Language, signal?: AbortSignal): Promise<SearchResultItem[]> {
  const page = await readPage('/search', { q: query }, language, signal)
  // A page without the list is no answer: the service wants consent or doubts that a person asks.
  const list = page.getElementById('b_results')
  if (!list) throw new Error('Bing gave no result page')
  // Only direct children with the result class count, which leaves out adverts and nested lists.
  // The cut comes before unusable entries are dropped: if one of the first ten has no address,
  // nine are returned and the eleventh doesn't move up.
  return [...list.querySelectorAll(':scope > li.b_algo')].slice(0, MOST_ENTRIES).flatMap(entry => {
    const link = entry.querySelector('h2 > a') ?? entry.querySelector('a.tilk')
    // An empty label has to fall through to the words of the link, hence || and not ??.
    const title = link?.getAttribute('aria-label') || readText(link)
    const address = link?.getAttribute('href')
    if (!address || !title) return []
    const snippet = entry.querySelector('p[class^="b_lineclamp"]') ?? entry.querySelector('.b_caption p')
    return { title, link: address, snippet: readText(snippet) }
  })
}

/**
 * Unlike searchBing, this takes a page without entries for an empty list and doesn't throw.
 */
export async function searchBingNews(
  query: string,
  language: Language,
  signal?: AbortSignal,
): Promise<SearchResultItem[]> {
  const page = await readPage('/news/infinitescrollajax', { InfiniteScroll: '1', q: query }, language, signal)
  return [...page.querySelectorAll('.newsitem')].slice(0, MOST_ENTRIES).flatMap(entry => {
    const link = entry.querySelector('.title')
    const address = link?.getAttribute('href')
    return address ? { title: readText(link), link: address, snippet: readText(entry.querySelector('.snippet')) } : []
  })
}

const readText = (element: Element | null | undefined) => element?.textContent?.trim() ?? ''

async function readPage(path: string, query: Record<string, string>, language: Language, signal?: AbortSignal) {
  const headers = {
    Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,*/*;q=0.8',
    'Accept-Language': ACCEPTED_LANGUAGES[language],
  }
  const text = await requestText(`${addresses.bingOrigin}${path}`, { query, headers, signal })
  // Scripts of a document parsed this way don't run, and getAttribute gives its addresses as they
  // are written there.
  return new DOMParser().parseFromString(text, 'text/html')
}

const ACCEPTED_LANGUAGES: Record<Language, string> = {
  en: 'en-US,en;q=0.9',
  'zh-Hans': 'zh-CN,zh;q=0.9,en;q=0.8',
  'zh-Hant': 'zh-TW,zh-HK;q=0.9,zh;q=0.8,en;q=0.7',
  ja: 'ja-JP,ja;q=0.9,en;q=0.8',
  ko: 'ko-KR,ko;q=0.9,en;q=0.8',
  ru: 'ru-RU,ru;q=0.9,en;q=0.8',
  de: 'de-DE,de;q=0.9,en;q=0.8',
  fr: 'fr-FR,fr;q=0.9,en;q=0.8',
  'pt-PT': 'pt-PT,pt;q=0.9,en;q=0.8',
  es: 'es-ES,es;q=0.9,en;q=0.8',
  ar: 'ar,ar-SA;q=0.9,en;q=0.8',
  'it-IT': 'it-IT,it;q=0.9,en;q=0.8',
  sv: 'sv-SE,sv;q=0.9,en;q=0.8',
  'nb-NO': 'nb-NO,nb;q=0.9,no;q=0.8,en;q=0.7',
  tr: 'tr-TR,tr;q=0.9,en;q=0.8',
}
