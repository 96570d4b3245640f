import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'

/** Far from where it is thrown, as words from around there are kept. */
const LETTER = 'Failed:\nMeet me at Dr Smith in Oslo\n    at mail (/mnt/Ann/heirs.js:3:4)'
const OF_LETTER = /Smith|Oslo|Ann|heirs/

const folder = mkdtempSync(join(tmpdir(), 'parlane-reports-'))
const received: { url: string; text: string }[] = []
let isEndless = false
let left = 0
const service = createServer(async (incoming, answer) => {
  const body = Buffer.concat(await incoming.toArray())
  received.push({ url: incoming.url ?? '', text: (body[0] === 0x1f ? gunzipSync(body) : body).toString() })
  if (!isEndless) return void answer.end('{}')
  answer.on('close', () => left++).write('{')
})

beforeAll(async () => {
  service.listen(0, '127.0.0.1')
  await once(service, 'listening')
  const host = `127.0.0.1:${(service.address() as AddressInfo).port}`
  // Addresses are read when the modules load.
  vi.stubEnv('PARLANE_CRASH_REPORTS', `http://${'a'.repeat(32)}@${host}/1`)
  vi.stubEnv('PARLANE_ANALYTICS_ORIGIN', `http://${host}`)
})
afterAll(async () => {
  service.close()
  const { store } = await import('../store/store')
  await store.backups.stop()
  await store.settled() // a write would come into the folder while it is removed
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

test('reports leave the machine only while people allow it, with their tags and without secrets', async () => {
  const { openStore } = await import('../store/store')
  const { reportMainProcessError, sentry } = await import('./crash-reports')
  const store = openStore(folder, [randomBytes(32)])
  const stop = sentry.followConsent(store)
  const report = async (message: string) => {
    reportMainProcessError(new Error(message), {
      domain: 'renderer-process',
      operation: 'render_process_gone',
      priority: 'critical',
      handled: false,
      extras: { reason: 'oom', apiKey: 'secret' },
    })
    await sentry.flushSentry(2000)
  }
  const allow = (allowReportingAndTracking: boolean) => store.set('settings', { allowReportingAndTracking })

  await report('too early')
  await allow(true)
  const unreadable = Object.defineProperty({}, 'name', { get: () => expect.fail('unreadable') })
  sentry.captureException(unreadable) // neither fails the caller nor ends as an unhandled rejection
  await report('refused sk-12345678')
  await allow(false)
  await report('too late')
  await allow(true)
  await report('again')
  stop()
  await allow(false)

  const events = received.map(({ text }) => JSON.parse(text.split('\n')[2] ?? ''))
  expect(events.map(event => event.exception.values[0].value)).toEqual(['refused [redacted]', 'again'])
  expect(events[0]).toMatchObject({
    extra: { reason: 'oom', apiKey: '[redacted]' },
    sdk: { settings: { infer_ip: 'never' } },
    tags: {
      platform: 'desktop',
      error_domain: 'renderer-process',
      error_operation: 'render_process_gone',
      error_handled: 'false',
      error_source: 'main',
    },
  })
  expect(events[0].exception.values[0].stacktrace.frames.length).toBeGreaterThan(1)
})

test('a message that reads like the places below it tells of no file and nobody', async () => {
  const { openStore } = await import('../store/store')
  const { reportMainProcessError, sentry } = await import('./crash-reports')
  const store = openStore(folder, [randomBytes(32)])
  await store.set('settings', { allowReportingAndTracking: true })
  const stop = sentry.followConsent(store)
  received.length = 0
  const error = new Error(LETTER)
  const place = { domain: 'test', operation: 'test', priority: 'critical', handled: true } as const
  reportMainProcessError(error, place)
  const { name, stack = '' } = error
  await sentry.capturePageError({ ...place, name, message: 'Hidden', stack, tags: {}, extras: {} })
  await sentry.flushSentry(2000)
  expect(received).toHaveLength(2)
  for (const { text } of received) {
    expect(text).toContain('"src/main/crash-reports/crash-reports.test.ts"')
    expect(text).not.toMatch(OF_LETTER)
  }
  stop()
})

test('an answer that never ends is not waited for', async () => {
  const { openStore } = await import('../store/store')
  const { reportMainProcessError, sentry } = await import('./crash-reports')
  const store = openStore(folder, [randomBytes(32)])
  await store.set('settings', { allowReportingAndTracking: true })
  const stop = sentry.followConsent(store)
  isEndless = true
  reportMainProcessError(new Error('Lost'), { domain: 'test', operation: 'end', priority: 'critical', handled: true })
  await vi.waitFor(() => expect(left).toBe(1))
  isEndless = false
  stop()
})

test('a failure in a loop is reported a few times, and one of a part of the screen once', async () => {
  const { openStore } = await import('../store/store')
  const { reportMainProcessError, sentry } = await import('./crash-reports')
  const store = openStore(folder, [randomBytes(32)])
  await store.set('settings', { allowReportingAndTracking: true })
  const stop = sentry.followConsent(store)
  received.length = 0
  const failure = { name: 'Error', message: 'Lost', domain: 'ui', handled: true, extras: {} }
  for (let frame = 0; frame < 60; frame++) {
    const seen = { ...failure, stack: '', priority: 'critical' } as const
    await sentry.capturePageError({ ...seen, operation: 'global', tags: { errorType: 'global' } })
    await sentry.capturePageError({ ...seen, operation: 'message', tags: { errorBoundary: 'message' } })
    reportMainProcessError(new Error('Lost'), { ...seen, operation: 'main' })
  }
  await sentry.flushSentry(2000)
  const operations = received.map(({ text }) => JSON.parse(text.split('\n')[2] ?? '').tags.error_operation)
  expect(operations.filter(name => name === 'global')).toHaveLength(10)
  expect(operations.filter(name => name === 'message')).toHaveLength(1)
  expect(operations.filter(name => name === 'main')).toHaveLength(10)

  for (let kind = 0; kind < 300; kind++) {
    await sentry.capturePageError({ ...failure, stack: '', priority: 'normal', operation: `${kind}`, tags: {} })
  }
  await sentry.flushSentry(2000)
  received.length = 0
  reportMainProcessError(new Error('Gone'), { ...failure, priority: 'critical', operation: 'after many of the page' })
  await sentry.flushSentry(2000)
  expect(received).toHaveLength(1)
  stop()
})

test('usage events need the build’s secret', async () => {
  const { event } = await import('./analytics')
  received.length = 0
  expect(await event('opened', {})).toBeNull()
  vi.stubEnv('PARLANE_ANALYTICS_ID', 'G-1')
  vi.stubEnv('PARLANE_ANALYTICS_SECRET', 'secret')
  await event('opened', { parlane_platform: 'darwin', count: 2 })
  expect(received.map(({ url }) => url)).toEqual(['/mp/collect?measurement_id=G-1&api_secret=secret'])
  const body = JSON.parse(received[0]?.text ?? '')
  expect(body).toMatchObject({
    device: { category: 'desktop', operating_system: 'macOS' },
    events: [{ name: 'opened', params: { app_name: 'parlane', parlane_platform: 'darwin', count: 2 } }],
  })
  expect(body.user_id).toBe(body.client_id)
})
