import { channel } from './channel'

/** What a service tells when the browser comes back from signing in. */
export interface OAuthCallback {
  code: string
  state?: string
  iss?: string
}

/** Sign-ins that end in the system's browser. */
export const oauthChannels = {
  /**
   * Waits on this port for the browser to come back from the sign-in that was begun with this state. Whoever waited
   * before is told that it was aborted.
   */
  'oauth:mcp-wait-callback': channel<(port: number, state: string) => OAuthCallback>(),
  /** People have given up the sign-in that was begun with this state: the browser must not tell them that it succeeded. */
  'oauth:mcp-stop-waiting': channel<(state: string) => void>(),
}
