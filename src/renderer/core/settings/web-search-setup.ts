import type { WebSearchProvider, WebSearchSettings } from '../../../shared/settings/settings'

/** What can search the web, in the order in which people choose from it. The names are the same in every language. */
export const WEB_SEARCH_PROVIDERS: readonly { value: WebSearchProvider; label: string }[] = [
  { value: 'build-in', label: 'ParlaneAI' },
  { value: 'bing', label: 'Bing Search' },
  { value: 'tavily', label: 'Tavily' },
  { value: 'bocha', label: 'BoCha' },
  { value: 'querit', label: 'Querit' },
  { value: 'searxng', label: 'SearXNG' },
]

export type WebSearchSetupIssue =
  'parlane-ai-sign-in' | 'tavily-api-key' | 'bocha-api-key' | 'querit-api-key' | 'searxng-instance'

/** What the chosen search still needs before it can run. `serviceKey` is the credential of the hosted service. */
export function getWebSearchSetupIssue({
  provider,
  tavilyApiKey,
  bochaApiKey,
  queritApiKey,
  searxngBaseUrl,
  serviceKey,
}: WebSearchSettings & { serviceKey: string | undefined }): WebSearchSetupIssue | undefined {
  switch (provider) {
    case 'build-in':
      return serviceKey ? undefined : 'parlane-ai-sign-in'
    case 'tavily':
      return tavilyApiKey ? undefined : 'tavily-api-key'
    case 'bocha':
      return bochaApiKey ? undefined : 'bocha-api-key'
    case 'querit':
      return queritApiKey ? undefined : 'querit-api-key'
    case 'searxng':
      return searxngBaseUrl?.trim() ? undefined : 'searxng-instance'
    case 'bing':
      return undefined
  }
}
