import { expect, test } from 'vitest'
import {
  bucketCount,
  bucketPlausibleCount,
  normalizePlausibleModel,
  normalizePlausibleUrl,
  normalizePlausibleVersion,
} from './normalize'

test.each([
  ['/#/session/8f3c?utm_source=mail&q=doctor', '/#/session/:sessionId?utm_source=mail'],
  ['/#/settings/provider/openai', '/#/settings/provider/openai'],
  ['/#/settings/provider/s%20ann/models', '/#/settings/provider/:providerId/models'],
  ['/#/?settings=%2Fprovider%2Fhome', '/#/'],
  ['/session/8f3c?ref=blog&token=abc', '/session/:sessionId?ref=blog'],
])('%s is told as %s', (address, told) => {
  expect(normalizePlausibleUrl(`http://parlane.localhost${address}`)).toBe(`http://parlane.localhost${told}`)
})

test.each([
  [undefined, undefined, 'unknown'],
  ['openai', 'the-one-for-ann', 'custom'],
  ['orvenna', 'gpt-6-luna', 'gpt-6-luna'],
  ['custom-provider-1', 'gpt-4o', 'custom'],
  [undefined, 'gpt-4o', 'custom'],
  ['parlane-ai', 'parlaneai-4', 'parlaneai-4'],
])('of %s, the model %s is told as %s', (provider, model, told) => {
  expect(normalizePlausibleModel(provider, model)).toBe(told)
})

test('numbers and versions are coarse', () => {
  expect([-1, 0, 1, 2, 5, 6].map(bucketPlausibleCount)).toEqual(['0', '0', '1', '2_5', '2_5', '6_plus'])
  expect([0, 1, 2].map(bucketCount)).toEqual(['0', '1', '2_plus'])
  expect(['1.22.3', '2.0', 'v1.2'].map(normalizePlausibleVersion)).toEqual(['1.22', '2.0', 'unknown'])
})
