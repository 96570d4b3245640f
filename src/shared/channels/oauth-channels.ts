import type { OAuthCredentials } from '../providers/provider-records'
import { channel } from './channel'

/** What a service tells when the browser comes back from signing in. */
export interface OAuthCallback {
  code: string
  state?: string
  iss?: string
}

/**
 * How people sign in: the browser comes back by itself, they copy a code out of it, or they type one into it.
 */
export type OAuthFlowType = 'callback' | 'code-paste' | 'device-code'

export interface OAuthProviderInfo {
  providerId: string
  name: string
  flowType: OAuthFlowType
}

/** A failure is an answer, as people read its text. A refusal will not pass by itself, as a lost connection may. */
export type OAuthAnswer<Given = unknown> =
  ({ success: true } & Given) | { success: false; error: string; isRefusal: boolean }
type SignedIn = OAuthAnswer<{ credentials: OAuthCredentials }>

/** Sign-ins that end in the system's browser. */
export const oauthChannels = {
  /** Those that take the place of a provider's key. */
  'oauth:get-supported-providers': channel<() => OAuthProviderInfo[]>(),
  'oauth:login': channel<(providerId: string) => SignedIn>(),
  'oauth:start-login': channel<(providerId: string) => OAuthAnswer<{ authUrl: string; instructions: string }>>(),
  'oauth:exchange-code': channel<(providerId: string, pasted: string) => SignedIn>(),
  'oauth:start-device-flow':
    channel<(providerId: string) => OAuthAnswer<{ userCode: string; verificationUri: string }>>(),
  'oauth:wait-device-token': channel<(providerId: string) => SignedIn>(),
  /** Ends the sign-in that runs, if any. */
  'oauth:cancel': channel<(providerId: string) => OAuthAnswer>(),
  'oauth:refresh': channel<(providerId: string, credentials: OAuthCredentials) => SignedIn>(),
  /**
   * Waits on this port for the browser to come back from the sign-in that was begun with this state. Whoever waited
   * before is told that it was aborted.
   */
  'oauth:mcp-wait-callback': channel<(port: number, state: string) => OAuthCallback>(),
  /** People have given up the sign-in that was begun with this state: the browser must not tell them that it succeeded. */
  'oauth:mcp-stop-waiting': channel<(state: string) => void>(),
}
