import { asRecord } from '../../../../../shared/records'
import { getFirstStringValue } from './payload'

export interface SearchResult {
  title: string
  link: string
  snippet: string
}

export function extractSearchResults(result: unknown): SearchResult[] {
  const list = asRecord(result)?.searchResults
  return Array.isArray(list) ? list.filter(isSearchResult) : []
}

function isSearchResult(value: unknown): value is SearchResult {
  const record = asRecord(value)
  return [record?.title, record?.link, record?.snippet].every(text => typeof text === 'string')
}

/** The address of a page on the web as the browser writes it; nothing for all other addresses. */
export function getSafeExternalHref(text: string): string | undefined {
  const address = text.trim()
  if (!/^https?:\/\//i.test(address)) return undefined
  // Services hand on addresses with a "%" that begins no escape.
  return (URL.parse(address) ?? URL.parse(address.replace(/%(?![\da-f]{2})/gi, '%25')))?.href
}

/** What was asked for, and the pages that were found, in a row that scrolls sideways. */
export function SearchSummary({ args, results }: { args: unknown; results: readonly SearchResult[] }) {
  const query = getFirstStringValue(args, ['query'])
  return (
    <>
      {query && (
        <p dir="auto" className="text-xs text-tint-secondary italic wrap-anywhere">
          “{query}”
        </p>
      )}
      {results.length > 0 && (
        <ul className="flex gap-2 overflow-x-auto pb-1">
          {results.map((result, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a finished search has the same results for ever
            <SearchResultCard key={index} index={index} result={result} />
          ))}
        </ul>
      )}
    </>
  )
}

function SearchResultCard({ index, result: { title, link } }: { index: number; result: SearchResult }) {
  const href = getSafeExternalHref(link)
  const Card = href ? 'a' : 'div'
  return (
    <li className="w-41 shrink-0">
      <Card
        {...(href && { href, target: '_blank', rel: 'noopener noreferrer' })}
        title={title}
        className={`block h-full rounded-md border border-line bg-background-primary px-2 py-1.5 text-xs text-tint-primary ${href ? 'hover:border-line-control' : ''}`}
      >
        <span className="flex gap-1">
          <b className="shrink-0">{`${index + 1}.`}</b>
          <span dir="auto" className="truncate">
            {title}
          </span>
        </span>
        <span dir="ltr" title={link} className="block truncate text-start text-tint-tertiary">
          {link}
        </span>
      </Card>
    </li>
  )
}
