import type { ChosenKnowledgeBase } from '../../../../../shared/settings/session-settings'
import { changeSettingsAtOnce } from '../../../../engine/sessions/change-settings'
import { useKnowledgeBases } from '../../../../platform/knowledge-base/knowledge-base-queries'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { NEW_SESSION, uiStore, useUIStore } from '../../../../platform/ui-state/ui-store'

/** The knowledge base that a chat searches. "new" stands for the chat that does not exist yet. */
export function useSessionKnowledgeBase(sessionId: string) {
  const isNew = sessionId === NEW_SESSION
  const ofChat = useSessionPart(isNew ? undefined : sessionId, ({ settings }) => settings?.knowledgeBase)
  const ofNewChat = useUIStore(ui => ui.newSessionState.knowledgeBase)
  const chosen = (isNew ? ofNewChat : ofChat) ?? undefined
  const { data: known } = useKnowledgeBases()

  const setKnowledgeBase = async (knowledgeBase: ChosenKnowledgeBase | undefined) => {
    if (isNew) uiStore.getState().setNewSessionState(state => ({ ...state, knowledgeBase }))
    else await changeSettingsAtOnce(sessionId, { knowledgeBase: knowledgeBase ?? null })
  }
  // Its name may be another one by now, or people have deleted it.
  return { knowledgeBase: known ? known.find(({ id }) => id === chosen?.id) : chosen, setKnowledgeBase }
}
