import { expect, test } from 'vitest'
import { findDeepLink, handleDeepLink } from './deep-links'

test.each([
  ['parlane://mcp/install?server=%7B%22a%22%3A%221%262%22%7D', '/settings/mcp?install=%7B%22a%22%3A%221%262%22%7D'],
  ['parlane://mcp/install', '/settings/mcp?install='],
  ['parlane-dev://provider/import?config=a%20b', '/settings/provider?import=a%20b'],
  ['parlane://provider/other', undefined],
  ['parlane://constructor', undefined],
  ['parlane://[broken', undefined],
])('%s leads to %s', (url, expected) => {
  const routes: unknown[] = []
  handleDeepLink({ send: (_, ...payload) => void routes.push(...payload) }, url)
  expect(routes[0]).toBe(expected)
})

test('finds the link among the arguments of a start', () => {
  expect(findDeepLink(['main.js', '--user-data-dir=/x', 'parlane-dev://mcp/install'])).toBe('parlane-dev://mcp/install')
  expect(findDeepLink(['main.js', 'https://parlane.example'])).toBeUndefined()
})
