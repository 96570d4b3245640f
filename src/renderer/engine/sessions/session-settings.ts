// The settings that a chat goes by: its own, and the program's where it has none.
import { omitBy } from 'es-toolkit'
import type { Session } from '../../../shared/session/session'
import {
  chatSessionSettings,
  type SessionSettings,
  SessionSettingsSchema,
} from '../../../shared/settings/session-settings'
import { rendererApplication } from '../../platform/application'

export function mergeDefaultSessionSettings({ type, settings }: Pick<Session, 'type' | 'settings'>): SessionSettings {
  const defaults = type === 'picture' ? {} : { ...chatSessionSettings(), stream: getSettings().stream }
  const own = omitBy(settings ?? {}, value => value === undefined)
  return SessionSettingsSchema.parse({ ...defaults, ...own })
}

const getSettings = () => rendererApplication.settings.getSettings()

/** Those of the program when there is no such chat. */
export async function getSessionSettings(sessionId: string): Promise<SessionSettings> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (session) return mergeDefaultSessionSettings(session)
  return SessionSettingsSchema.parse(getSettings())
}

/** The model that decides how the chat's tokens are counted. */
export function getSessionTokenModel(
  session: Pick<Session, 'type' | 'settings'>,
): { provider: string; modelId: string } | undefined {
  const { provider, modelId } = mergeDefaultSessionSettings(session)
  return provider && modelId ? { provider, modelId } : undefined
}
