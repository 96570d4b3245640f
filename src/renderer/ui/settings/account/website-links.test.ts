/*
 * Checks which language a site path stands for, including the fallback to English, and how the
 * login address is built.
 */
import { expect, test } from 'vitest'
import { addresses } from '../../../../shared/addresses'
import { buildLoginCompleteUrl, getLocaleFromTargetUrl, normalizeTargetUrl } from './website-links'

test.each([
  ['/zh-Hans/pricing', 'zh'],
  ['/docs/ja/start', 'ja'],
  ['/pricing', 'en'],
  ['/ZH/pricing', 'en'],
])('%s is in %s', (path, locale) => expect(getLocaleFromTargetUrl(normalizeTargetUrl(path))).toBe(locale))

test('the way past the sign-in leads to the page, with all that it was asked for', () => {
  // The & in the query and in the token would split the parameters if they weren't escaped.
  const target = normalizeTargetUrl('/de/account?tab=a&b')
  const url = new URL(buildLoginCompleteUrl(target, 'once&only'))
  expect(url.origin + url.pathname).toBe(`${addresses.siteOrigin}/de/login/complete`)
  expect(Object.fromEntries(url.searchParams)).toEqual({ web_auth_token: 'once&only', redirect: target.href })
})
