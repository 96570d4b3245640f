import { useRef } from 'react'
import type { Session } from '../../../../shared/session/session'
import {
  IDLE_SESSION_LOCK_STATE,
  type SessionLockState,
  sessionLockStatesEqual,
} from '../../../core/session/lock-state'
import { deriveSessionLockState } from '../../../engine/conversation/action-gate'
import { rendererApplication } from '../../../platform/application'
import { useIsCompacting } from '../../../platform/ui-state/compaction-state'

/** What the chat is busy with. The same object as long as nothing changes, so that no message is drawn for nothing. */
export function useSessionLockState(session: Session | null | undefined): SessionLockState {
  const { generationHooks, generationRuntime } = rendererApplication
  const compactionRunning = useIsCompacting(session?.id)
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
