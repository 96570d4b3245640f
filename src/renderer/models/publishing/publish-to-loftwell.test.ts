import { expect, onTestFinished, test, vi } from 'vitest'
import { publishToLoftwell } from './publish-to-loftwell'

test('nobody waits for long in front of a service that is silent', async () => {
  vi.useFakeTimers()
  const silent = (_: string, { signal }: RequestInit) =>
    new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)))
  vi.stubGlobal('fetch', silent)
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  const publishing = publishToLoftwell({ html: '<h1>Kites</h1>', key: 'key', visibility: 'unlisted' })
  const end = expect(publishing).rejects.toThrow('The service does not answer')
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  await end
})
