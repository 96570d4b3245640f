import type { Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { rendererApplication } from '../../platform/application'

export type WithSettings = Pick<Session, 'settings'>

/** On screen at once, and on disk when it resolves. */
export function showAndStore(
  sessionId: string,
  update: <Kind extends WithSettings>(session: Kind) => Kind,
): Promise<Session> {
  const { sessions, sessionQueryBridge } = rendererApplication
  sessionQueryBridge.updateSessionCache(sessionId, update)
  return sessions.updateSession(sessionId, update)
}

/** The same for what people have chosen, whatever the other settings of the chat are by now. */
export const changeSettingsAtOnce = (sessionId: string, chosen: SessionSettings) =>
  showAndStore(sessionId, session => ({ ...session, settings: { ...session.settings, ...chosen } }))
