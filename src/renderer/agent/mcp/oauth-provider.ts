import type {
  OAuthClientMetadata,
  OAuthClientProvider,
  OAuthDiscoveryState,
  StoredOAuthClientInformation,
  StoredOAuthTokens,
} from '@modelcontextprotocol/client'
import { addresses } from '../../../shared/addresses'
import type { OAuthCallback } from '../../../shared/channels/oauth-channels'
import type { MCPOAuthState } from '../../../shared/settings/settings'
import { translate } from '../../locales/translate'
import { platform } from '../../platform/desktop/platform'
import type { SignInPlace } from './sign-in-places'

export const MCP_OAUTH_CALLBACK_PORT = 1456
export const REDIRECT_URL = `http://127.0.0.1:${MCP_OAUTH_CALLBACK_PORT}/callback`

/** Signs people in to one server; what the library hands over is kept whole in the settings. */
export class MCPOAuthProvider implements OAuthClientProvider {
  readonly redirectUrl = REDIRECT_URL
  readonly clientMetadata: OAuthClientMetadata = {
    client_name: 'Parlane',
    client_uri: addresses.siteOrigin,
    redirect_uris: [REDIRECT_URL],
    grant_types: ['authorization_code', 'refresh_token'],
    response_types: ['code'],
    token_endpoint_auth_method: 'none',
  }

  private expectedState = ''
  private pendingCallback: Promise<OAuthCallback> | undefined
  /** Tells the library, when people come back, whether the same service is asked as before. */
  private discovered: OAuthDiscoveryState | undefined

  constructor(
    private readonly url: URL,
    private readonly place: SignInPlace,
    private interactive = true,
    private readonly signal?: AbortSignal,
  ) {}

  state(): string {
    this.expectedState = crypto.randomUUID()
    return this.expectedState
  }

  clientInformation(): StoredOAuthClientInformation | undefined {
    return this.stored.clientInformation as StoredOAuthClientInformation | undefined
  }

  saveClientInformation(clientInformation: StoredOAuthClientInformation): Promise<void> {
    return this.store({ clientInformation: { ...clientInformation } })
  }

  /** Those of another address stay unseen: people may have entered a new one for this server. */
  tokens(): StoredOAuthTokens | undefined {
    const { tokens } = this.stored
    const isOurs = tokens?.server_origin === undefined || tokens.server_origin === this.url.origin
    return isOurs ? (tokens as StoredOAuthTokens | undefined) : undefined
  }

  saveTokens(tokens: StoredOAuthTokens): Promise<void> {
    return this.store({ tokens: { ...tokens, server_origin: this.url.origin } })
  }

  codeVerifier(): string {
    const { codeVerifier } = this.stored
    if (!codeVerifier) throw new Error('No PKCE code verifier saved for this MCP server')
    return codeVerifier
  }

  saveCodeVerifier(codeVerifier: string): Promise<void> {
    return this.store({ codeVerifier })
  }

  discoveryState(): OAuthDiscoveryState | undefined {
    return this.discovered
  }

  saveDiscoveryState(state: OAuthDiscoveryState): void {
    this.discovered = state
  }

  async invalidateCredentials(scope: 'all' | 'client' | 'tokens' | 'verifier' | 'discovery'): Promise<void> {
    if (scope === 'discovery') this.discovered = undefined
    else if (scope === 'all')
      await this.store({ clientInformation: undefined, tokens: undefined, codeVerifier: undefined })
    else if (scope === 'client') await this.store({ clientInformation: undefined })
    else if (scope === 'tokens') await this.store({ tokens: undefined })
    else await this.store({ codeVerifier: undefined })
  }

  async redirectToAuthorization(url: URL): Promise<void> {
    if (!this.interactive) {
      throw new Error(
        translate('Authorization required. Open this server in MCP settings and click Connect to sign in.'),
      )
    }
    this.signal?.throwIfAborted() // People may have given up before the browser opens.
    const state = this.expectedState
    this.pendingCallback = platform.waitForMcpCallback(MCP_OAUTH_CALLBACK_PORT, state)
    this.pendingCallback.catch(() => {}) // told to whoever waits for it
    const stopWaiting = () => platform.stopWaitingForMcpCallback(state).catch(() => {}) // It ends by itself, later.
    this.signal?.addEventListener('abort', stopWaiting, { once: true })
    await platform.openLink(url.href)
  }

  /** From now on nobody waits for a sign-in: a browser that opened in the middle of a reply would lead nowhere. */
  endInteraction(): void {
    this.interactive = false
  }

  /** The wait for the sign-in that has begun, handed out once; undefined when there is none. */
  waitForAuthorizationCallback(): Promise<OAuthCallback> | undefined {
    const pending = this.pendingCallback
    this.pendingCallback = undefined
    return pending
  }

  private get stored(): MCPOAuthState {
    return this.place.read() ?? {}
  }

  private store(change: MCPOAuthState): Promise<void> {
    return this.place.write({ ...this.stored, ...change })
  }
}
