// The mark beside a chat in the list: a reply is being written, waits for people, or has come and nobody has seen it.
import { getDefaultStore } from 'jotai'
import { useSyncExternalStore } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Message } from '../../../shared/session/message'
import { isSuccessfulAssistantReply } from '../../core/session/replies'
import { rendererApplication } from '../../platform/application'
import { currentSessionIdAtom } from '../../platform/ui-state/current-session'
import { isSessionWaiting } from './waiting-sessions'

/**
 * 'waiting' comes only from useSessionActivity; getSessionActivity knows the other three.
 */
export type SessionActivity = 'generating' | 'waiting' | 'completed' | 'idle'

/**
 * A session is unread when its id is a key here. Reading it removes the key, so no false values
 * are kept.
 */
interface ActivityState {
  unreadCompletedSessionIds: Readonly<Record<string, true>>
}

export const sessionActivityStore = createStore<ActivityState>(() => ({ unreadCompletedSessionIds: {} }))

/** After every finished reply. */
export function markSessionReplyCompleted(sessionId: string, message: Message): void {
  // A failed reply leaves no mark, nor does one in the chat that is current, since people see it
  // arrive.
  if (!isSuccessfulAssistantReply(message) || getDefaultStore().get(currentSessionIdAtom) === sessionId) return
  // Giving back the same state for a session already marked keeps zustand from telling its
  // subscribers.
  sessionActivityStore.setState(state =>
    state.unreadCompletedSessionIds[sessionId]
      ? state
      : { unreadCompletedSessionIds: { ...state.unreadCompletedSessionIds, [sessionId]: true } },
  )
}

/** The chat is on screen, or gone. */
export function clearSessionActivity(sessionId: string): void {
  sessionActivityStore.setState(state => {
    if (!state.unreadCompletedSessionIds[sessionId]) return state
    // Copies all other ids into a new object, as the state is never changed in place.
    const { [sessionId]: _, ...others } = state.unreadCompletedSessionIds
    return { unreadCompletedSessionIds: others }
  })
}

/**
 * Generating hides an unread mark but doesn't remove it, so the mark shows again afterwards unless
 * it was cleared.
 */
export function getSessionActivity(state: ActivityState, sessionId: string, isGenerating: boolean): SessionActivity {
  if (isGenerating) return 'generating'
  return state.unreadCompletedSessionIds[sessionId] ? 'completed' : 'idle'
}

/** A reply that waits for a decision is not being written. */
export function isSessionGenerating(sessionId: string): boolean {
  // One run that isn't paused is enough; a session without runs gives false.
  return rendererApplication.generationRuntime.list(sessionId).some(({ phase }) => phase !== 'paused')
}

export function useSessionGenerating(sessionId: string): boolean {
  // The snapshot is a boolean, so a component draws again only when the answer flips, not at every
  // change in the runtime.
  return useSyncExternalStore(subscribeToRuntime, () => isSessionGenerating(sessionId))
}

export function useSessionActivity(sessionId: string): SessionActivity {
  const isGenerating = useSessionGenerating(sessionId)
  const isWaiting = useSyncExternalStore(subscribeToRuntime, () => isSessionWaiting(sessionId))
  const activity = useStore(sessionActivityStore, state => getSessionActivity(state, sessionId, isGenerating))
  // The order is generating, waiting, completed, idle. With one paused and one active run, the
  // session counts as generating.
  return isWaiting && !isGenerating ? 'waiting' : activity
}

/**
 * One function for all renders: a new one each time would make useSyncExternalStore subscribe
 * again.
 */
const subscribeToRuntime = (changed: () => void) => rendererApplication.generationRuntime.subscribe(changed)
