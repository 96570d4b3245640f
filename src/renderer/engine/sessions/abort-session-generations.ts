import type { Session } from '../../../shared/session/session'
import { getGenerationControlMessages } from '../../core/session/generation-control'
import { rendererApplication } from '../../platform/application'

/** Ends every reply that is being written in the chat. With the chat given, also those about to begin. */
export function abortSessionGenerations(
  sessionId: string,
  session: Session | null | undefined,
  reason: 'session-deleted' | 'session-cleared',
): void {
  const { generationRuntime } = rendererApplication
  const activeIds = generationRuntime.getActiveMessageIds(sessionId)
  const messages = session ? getGenerationControlMessages(session, activeIds) : []
  const waitingIds = messages.filter(message => message.generating && !activeIds.has(message.id)).map(({ id }) => id)
  for (const messageId of [...activeIds, ...waitingIds]) generationRuntime.requestAbort(sessionId, messageId, reason)
}
