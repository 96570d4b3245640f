import { type ChosenKnowledgeBase, NEW_SESSION, uiStore, useUIStore } from '../../../../platform/ui-state/ui-store'

/** The knowledge base that a chat searches. "new" stands for the chat that does not exist yet. */
export function useSessionKnowledgeBase(sessionId: string) {
  const isNew = sessionId === NEW_SESSION
  const knowledgeBase = useUIStore(({ newSessionState, sessionKnowledgeBaseMap }) =>
    isNew ? newSessionState.knowledgeBase : sessionKnowledgeBaseMap[sessionId],
  )
  const setKnowledgeBase = (chosen: ChosenKnowledgeBase | undefined) => {
    const { setNewSessionState, addSessionKnowledgeBase, removeSessionKnowledgeBase } = uiStore.getState()
    if (isNew) setNewSessionState(state => ({ ...state, knowledgeBase: chosen }))
    else if (chosen) addSessionKnowledgeBase(sessionId, chosen)
    else removeSessionKnowledgeBase(sessionId)
  }
  return { knowledgeBase, setKnowledgeBase }
}
