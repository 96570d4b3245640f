// Which credential a request carries: the key, or the access token of a sign-in, which two providers may share.
import type { ProviderSettings } from '../../providers/provider-records'
import type { PlatformType } from '../call/model-dependencies'

/** The providers that offer a sign-in, and the one under which its credential is kept. */
const OAUTH_PROVIDER_MAP: Readonly<Record<string, string>> = {
  claude: 'claude',
  'qwen-portal': 'qwen-portal',
  minimax: 'minimax',
  'minimax-cn': 'minimax-cn',
  openai: 'openai',
  'openai-responses': 'openai',
  'github-copilot': 'github-copilot',
}

export function toOAuthProviderId(providerId: string): string | undefined {
  return OAUTH_PROVIDER_MAP[providerId]
}

export function toOAuthSettingsProviderId(providerId: string): string | undefined {
  return OAUTH_PROVIDER_MAP[providerId]
}

/** The provider's settings as its models see them. A shared sign-in counts, but each provider decides about its use. */
export function mergeSharedOAuthProviderSettings(
  providerId: string,
  providers: Readonly<Record<string, ProviderSettings>> | undefined,
): ProviderSettings {
  const settings = providers?.[providerId] ?? {}
  const keptUnder = toOAuthSettingsProviderId(providerId)
  if (keptUnder === providerId) return settings
  if (keptUnder) return { ...settings, oauth: providers?.[keptUnder]?.oauth }
  if (!('oauth' in settings) && !('activeAuthMode' in settings)) return settings
  const { oauth, activeAuthMode, ...rest } = settings
  return rest
}

/** Somebody is signed in and wants that to be used. */
export function hasActiveSignIn({ activeAuthMode, oauth }: ProviderSettings): boolean {
  return activeAuthMode === 'oauth' && !!oauth?.accessToken
}

export function resolveEffectiveApiKey(settings: ProviderSettings, platformType: PlatformType): string {
  const token = platformType === 'desktop' && hasActiveSignIn(settings) ? settings.oauth?.accessToken : undefined
  return token ?? settings.apiKey ?? ''
}
