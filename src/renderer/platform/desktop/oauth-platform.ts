import type { Bridge } from '../../../bridge/bridge'
import type { OAuthCredentials } from '../../../shared/providers/provider-records'

/** Sign-ins to model providers, which the main process carries out with the system's browser. */
export const oauthPlatform = (ipc: Bridge) => ({
  getOAuthProviders: () => ipc.invoke('oauth:get-supported-providers'),
  loginWithBrowser: (providerId: string) => ipc.invoke('oauth:login', providerId),
  startLogin: (providerId: string) => ipc.invoke('oauth:start-login', providerId),
  exchangeLoginCode: (providerId: string, pasted: string) => ipc.invoke('oauth:exchange-code', providerId, pasted),
  startDeviceFlow: (providerId: string) => ipc.invoke('oauth:start-device-flow', providerId),
  waitForDeviceToken: (providerId: string) => ipc.invoke('oauth:wait-device-token', providerId),
  cancelLogin: (providerId: string) => ipc.invoke('oauth:cancel', providerId),
  refreshOAuth: (providerId: string, credentials: OAuthCredentials) =>
    ipc.invoke('oauth:refresh', providerId, credentials),
})
