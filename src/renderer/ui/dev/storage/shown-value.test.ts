import { expect, test } from 'vitest'
import { SETTINGS_SECRETS } from '../../../../shared/settings/settings-secrets'
import { AUTH_INFO_PERSIST_KEY } from '../../../core/auth-info-key'
import { getShownValue, HIDDEN } from './shown-value'

/** A record with a value at the path; "*" stands for any name. */
const putAt = (path: readonly string[], value: unknown) =>
  path.reduceRight<unknown>((inner, name) => ({ [name === '*' ? 'any' : name]: inner }), value)

test.each(SETTINGS_SECRETS.map(path => [path.join('/'), path] as const))(
  'developers see that there is a secret at %s, and not which',
  (_, path) => {
    expect(getShownValue('settings', putAt(path, { any: ['k3y'] }))).toEqual(putAt(path, HIDDEN))
    expect(getShownValue('settings', putAt(path, ''))).toEqual(putAt(path, ''))
  },
)

test('a password in any address of the settings is not shown', () => {
  const settings = { providers: { own: { apiHost: 'https://me:k3y@example.com/v1' } } }
  expect(getShownValue('settings', settings)).toEqual({ providers: { own: { apiHost: 'https://example.com/v1' } } })
})

test.each([
  ['session:1', true],
  ['before-restore:session:1', true],
  ['file:/home/me/notes.md-7-1_tokenMap', true],
  ['configs', true],
  [AUTH_INFO_PERSIST_KEY, false],
  ['keptSettings', false],
  ['authInfo', false],
  ['added by a later version', false],
])('the entry "%s" is shown: %s', (key, isShown) => {
  expect(getShownValue(key, { token: 'k3y' })).toEqual(isShown ? { token: 'k3y' } : HIDDEN)
})
