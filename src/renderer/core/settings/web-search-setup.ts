import type { WebSearchSettings } from '../../../shared/settings/settings'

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
