import type { OAuthCredentialStore } from '../../../shared/models/call/model-dependencies'
import type { OAuthCredentials, ProviderSettings } from '../../../shared/providers/provider-records'
import type { SettingsService } from '../../core/settings/settings-service'
import type { Platform } from '../../platform/desktop/create-platform'
import { mergeProviderSettings } from '../../platform/settings/provider-settings'

/** Renews sign-ins over the main process and keeps them in the settings. */
export class RendererOAuthAdapter implements OAuthCredentialStore {
  constructor(
    private readonly getSettingsService: () => SettingsService,
    private readonly platform: Pick<Platform, 'refreshOAuth'>,
  ) {}

  async refreshCredential(providerId: string, credential: OAuthCredentials): Promise<OAuthCredentials> {
    const answer = await this.platform.refreshOAuth(providerId, credential)
    if (answer.success) return answer.credentials
    if (answer.isRefusal) await this.clearCredential(providerId, credential)
    throw new Error(answer.error || `Failed to refresh OAuth credential for ${providerId}`)
  }

  async persistCredential(providerId: string, renewed: OAuthCredentials, spent: OAuthCredentials): Promise<void> {
    this.replace(providerId, spent, () => ({ oauth: renewed }))
    await this.getSettingsService().flushPersistence()
  }

  async clearCredential(providerId: string, refused: OAuthCredentials): Promise<void> {
    this.replace(providerId, refused, signedOut)
  }

  /** Whoever has signed out or anew meanwhile keeps that. */
  private replace(
    providerId: string,
    { accessToken }: OAuthCredentials,
    change: (settings: ProviderSettings) => Partial<ProviderSettings>,
  ): void {
    const service = this.getSettingsService()
    const current = service.getSettings().providers?.[providerId]
    if (current?.oauth?.accessToken !== accessToken) return
    service.updateSettings(settings => mergeProviderSettings(settings, providerId, change(current)))
  }
}

/** What a provider's settings lose with its sign-in. Whoever has a key goes on with that. */
export const signedOut = (settings: ProviderSettings = {}): Partial<ProviderSettings> => ({
  oauth: undefined,
  activeAuthMode: settings.apiKey ? 'apikey' : undefined,
})
