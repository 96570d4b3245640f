// People type the address of a service in many forms. These functions make the base address and path of it
// that each request format needs.
import { addresses } from '../../addresses'

export interface ApiEndpoint {
  apiHost: string
  apiPath: string
}

/** A pasted address of the endpoint itself is taken apart; a host without a path gets "/v1". */
export function normalizeOpenAIApiHostAndPath(
  settings: Partial<ApiEndpoint>,
  defaults: Partial<ApiEndpoint> = {},
): ApiEndpoint {
  const defaultPath = defaults.apiPath ?? '/chat/completions'
  let apiHost = withoutTrailingSlash(settings.apiHost?.trim() ?? '')
  let apiPath = settings.apiPath?.trim() ?? ''
  if (!apiHost) return { apiHost: defaults.apiHost ?? `${addresses.openaiApiOrigin}/v1`, apiPath: defaultPath }
  if (apiPath && !apiPath.startsWith('/')) apiPath = `/${apiPath}`

  const scheme = /^https?:\/\//i.exec(apiHost)?.[0]
  apiHost = scheme ? scheme.toLowerCase() + apiHost.slice(scheme.length) : `https://${apiHost}`
  if (apiHost.endsWith(defaultPath)) {
    apiHost = apiHost.slice(0, -defaultPath.length)
    apiPath = defaultPath
  }

  for (const [origin, suffix, path] of PUBLISHED_HOSTS) {
    if (apiHost === origin || apiHost === origin + suffix) {
      return { apiHost: origin + path, apiPath: defaultPath }
    }
  }
  if (!apiPath && !apiHost.endsWith('/v1')) apiHost += '/v1'
  return { apiHost, apiPath: apiPath || defaultPath }
}

/** Origin, what people add to it, and the base path that it really has. */
const PUBLISHED_HOSTS = [
  [addresses.openaiApiOrigin, '/v1', '/v1'],
  [addresses.openrouterOrigin, '/api', '/api/v1'],
  [addresses.xaiApiOrigin, '/v1', '/v1'],
] as const

export function normalizeOpenAIResponsesHostAndPath(settings: Partial<ApiEndpoint>): ApiEndpoint {
  const path = settings.apiPath?.trim()
  const customPath = path === '/responses' ? undefined : path || undefined
  const endpoint = normalizeOpenAIApiHostAndPath(
    { apiHost: settings.apiHost, apiPath: customPath },
    { apiPath: '/responses' },
  )
  return customPath ? endpoint : { ...endpoint, apiPath: '/responses' }
}

export function normalizeClaudeHost(host: string): ApiEndpoint {
  const apiHost = withoutTrailingSlash(host.trim())
  return { apiHost: apiHost === addresses.anthropicApiOrigin ? `${apiHost}/v1` : apiHost, apiPath: '/messages' }
}

/** The host is always typed without a version. */
export function normalizeGeminiHost(host: string): ApiEndpoint {
  return { apiHost: `${withoutTrailingSlash(host.trim())}/v1beta`, apiPath: '/models/[model]' }
}

/** Takes an address, a bare host or the name of a resource. */
export function normalizeAzureEndpoint(value: string): { endpoint: string; apiPath: string } {
  return { endpoint: `${originOrText(toAzureUrl(value.trim()))}/openai`, apiPath: '/chat/completions' }
}

/** The newest API has one address for all models, the older ones have one for each. */
export function getAzureModelHost(endpoint: string, version: string, modelId: string): string {
  const isNewest = normalizeAzureApiVersion(version) === 'v1'
  return isNewest ? `${endpoint}/v1` : `${endpoint}/deployments/${encodeURIComponent(modelId)}`
}

/** "v1" without a choice; others are dates. */
export function normalizeAzureApiVersion(version: string): string {
  return version.trim().replace(/^(v1)?$/i, 'v1')
}

/** Azure itself, not a gateway in front of it. */
export function isStandardAzureOpenAIEndpoint(url: string): boolean {
  return URL.canParse(url) && new URL(url).hostname.endsWith(`.${addresses.azureOpenaiDomain}`)
}

function toAzureUrl(value: string): string {
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(value)) return value
  if (value === 'localhost' || /[.:]|^\[/.test(value)) return `https://${value}`
  return `https://${value}.${addresses.azureOpenaiDomain}`
}

function originOrText(url: string): string {
  return URL.canParse(url) ? new URL(url).origin : url
}

function withoutTrailingSlash(text: string): string {
  return text.replace(/\/$/, '')
}
