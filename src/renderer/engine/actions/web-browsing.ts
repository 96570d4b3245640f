// Whether a chat searches the web.
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { rendererApplication } from '../../platform/application'
import { NEW_SESSION, uiStore } from '../../platform/ui-state/ui-store'
import { changeSettingsAtOnce } from '../sessions/change-settings'

/** People's choice, or else on for the hosted service, which searches by itself, and off for others. */
export function resolveWebBrowsingMode({
  provider,
  webBrowsing,
}: Pick<SessionSettings, 'provider' | 'webBrowsing'>): boolean {
  return webBrowsing ?? provider === ModelProviderEnum.ParlaneAI
}

/** New chats begin with the last choice. */
export async function chooseWebBrowsing(sessionId: string, webBrowsing: boolean): Promise<void> {
  const ui = uiStore.getState()
  ui.updateCurrentWebBrowsingDisplay(sessionId, webBrowsing) // for who presses the key again before the screen has followed
  ui.setNewSessionWebBrowsingDefault(webBrowsing)
  if (sessionId !== NEW_SESSION) await changeSettingsAtOnce(sessionId, { webBrowsing })
}

export function toggleWebBrowsing(sessionId: string): Promise<void> {
  const { currentWebBrowsingDisplay: shown } = uiStore.getState()
  const chat = rendererApplication.sessionQueryBridge.getCachedSession(sessionId)
  return chooseWebBrowsing(sessionId, !(shown.sessionId === sessionId ? shown.value : chat?.settings?.webBrowsing))
}
