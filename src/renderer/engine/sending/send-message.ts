import { SessionNotFoundError } from '../../core/session/session-errors'
import { CompactionFailedError } from '../compaction/compaction'
import { guardSessionAction } from '../conversation/session-guard'
import { type Submission, submitNewUserMessageUnlocked } from './send-message-unlocked'
import { withSessionGenerationLock } from './session-lock'

/** Sends a message of the user. Where the chat is busy, a notice says so and nothing is stored. */
export async function submitNewUserMessage(sessionId: string, submission: Submission): Promise<void> {
  await withSessionGenerationLock(sessionId, async () => {
    if (!(await guardSessionAction(sessionId, 'submit-message'))) return
    try {
      await submitNewUserMessageUnlocked(sessionId, submission)
    } catch (error) {
      // The chat was deleted on the way, or is too long: a notice says that already.
      if (!(error instanceof SessionNotFoundError || error instanceof CompactionFailedError)) throw error
    }
  })
}
