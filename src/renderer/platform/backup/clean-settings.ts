import { mapValues } from 'es-toolkit'
import { isRecord } from '../../../shared/records'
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

/** Any address may hold one: "https://name:password@example.com". */
export function withoutPasswords(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(/^([a-z][a-z\d+.-]*:\/\/)[^/?#\s]*@/i, '$1')
  if (Array.isArray(value)) return value.map(withoutPasswords)
  return isRecord(value) ? mapValues(value, withoutPasswords) : value
}
