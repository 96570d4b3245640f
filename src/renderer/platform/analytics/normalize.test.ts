/*
 * Checks what remains of addresses, counts and versions once they are normalized.
 */
import { expect, test } from 'vitest'
import { bucketCount, bucketPlausibleCount, normalizePlausibleUrl, normalizePlausibleVersion } from './normalize'

// Only a shipped provider keeps its name in the path; of a query only the attribution parameters
// stay, both before and after the "#".
test.each([
  ['/#/session/8f3c?utm_source=mail&q=doctor', '/#/session/:sessionId?utm_source=mail'],
  ['/#/settings/provider/openai', '/#/settings/provider/openai'],
  ['/#/settings/provider/s%20ann/models', '/#/settings/provider/:providerId/models'],
  ['/#/?settings=%2Fprovider%2Fhome', '/#/'],
  ['/session/8f3c?ref=blog&token=abc', '/session/:sessionId?ref=blog'],
])('%s is told as %s', (address, told) => {
  expect(normalizePlausibleUrl(`http://parlane.localhost${address}`)).toBe(`http://parlane.localhost${told}`)
})

test('numbers and versions are coarse', () => {
  // The values sit at the edges of the ranges, and -1 counts as none.
  expect([-1, 0, 1, 2, 5, 6].map(bucketPlausibleCount)).toEqual(['0', '0', '1', '2_5', '2_5', '6_plus'])
  expect([0, 1, 2].map(bucketCount)).toEqual(['0', '1', '2_plus'])
  expect(['1.22.3', '2.0', 'v1.2'].map(normalizePlausibleVersion)).toEqual(['1.22', '2.0', 'unknown'])
})
