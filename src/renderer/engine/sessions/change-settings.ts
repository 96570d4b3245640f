import type { Session } from '../../../shared/session/session'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { rendererApplication } from '../../platform/application'

export type WithSettings = Pick<Session, 'settings'>

/** On screen at once, and on disk when it resolves. Should that fail, it goes there with the next write of the chat. */
export async function showAndStore(
  sessionId: string,
  update: <Kind extends WithSettings>(session: Kind) => Kind,
): Promise<Session> {
  const { sessions, sessionQueryBridge, sessionWrites } = rendererApplication
  sessionQueryBridge.updateSessionCache(sessionId, update)
  try {
    return await sessions.updateSession(sessionId, update)
  } catch (error) {
    sessionWrites.discardHeldSession(sessionId)
    throw error
  }
}

/** The same for what people have chosen, whatever the other settings of the chat are by now. */
export const changeSettingsAtOnce = (sessionId: string, chosen: SessionSettings) =>
  showAndStore(sessionId, session => ({ ...session, settings: { ...session.settings, ...chosen } }))
