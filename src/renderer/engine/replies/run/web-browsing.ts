import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import { NEW_SESSION, uiStore } from '../../../platform/ui-state/ui-store'

/** The user's choice for the chat, or else on for the hosted service, which searches by itself, and off for others. */
export function resolveWebBrowsingMode(
  sessionId: string,
  providerId: string | undefined,
  choices: Readonly<Record<string, boolean>>,
  newSessionDefault: boolean | undefined,
): boolean {
  const choice = choices[sessionId] ?? (sessionId === NEW_SESSION ? newSessionDefault : undefined)
  return choice ?? providerId === ModelProviderEnum.ParlaneAI
}

export function getSessionWebBrowsing(sessionId: string, providerId: string | undefined): boolean {
  const { sessionWebBrowsingMap, newSessionWebBrowsingDefault } = uiStore.getState()
  return resolveWebBrowsingMode(sessionId, providerId, sessionWebBrowsingMap, newSessionWebBrowsingDefault)
}
