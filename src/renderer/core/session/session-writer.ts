import type { Session } from '../../../shared/session/session'

/** Runs the changes of a chat one after the other, each on the latest record, and stores what they return. */
export interface SessionMessagesWriter {
  updateSessionWithMessages(
    sessionId: string,
    update: (session: Session | null | undefined) => Session,
    options?: {
      /** Called as soon as the chat is stored, also when its record for the lists then can't be. */
      onFullSessionPersisted?: () => void
    },
  ): Promise<unknown>
}
