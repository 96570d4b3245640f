import type { Session } from '../../../shared/session/session'

export class SessionNotFoundError extends Error {
  override readonly name = 'SessionNotFoundError'

  constructor(readonly sessionId: string) {
    super(`Session ${sessionId} not found`)
  }
}

/** The chat was written, its entry in the chat list was not. */
export class SessionMetadataUpdateError extends Error {
  override readonly name = 'SessionMetadataUpdateError'

  constructor(
    readonly session: Session,
    readonly metadataError: unknown,
  ) {
    super(`Failed to update metadata for session ${session.id}`, { cause: metadataError })
  }
}

/** Every failure of the storage behind the chats. */
export class SessionRepositoryError extends Error {
  override readonly name = 'SessionRepositoryError'

  constructor(
    readonly operation: string,
    override readonly cause: unknown,
    readonly sessionId?: string,
  ) {
    super(`Session repository operation failed: ${operation}${sessionId ? ` (${sessionId})` : ''}`)
  }
}

/** Of a failed operation people can only act on what lies beneath, such as a full disk. */
export const getActionableError = (error: unknown) => (error instanceof SessionRepositoryError ? error.cause : error)

/** Runs a storage operation and names it in its failure. */
export async function normalizeRepositoryError<Result>(
  operation: string,
  action: () => Promise<Result>,
  sessionId?: string,
): Promise<Result> {
  try {
    return await action()
  } catch (error) {
    if (error instanceof SessionRepositoryError) throw error
    throw new SessionRepositoryError(operation, error, sessionId)
  }
}

/** The message that another one was to follow is gone. */
export class MessageAnchorNotFoundError extends Error {
  override readonly name = 'MessageAnchorNotFoundError'

  constructor(
    readonly sessionId: string,
    readonly anchorMessageId: string,
  ) {
    super(`Anchor message ${anchorMessageId} not found in session ${sessionId}`)
  }
}

/** The guard of every change of a chat that may have been deleted meanwhile. */
export function requireSession(session: Session | null | undefined, sessionId: string): Session {
  if (!session) throw new Error(`session ${sessionId} not found`)
  return session
}
