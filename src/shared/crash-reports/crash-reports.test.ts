import type { ErrorEvent } from '@sentry/core'
import { describe, expect, test } from 'vitest'
import { createSentryEventProcessor } from './event-processor'
import { sanitizeText } from './sanitize'
import { normalizeErrorForSentry } from './thrown-values'

describe('secrets in text', () => {
  const personalKey = `or-${'aB3_'.repeat(6)}`
  test.each([
    ['Authorization: Bearer abc.def, next', 'Authorization: Bearer [redacted], next'],
    [
      'curl -H "Authorization: token abc" -u me:secret -v',
      'curl -H "Authorization: token [redacted]" -u me:[redacted] -v',
    ],
    ['sent Basic dXNlcjpwYXNz to the proxy', 'sent Basic [redacted] to the proxy'],
    ['Basic settings stay readable', 'Basic settings stay readable'],
    ['key sk-proj-12345678 refused', 'key [redacted] refused'],
    [`refused ${personalKey}.`, 'refused [redacted].'],
    ['color-or-something-else-entirely-long', 'color-or-something-else-entirely-long'],
    ['GET https://a.example/x?b=1&api_key=abc&c=2', 'GET https://a.example/x?b=1&api_key=[redacted]&c=2'],
    [
      'xdg-open https://a.example/login?web_auth_token=abc&redirect=%2F',
      'xdg-open https://a.example/login?web_auth_token=[redacted]&redirect=%2F',
    ],
    ['refresh_token=abc&grant_type=refresh', 'refresh_token=[redacted]&grant_type=refresh'],
    ['back at /callback?code=abc&state=1', 'back at /callback?code=[redacted]&state=1'],
    ['X-Parlane-Access-Token: abc.def', 'X-Parlane-Access-Token: [redacted]'],
    ['proxy http://ann:p%40ss@proxy.example:80/', 'proxy http://[redacted]@proxy.example:80/'],
    ['{"apiKey":"a\\"b","note":"kept"}', '{"apiKey":"[redacted]","note":"kept"}'],
    [
      JSON.stringify({ body: JSON.stringify({ oauth: { accessToken: 'a"b', expiresAt: 5 } }) }),
      JSON.stringify({ body: JSON.stringify({ oauth: { accessToken: '[redacted]', expiresAt: 5 } }) }),
    ],
    ["{ secretKey: 'abc', region: 'eu' }", "{ secretKey: '[redacted]', region: 'eu' }"],
    ['cut off: {"password":"abc', 'cut off: {"password":"[redacted]"'],
    ['/home/ann/x and /Users/bo/y', '/home/[redacted]/x and /Users/[redacted]/y'],
    ['C:\\Users\\Ann Lee\\x', 'C:\\Users\\[redacted]\\x'],
  ])('%s', (text, clean) => expect(sanitizeText(text)).toBe(clean))

  test('a long hostile text takes no long time', () => {
    const text = `${'token'.repeat(50_000)} ${'a:"'.repeat(50_000)} ${'http://a'.repeat(50_000)}`
    expect(sanitizeText(text)).toHaveLength(text.length)
  })
})

describe('events', () => {
  const errorEvent = (event: Partial<ErrorEvent> = {}): ErrorEvent => ({
    type: undefined,
    exception: { values: [{ type: 'Error', value: 'boom' }] },
    ...event,
  })
  const main = (random = 0) =>
    createSentryEventProcessor({
      dedupeOriginalExceptions: true,
      normalSampleRate: 0.2,
      source: 'main',
      random: () => random,
    })

  test('nothing private leaves with an event', () => {
    const nested = { a: { b: { c: { d: { e: { f: { g: 1 }, n: 1 } } } } } }
    const circular: Record<string, unknown> = { count: 1 }
    circular.self = circular
    const sent = main()(
      errorEvent({
        user: { email: 'ann@example.org' },
        extra: { apiKey: 'x', userPassword: 'y', note: 'Bearer abc', nested, circular, list: [{ prompt: 'p' }] },
        request: {
          url: 'https://a.example/x?y=1#z',
          data: 'body',
          headers: { Authorization: 'Bearer x', Accept: '*/*' },
        },
        breadcrumbs: [{ message: 'sk-12345678', data: { url: '/a?b=c', status: 200 } }],
        exception: {
          values: [{ type: 'Error', value: '/home/ann/x', stacktrace: { frames: [{ filename: '/home/ann/y.js' }] } }],
        },
      }),
    )
    expect(sent).toMatchObject({
      extra: {
        apiKey: '[redacted]',
        userPassword: '[redacted]',
        note: 'Bearer [redacted]',
        nested: { a: { b: { c: { d: { e: { f: '[redacted]', n: 1 } } } } } },
        circular: { count: 1, self: '[circular]' },
        list: [{ prompt: '[redacted]' }],
      },
      request: { url: 'https://a.example/x', headers: { Accept: '*/*' } },
      breadcrumbs: [{ message: '[redacted]', data: { url: '/a', status: 200 } }],
      exception: {
        values: [{ value: '/home/[redacted]/x', stacktrace: { frames: [{ filename: '/home/[redacted]/y.js' }] } }],
      },
    })
    expect(sent).not.toHaveProperty('user')
    expect(sent?.request).not.toHaveProperty('data')
    expect(sent?.request?.headers).not.toHaveProperty('Authorization')
  })

  test.each<[string, Partial<ErrorEvent>, object]>([
    [
      'a plain error',
      {},
      { error_priority: 'normal', error_sample_rate: '0.2', error_domain: 'application', error_operation: 'unknown' },
    ],
    [
      'a screen that failed',
      { tags: { errorBoundary: 'ChatPage' } },
      { error_priority: 'critical', error_domain: 'ui', error_operation: 'ChatPage', error_sample_rate: '1' },
    ],
    [
      'an unhandled rejection',
      { tags: { errorType: 'unhandledRejection' } },
      { error_priority: 'critical', error_handled: 'false' },
    ],
    [
      'a failed migration of a knowledge base',
      { tags: { component: 'knowledge-base-db', operation: 'migration' } },
      { error_priority: 'high', error_domain: 'knowledge-base', error_operation: 'migration' },
    ],
    ['an agent run', { tags: { component: 'agent-mode' } }, { error_priority: 'high', error_domain: 'agent-mode' }],
  ])('%s is classified', (_, event, tags) => {
    expect(main()(errorEvent(event))?.tags).toMatchObject({ ...tags, error_source: 'main' })
  })

  test('noise, repetitions and four of five normal events are dropped', () => {
    const exception = (type: string, value: string) => errorEvent({ exception: { values: [{ type, value }] } })
    expect(main()(exception('AbortError', 'stopped'))).toBeNull()
    expect(main()(exception('Error', ' Script error. '))).toBeNull()
    expect(main(0.2)(errorEvent())).toBeNull()
    expect(main(0.2)(errorEvent({ tags: { error_priority: 'high' } }))).not.toBeNull()

    const processor = main()
    const originalException = new Error('boom')
    expect(processor(errorEvent(), { originalException })).not.toBeNull()
    expect(processor(errorEvent(), { originalException })).toBeNull()
  })
})

test.each([
  ['a text', 'boom', 'Non-Error exception (string)'],
  [
    'a record with codes',
    { code: 'ECONNRESET', message: 'private', error: { status: 503, type: 'has blanks' } },
    'Non-Error exception (object; code=ECONNRESET; status=503)',
  ],
  ['a number', 7, 'Non-Error exception (number; value=7)'],
  ['nothing', undefined, 'Non-Error exception (undefined)'],
])('%s that was thrown tells its kind, not its content', (_, thrown, message) => {
  expect(normalizeErrorForSentry(thrown)).toMatchObject({ name: 'NonErrorException', message })
})
