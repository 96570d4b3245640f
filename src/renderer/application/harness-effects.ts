// What a reply leaves in its chat while it is prepared. Nobody waits for these writes, and a failure costs only them.
import type { HarnessEffects } from '../agent/harness/prepare-reply'
import { addPictureTexts } from '../agent/ocr/read-pictures'
import { matchesMemoryState, readMemoryState } from '../agent/snapshot/memory-state'
import { lockSessionAgentMode, persistSessionPromptContextSnapshotGuarded } from '../engine/actions/work-mode'
import type { PreparationRequest } from '../engine/replies/generation-dependencies'
import type { RendererApplication } from '../platform/application'
import { getLogger } from '../platform/logging/logger'

const log = getLogger('generation-service')

export function createHarnessEffects(application: RendererApplication, request: PreparationRequest): HarnessEffects {
  const { session, settings, signal } = request
  const logFailure = (what: string) => (error: unknown) => log.error(what, error)

  return {
    lockAgentMode: reason =>
      void lockSessionAgentMode(session.id, reason).catch(logFailure('The mode of a chat could not be held:')),

    /** People may have switched memory off since: then the snapshot holds what they no longer want. */
    async persistSnapshot(snapshot) {
      try {
        if (signal.aborted) return
        const state = await readMemoryState(session.copilotId, application.settings.getSettings())
        if (signal.aborted || !matchesMemoryState(snapshot, state)) return
        const known = settings.sessionPromptContextSnapshot?.capturedAt
        persistSessionPromptContextSnapshotGuarded(session.id, snapshot, known)
      } catch (error) {
        log.error('Failed to validate prompt-context memory state:', error)
      }
    },

    keepPictureText(storageKey, text) {
      const texts = new Map([[storageKey, text]])
      for (const message of request.messages) {
        if (addPictureTexts(message, texts) === message) continue
        application.sessions
          .updateMessage(session.id, message.id, latest => addPictureTexts(latest, texts))
          .catch(logFailure('The text of a picture could not be kept:'))
      }
    },
  }
}
