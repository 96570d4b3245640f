import type { HostedServiceErrorName } from '../../../shared/errors/hosted-service-errors'
import type { WebSearchProvider, WebSearchSettings } from '../../../shared/settings/settings'

export type WebSearchSetupIssue =
  'parlane-ai-sign-in' | 'tavily-api-key' | 'bocha-api-key' | 'querit-api-key' | 'searxng-instance'

/** `serviceKey` is the credential of the hosted service. */
type Setup = WebSearchSettings & { serviceKey?: string | undefined }

interface SearchService {
  /** The same in every language. */
  label: string
  /** It also reads single pages. */
  readsPages?: true
  /** The key or address without which it can't run. */
  access?: {
    read(setup: Setup): string | undefined
    issue: WebSearchSetupIssue
    /** What a search fails with. */
    error: HostedServiceErrorName
  }
}

/** What can search the web, in the order in which people choose from it. */
const SERVICES: Record<WebSearchProvider, SearchService> = {
  'build-in': {
    label: 'ParlaneAI',
    readsPages: true,
    access: {
      read: ({ serviceKey }) => serviceKey,
      issue: 'parlane-ai-sign-in',
      error: 'search_sign_in_required',
    },
  },
  bing: { label: 'Bing Search' },
  tavily: {
    label: 'Tavily',
    readsPages: true,
    access: {
      read: ({ tavilyApiKey }) => tavilyApiKey,
      issue: 'tavily-api-key',
      error: 'tavily_api_key_required',
    },
  },
  bocha: {
    label: 'BoCha',
    access: { read: ({ bochaApiKey }) => bochaApiKey, issue: 'bocha-api-key', error: 'bocha_api_key_required' },
  },
  querit: {
    label: 'Querit',
    access: { read: ({ queritApiKey }) => queritApiKey, issue: 'querit-api-key', error: 'querit_api_key_required' },
  },
  searxng: {
    label: 'SearXNG',
    access: {
      read: ({ searxngBaseUrl = '' }) => searxngBaseUrl.trim().replace(/\/+$/, ''),
      issue: 'searxng-instance',
      error: 'searxng_base_url_required',
    },
  },
}

const PROVIDERS = Object.keys(SERVICES) as WebSearchProvider[]

export const WEB_SEARCH_PROVIDERS: readonly { value: WebSearchProvider; label: string }[] = PROVIDERS.map(value => ({
  value,
  label: SERVICES[value].label,
}))

/** Services that also read a page. */
export const PROVIDERS_WITH_PARSE_LINK: ReadonlySet<WebSearchProvider> = new Set(
  PROVIDERS.filter(provider => SERVICES[provider].readsPages),
)

/** What the chosen search still needs before it can run. */
export function getWebSearchSetupIssue(setup: Setup): WebSearchSetupIssue | undefined {
  const access = readWebSearchAccess(setup)
  return 'missing' in access ? access.missing.issue : undefined
}

/** The key or address of the chosen search, which is empty where it needs none. */
export function readWebSearchAccess(
  setup: Setup,
): { value: string } | { missing: { issue: WebSearchSetupIssue; error: HostedServiceErrorName } } {
  const { access } = SERVICES[setup.provider]
  if (!access) return { value: '' }
  const value = access.read(setup)
  return value ? { value } : { missing: access }
}
