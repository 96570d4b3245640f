import type { Message } from '../../../shared/session/message'
import type { GenerationOptions } from '../generation/generation-dependencies'
import { withSessionGenerationLock } from '../generation/session-lock'
import { _generateWithoutSessionLock } from './generate-unlocked'

/** Writes a reply into a message of the chat, once the replies asked for before are done. */
export function generate(sessionId: string, message: Message, options?: GenerationOptions): Promise<void> {
  return withSessionGenerationLock(sessionId, () => _generateWithoutSessionLock(sessionId, message, options))
}
