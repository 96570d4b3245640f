import type { SessionPromptContextSnapshot } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { combineMemoryStateTokens } from '../../core/settings/memory-state-token'
import { getCopilotMemorySelection } from '../copilots/copilot-memory'
import type { MemoryScope } from '../memory/memories'

/** Whose memories a chat reads, whether it reads any, and a token that changes whenever people switch one of the two. */
export interface MemoryState {
  scope: MemoryScope
  isEnabled: boolean
  token: string
}

export async function readMemoryState(
  copilotId: string | undefined,
  settings: Pick<Settings, 'memoryEnabled' | 'memoryStateToken'>,
): Promise<MemoryState> {
  const { scope, memoryStateToken } = await getCopilotMemorySelection(copilotId)
  const isGlobal = scope.type === 'global'
  return {
    scope,
    isEnabled: !isGlobal || settings.memoryEnabled !== false,
    token: combineMemoryStateTokens(memoryStateToken, isGlobal ? settings.memoryStateToken : undefined),
  }
}

/** Whether the snapshot was taken, or brought up to date, in this state. */
export function matchesMemoryState(snapshot: SessionPromptContextSnapshot, state: MemoryState): boolean {
  return (
    snapshot.memoryCopilotId === (state.scope.type === 'copilot' ? state.scope.copilotId : undefined) &&
    (snapshot.memoryEnabled ?? true) === state.isEnabled &&
    (snapshot.memoryStateToken ?? '') === state.token
  )
}
