// Makes of what people have what may be told of it: coarse numbers, and the addresses of screens without what they show.
import { listShippedModels } from '../../../shared/providers/shipped-names'

/** Exact numbers would tell people apart. */
export function bucketPlausibleCount(count: number): string {
  if (count <= 1) return count === 1 ? '1' : '0'
  return count <= 5 ? '2_5' : '6_plus'
}

export function bucketCount(count: number): string {
  if (count <= 0) return '0'
  return count === 1 ? '1' : '2_plus'
}

export const toBooleanString = (value: unknown) => (value ? 'true' : 'false')

/** "1.22" of "1.22.0". */
export const normalizePlausibleVersion = (version: string) => /^\d+\.\d+/.exec(version)?.[0] ?? 'unknown'

const ATTRIBUTION_PARAMS = new Set([
  'ref',
  'source',
  'utm_source',
  'utm_medium',
  'utm_campaign',
  'utm_content',
  'utm_term',
])

/** The address of a screen without the chat or the provider that it shows, and without what was asked for. */
export function normalizePlausibleUrl(address: string): string {
  const url = new URL(address)
  url.search = keepAttributionParams(url.search)
  if (url.hash.startsWith('#/')) {
    const route = new URL(url.hash.slice(1), 'http://route.invalid')
    url.hash = normalizePlausiblePath(route.pathname) + keepAttributionParams(route.search)
  } else {
    url.pathname = normalizePlausiblePath(url.pathname)
  }
  return url.href
}

function keepAttributionParams(query: string): string {
  const kept = [...new URLSearchParams(query)].filter(([name]) => ATTRIBUTION_PARAMS.has(name))
  return kept.length > 0 ? `?${new URLSearchParams(kept)}` : ''
}

function normalizePlausiblePath(path: string): string {
  const [, provider] = /^\/settings\/provider\/([^/]+)/.exec(path) ?? []
  return provider && listShippedModels(provider)
    ? path
    : path
        .replace(/^(\/settings\/provider\/)[^/]+/, '$1:providerId')
        .replace(/^\/session\/[^/]+/, '/session/:sessionId')
}
