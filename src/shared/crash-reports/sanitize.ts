// Takes secrets, private content and home folders out of what leaves the program: crash reports and the log.
import type { Event } from '@sentry/core'

const REDACTED = '[redacted]'
const MAX_SANITIZE_DEPTH = 6

const PRIVATE_CONTEXT_KEYS = new Set([
  'content',
  'content_preview',
  'contents',
  'db_path',
  'email',
  'file_name',
  'file_path',
  'filename',
  'message',
  'messages',
  'name',
  'option',
  'options',
  'prompt',
  'prompts',
  'queries',
  'query',
  'query_summary',
  'request_body',
  'response_body',
])

const CREDENTIAL_KEY_SUFFIXES = [
  'access_key',
  'access_key_id',
  'api_key',
  'auth_header',
  'authorization',
  'bearer',
  'client_key',
  'consumer_key',
  'cookie',
  'credential',
  'encryption_key',
  'password',
  'passwd',
  'private_key',
  'pwd',
  'secret',
  'secret_key',
  'service_key',
  'signing_key',
  'token',
]

const URL_BREADCRUMB_KEYS = ['from', 'to', 'url']

/** Pairs of a pattern and what takes its place, in the order in which they apply. */
const SECRETS_IN_TEXT: [RegExp, string][] = [
  [/\bBearer\s+[^\s,;]+/gi, `Bearer ${REDACTED}`],
  // An ordinary word after "Basic" is no credential.
  [/\b(Basic|basic|BASIC)\s+(?![A-Za-z]?[a-z]*(?![\w+/=.~-]))[\w+/=.~-]+/g, `$1 ${REDACTED}`],
  [/\bsk-[\w-]{8,}/g, REDACTED],
  [/(?<![\w-])or-[\w-]{20,}/g, REDACTED],
  [/([?&](?:api_?key|access_?token|token|key|code)=)[^&#\s"']*/gi, `$1${REDACTED}`],
  // What sign-ins send in forms, addresses and headers.
  [
    /\b((?:web_auth|refresh|access|id)_token|(?:device|user)_code|code_verifier|client_secret)=[^&#\s"']+/gi,
    `$1=${REDACTED}`,
  ],
  [/\b(x-[\w-]{1,40}-token:\s*)[^\s"',;]+/gi, `$1${REDACTED}`],
  [/(\b[a-z][a-z\d+.-]{0,20}:\/\/)[^\s/?#"'<>]+@/gi, `$1${REDACTED}@`],
  // "apiKey":"…", also in JSON text that stands inside other JSON text, and when the end was cut off.
  [
    new RegExp(
      `((?:${CREDENTIAL_KEY_SUFFIXES.join('|').replaceAll('_', '[_-]?')})\\\\*["']?\\s*[:=]\\s*)(\\\\*)(["'])(?:.*?(?<!\\\\)\\2\\3|.*$)`,
      'gis',
    ),
    `$1$2$3${REDACTED}$2$3`,
  ],
  // `curl -H "Authorization: token …"` and `curl -u name:password`
  [/(\bauthorization:\s*[^\s"'\\]+)[^\S\n]+[^\s"'\\,;&|]+/gi, `$1 ${REDACTED}`],
  [/(\s(?:-u\s*|--user[\s=]+)\\*["']?[^\s:"'=\\]+:)[^\s"'\\]+/g, `$1${REDACTED}`],
  [/(\/Users\/|\/home\/)[^\s/\\:"'<>]+/g, `$1${REDACTED}`],
  [/([a-z]:[\\/]+Users[\\/]+)(?:[^\\/:"'<>\r\n]+(?=[\\/])|[^\s\\/:"'<>]+)/gi, `$1${REDACTED}`],
]

export function sanitizeText(value: unknown): string {
  if (typeof value !== 'string') return `[non-string ${kindOf(value)}]`
  return SECRETS_IN_TEXT.reduce((text, [secret, replacement]) => text.replace(secret, replacement), value)
}

/** Gives the event without its user, bodies, addresses' queries, secrets and home folders. */
export function sanitizeEvent<E extends Event>(event: E): E {
  const clean: E = { ...event }
  delete clean.user
  if (event.extra) clean.extra = sanitizeRecord(event.extra)
  if (event.contexts) clean.contexts = sanitizeRecord(event.contexts) as E['contexts']
  if (event.message !== undefined) clean.message = sanitizeText(event.message)
  if (event.exception) {
    clean.exception = {
      ...event.exception,
      values: event.exception.values?.map(exception => ({
        ...exception,
        ...(exception.value === undefined ? {} : { value: sanitizeText(exception.value) }),
        ...(exception.stacktrace && {
          stacktrace: { ...exception.stacktrace, frames: exception.stacktrace.frames?.map(sanitizeFrame) },
        }),
      })),
    }
  }
  if (event.request) clean.request = sanitizeRequest(event.request)
  if (event.breadcrumbs) {
    clean.breadcrumbs = event.breadcrumbs.map(breadcrumb => ({
      ...breadcrumb,
      ...(breadcrumb.message === undefined ? {} : { message: sanitizeText(breadcrumb.message) }),
      ...(breadcrumb.data && { data: sanitizeBreadcrumbData(breadcrumb.data) }),
    }))
  }
  return clean
}

export function sanitizeValue(value: unknown, key: string, depth: number, seen: ReadonlySet<object>): unknown {
  if (isSensitiveContextKey(key)) return REDACTED
  if (typeof value === 'string') return sanitizeText(value)
  if (typeof value !== 'object' || value === null) return value
  if (depth >= MAX_SANITIZE_DEPTH) return REDACTED
  if (seen.has(value)) return '[circular]'
  const path = new Set(seen).add(value)
  if (Array.isArray(value)) return value.map(element => sanitizeValue(element, key, depth + 1, path))
  return mapRecord(value, (entry, name) => sanitizeValue(entry, name, depth + 1, path))
}

export function isSensitiveContextKey(key: string): boolean {
  const name = normalizeContextKey(key)
  return name === 'key' || PRIVATE_CONTEXT_KEYS.has(name) || isCredentialName(name)
}

/** Whether a header or field of this name carries a credential. */
export function isCredentialKey(key: string): boolean {
  return isCredentialName(normalizeContextKey(key))
}

function isCredentialName(name: string): boolean {
  return CREDENTIAL_KEY_SUFFIXES.some(suffix => name === suffix || name.endsWith(`_${suffix}`))
}

/** "apiKey", "API-KEY" and "api key" all give "api_key". */
function normalizeContextKey(key: string): string {
  return key
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .replace(/([A-Z]+)([A-Z][a-z])/g, '$1_$2')
    .toLowerCase()
    .split(/[^a-z\d]+/)
    .filter(Boolean)
    .join('_')
}

function sanitizeRecord(record: object): Record<string, unknown> {
  const path = new Set([record])
  return mapRecord(record, (value, name) => sanitizeValue(value, name, 0, path))
}

function sanitizeFrame<Frame extends { filename?: string; abs_path?: string; module?: string }>(frame: Frame): Frame {
  const clean = { ...frame }
  for (const field of ['filename', 'abs_path', 'module'] as const) {
    if (frame[field] !== undefined) clean[field] = sanitizeText(frame[field])
  }
  return clean
}

function sanitizeRequest({ data: _body, ...request }: NonNullable<Event['request']>): Event['request'] {
  if (request.url !== undefined) request.url = sanitizeUrl(request.url)
  if (request.headers) {
    request.headers = Object.fromEntries(
      Object.entries(request.headers).filter(([name]) => !isSensitiveContextKey(name)),
    )
  }
  return request
}

function sanitizeBreadcrumbData(data: Record<string, unknown>): Record<string, unknown> {
  const clean = sanitizeRecord(data)
  for (const key of URL_BREADCRUMB_KEYS) {
    if (typeof clean[key] === 'string') clean[key] = sanitizeUrl(clean[key])
  }
  return clean
}

/** An address without query and fragment. */
function sanitizeUrl(url: unknown): string {
  return sanitizeText(typeof url === 'string' ? url.replace(/[?#].*$/s, '') : url)
}

function mapRecord(record: object, change: (value: unknown, name: string) => unknown): Record<string, unknown> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value, name)]))
}

function kindOf(value: unknown): string {
  return value === null ? 'null' : Array.isArray(value) ? 'array' : typeof value
}
