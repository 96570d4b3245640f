// What the user can do to get another reply.
import type { Message } from '../../../shared/session/message'
import { supportsSessionGeneration } from '../../../shared/session/supports-generation'
import { rendererApplication } from '../../platform/application'
import { keepPageFor } from '../../platform/work-under-way'
import { isActionAvailableInMode, resolveSessionMode } from '../actions/session-mode'
import { getSessionAgentModeEntry } from '../actions/work-mode-entry'
import { guardSessionAction } from '../conversation/session-guard'
import { generateReplyBelowWithoutSessionLock, regenerateInNewForkWithoutSessionLock } from './regenerate-unlocked'
import { withSessionGenerationLock } from './session-lock'

/** Writes a reply anew; the old one stays as a branch. */
export async function regenerateInNewFork(sessionId: string, reply: Message): Promise<void> {
  await withSessionGenerationLock(sessionId, async () => {
    if (await guardSessionAction(sessionId, 'regenerate')) await regenerateInNewForkWithoutSessionLock(sessionId, reply)
  })
}

/** Has one more reply written below a message, also while others are being written. */
export async function generateMore(sessionId: string, messageId: string): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session || !supportsSessionGeneration(session.type)) return
  const mode = resolveSessionMode(getSessionAgentModeEntry(sessionId, session).value)
  if (!isActionAvailableInMode('reply-below', mode)) return
  await keepPageFor(generateReplyBelowWithoutSessionLock(sessionId, messageId))
}
