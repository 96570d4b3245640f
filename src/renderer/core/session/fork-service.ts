import type { Session } from '../../../shared/session/session'
import {
  buildCreateForkPatch,
  buildDeleteForkPatch,
  buildExpandForkPatch,
  buildSwitchForkPatch,
  randomForkIdentity,
} from './forks'
import type { SessionMessagesPatch } from './lookup'
import type { SessionMessagesWriter } from './session-writer'

/** Changes the forks of stored sessions. */
export class ForkService {
  constructor(
    private readonly sessions: SessionMessagesWriter,
    private readonly identity = randomForkIdentity,
  ) {}

  create(sessionId: string, anchorId: string): Promise<void> {
    return this.change(sessionId, session => buildCreateForkPatch(session, anchorId, this.identity))
  }

  switch(sessionId: string, anchorId: string, direction: 'next' | 'prev'): Promise<void> {
    return this.change(sessionId, session => buildSwitchForkPatch(session, anchorId, direction))
  }

  delete(sessionId: string, anchorId: string): Promise<void> {
    return this.change(sessionId, session => buildDeleteForkPatch(session, anchorId))
  }

  expand(sessionId: string, anchorId: string): Promise<void> {
    return this.change(sessionId, session => buildExpandForkPatch(session, anchorId))
  }

  private async change(sessionId: string, build: (session: Session) => SessionMessagesPatch | null): Promise<void> {
    await this.sessions.updateSessionWithMessages(sessionId, session => {
      if (!session) throw new Error('Session not found')
      const patch = build(session)
      return patch ? { ...session, ...patch } : session
    })
  }
}
