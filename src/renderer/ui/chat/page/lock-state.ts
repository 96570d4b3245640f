/*
 * Derives the locks of a session from the messages being generated, and returns the former object
 * while the new one is equal to it, so that children comparing by identity are not drawn again.
 */
import { useRef } from 'react'
import type { Session } from '../../../../shared/session/session'
import { type SessionLockState, sessionLockStatesEqual } from '../../../core/session/lock-state'
import { deriveSessionLockState } from '../../../engine/generation/action-gate'
import { rendererApplication } from '../../../platform/application'

export function useSessionLockState(session: Session): SessionLockState {
  // Called for the redraw alone; the ids below are read without a subscription.
  rendererApplication.generationHooks.useVersion()
  const state = deriveSessionLockState(session, {
    activeGenerationMessageIds: rendererApplication.generationRuntime.getActiveMessageIds(session.id),
  })
  const kept = useRef(state)
  if (!sessionLockStatesEqual(kept.current, state)) kept.current = state
  return kept.current
}
