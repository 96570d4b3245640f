import { ORVENNA_PROVIDER, ORVENNA_PROVIDER_ID, ORVENNA_PROVIDER_SETTINGS } from '../../../../shared/providers/orvenna'
import type { Settings } from '../../../../shared/settings/settings'

export const ORVENNA_KEY_PREFIX = 'or-'

const KEY = new RegExp(`^${ORVENNA_KEY_PREFIX}[A-Za-z0-9_-]{20,200}$`)

/** The key without blanks around it; null for anything that the service does not issue, a password for example. */
export function readOrvennaKey(typed: string): string | null {
  const key = typed.trim()
  return KEY.test(key) ? key : null
}

/** The change that sets up the provider with a key. What else is stored of it stays, but for where the key is sent. */
export function withOrvennaKey(
  { customProviders = [], providers }: Pick<Settings, 'customProviders' | 'providers'>,
  apiKey: string,
): Pick<Settings, 'customProviders' | 'providers'> {
  const { apiHost, apiPath } = ORVENNA_PROVIDER_SETTINGS
  return {
    customProviders: customProviders.some(({ id }) => id === ORVENNA_PROVIDER_ID)
      ? customProviders.map(provider => (provider.id === ORVENNA_PROVIDER_ID ? ORVENNA_PROVIDER : provider))
      : [...customProviders, ORVENNA_PROVIDER],
    providers: {
      ...providers,
      [ORVENNA_PROVIDER_ID]: {
        ...ORVENNA_PROVIDER_SETTINGS,
        ...providers?.[ORVENNA_PROVIDER_ID],
        apiHost,
        apiPath,
        apiKey,
      },
    },
  }
}
