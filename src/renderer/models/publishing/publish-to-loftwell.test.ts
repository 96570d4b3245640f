/*
 * Runs a publication against a service that takes the request and stays silent, on a faked clock.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { directFetch } from '../request/direct-fetch'
import { publishToLoftwell } from './publish-to-loftwell'

vi.mock('../request/direct-fetch', { spy: true })

test('nobody waits for long in front of a service that is silent', async () => {
  vi.useFakeTimers()
  vi.mocked(directFetch).mockImplementation(
    (_, { signal } = {}) => new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason))),
  )
  onTestFinished(() => void vi.useRealTimers())
  const publishing = publishToLoftwell({ html: '<h1>Kites</h1>', key: 'key', visibility: 'unlisted' })
  // The expectation is attached before the clock moves, because the rejection comes during the
  // advance and would otherwise count as unhandled.
  const end = expect(publishing).rejects.toThrow('The service does not answer')
  // The limit is 60,000 ms plus a few for this short body, so two minutes pass it.
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  await end
})
