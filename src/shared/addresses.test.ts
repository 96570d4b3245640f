/*
 * Checks how the environment and a table handed to the page decide the addresses.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { readAddresses } from './addresses'

afterEach(() => {
  vi.unstubAllGlobals()
  vi.resetModules()
})

test('the environment moves single addresses', () => {
  // The closing slash is cut off, and an empty variable counts as unset.
  const addresses = readAddresses({ PARLANE_ORVENNA_ORIGIN: 'http://127.0.0.1:4000/', PARLANE_API_ORIGIN: '' })
  expect(addresses.orvennaOrigin).toBe('http://127.0.0.1:4000')
  expect(addresses).toEqual({ ...readAddresses({}), orvennaOrigin: 'http://127.0.0.1:4000' })
})

test('a page sends requests where the main process says', async () => {
  vi.stubGlobal('parlaneAddresses', { ...readAddresses({}), orvennaOrigin: 'http://127.0.0.1:4000' })
  // `addresses` is worked out when its module loads, so a cached copy would miss the stub.
  vi.resetModules()
  const { ORVENNA_PROVIDER_SETTINGS } = await import('./providers/orvenna')
  expect(ORVENNA_PROVIDER_SETTINGS.apiHost).toBe('http://127.0.0.1:4000/v1')
})
