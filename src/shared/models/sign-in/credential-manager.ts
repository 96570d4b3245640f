// The credential of a provider to which people have signed in, as one model object uses it.
import type { OAuthCredentials, ProviderSettings } from '../../providers/provider-records'
import type { ModelDependencies, OAuthCredentialStore } from '../call/model-dependencies'
import { hasActiveSignIn, toOAuthProviderId } from './provider-credentials'

/** So long before its end a token is renewed. */
export const REFRESH_EARLY_MS = 120_000

export const shouldRefreshCredential = ({ expiresAt }: OAuthCredentials) =>
  expiresAt !== undefined && expiresAt <= Date.now() + REFRESH_EARLY_MS

export class OAuthCredentialManager {
  private refreshing: Promise<OAuthCredentials> | null = null

  constructor(
    private readonly providerId: string,
    private current: OAuthCredentials | null,
    private readonly store: OAuthCredentialStore,
  ) {}

  /** The token that is in force now, be it expired. */
  get accessToken(): string | undefined {
    return this.current?.accessToken
  }

  /** Renewed when it is time. Whoever asks meanwhile waits for the same renewal. */
  async getCredential(): Promise<OAuthCredentials> {
    if (!this.current) throw new Error(`OAuth credential missing for provider: ${this.providerId}`)
    if (!shouldRefreshCredential(this.current)) return this.current
    this.refreshing ??= this.refresh(this.current).finally(() => {
      this.refreshing = null
    })
    return this.refreshing
  }

  private async refresh(spent: OAuthCredentials): Promise<OAuthCredentials> {
    const renewed = await this.store.refreshCredential(this.providerId, spent)
    this.current = renewed
    // Nobody relies on it before it is kept: the service may never take the old one again.
    await this.store.persistCredential(this.providerId, renewed, spent)
    return renewed
  }

  /** The service refuses this one. Another one, which has come since, stays. */
  async clear(refused: OAuthCredentials): Promise<void> {
    if (this.current?.accessToken === refused.accessToken) this.current = null
    await this.store.clearCredential(this.providerId, refused)
  }
}

/** Undefined where requests carry the key: nobody has signed in, or wants that to be used, or this process can't. */
export function createOAuthCredentialManager(
  providerId: string,
  settings: ProviderSettings,
  { oauth, platformType }: Pick<ModelDependencies, 'oauth' | 'platformType'>,
): OAuthCredentialManager | undefined {
  const keptUnder = toOAuthProviderId(providerId)
  if (!oauth || platformType !== 'desktop' || !keptUnder || !settings.oauth || !hasActiveSignIn(settings)) return
  return new OAuthCredentialManager(keptUnder, settings.oauth, oauth)
}
