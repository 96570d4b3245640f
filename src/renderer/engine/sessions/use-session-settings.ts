import { isEqual } from 'es-toolkit'
import { useMemo } from 'react'
import { type SessionSettings, SessionSettingsSchema } from '../../../shared/settings/session-settings'
import { useSessionPart } from '../../platform/session-cache/use-session-part'
import { useSettingsStore } from '../../platform/settings/current-settings'
import { mergeDefaultSessionSettings } from './session-settings'

/** The settings that a chat goes by; those of the program as long as there is no such chat. */
export function useSessionSettings(sessionId: string | undefined): { sessionSettings: SessionSettings } {
  const ofChat = useSessionPart(sessionId, mergeDefaultSessionSettings, isEqual)
  const ofProgram = useSettingsStore(settings => (ofChat ? undefined : settings))
  const sessionSettings = useMemo(() => ofChat ?? SessionSettingsSchema.parse(ofProgram), [ofChat, ofProgram])
  return { sessionSettings }
}
