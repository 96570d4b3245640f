/*
 * Joins two sources, the compaction state and the message ids being generated, into one lock state
 * for a session. The main hook reads both on each render and derives the state anew, then returns
 * the earlier object if the new one is equal. Without a session it gives the idle state.
 */
import { atom, useAtomValue } from 'jotai'
import { useMemo, useRef } from 'react'
import type { Session } from '../../../../shared/session/session'
import {
  IDLE_SESSION_LOCK_STATE,
  type SessionLockState,
  sessionLockStatesEqual,
} from '../../../core/session/lock-state'
import { deriveSessionLockState } from '../../../engine/generation/action-gate'
import { rendererApplication } from '../../../platform/application'
import { compactionUIStateMapAtom } from '../../../platform/ui-state/compaction-state'

/** What the chat is busy with. The same object as long as nothing changes, so that no message is drawn for nothing. */
export function useSessionLockState(session: Session | null | undefined): SessionLockState {
  const { generationHooks, generationRuntime } = rendererApplication
  const compactionRunning = useIsCompactionRunning(session?.id)
  // The result is not used: the hook is called for the redraw it brings. getActiveMessageIds below
  // is called only when there is a session, so it can't be a hook itself.
  generationHooks.useVersion()
  const state = session
    ? deriveSessionLockState(session, {
        compactionRunning,
        activeGenerationMessageIds: generationRuntime.getActiveMessageIds(session.id),
      })
    : IDLE_SESSION_LOCK_STATE
  const shown = useRef(state)
  if (!sessionLockStatesEqual(shown.current, state)) shown.current = state
  return shown.current
}

function useIsCompactionRunning(sessionId: string | undefined): boolean {
  // The atom has to stay the same between renders, or useAtomValue would subscribe to a new one
  // each time. It yields only a boolean, so compaction news of other sessions does not redraw this
  // one.
  const isRunning = useMemo(
    () => atom(get => sessionId !== undefined && get(compactionUIStateMapAtom)[sessionId]?.status === 'running'),
    [sessionId],
  )
  return useAtomValue(isRunning)
}
