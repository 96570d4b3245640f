import { changeLogins } from '../../../shared/settings/address-logins'
import { changeSettingsSecrets } from '../../../shared/settings/settings-secrets'
import { hideSecretsInAddress, hideSecretsInArguments } from './hide-secrets'

/** What may leave the machine: a copy without keys, sign-ins and passwords, unless people want them in. */
export function cleanSettingsForBackup(settings: unknown, includeCredentials: boolean): unknown {
  if (includeCredentials) return settings
  const cleaned = changeSettingsSecrets(settings, (secret, place) => {
    if (place.endsWith('/args') && Array.isArray(secret)) return hideSecretsInArguments(secret.map(String))
    // Which server it is stays known.
    if (/\/(url|proxy)$/.test(place) && typeof secret === 'string') return hideSecretsInAddress(secret)
    return undefined
  })
  return withoutPasswords(cleaned)
}

export const withoutPasswords = (value: unknown): unknown => changeLogins(value, () => '')
