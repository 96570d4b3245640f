import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import {
  buildCreateForkPatch,
  buildDeleteForkPatch,
  buildExpandForkPatch,
  buildSaveAndResendForkPatch,
  buildSwitchForkPatch,
  buildSwitchForkToPatch,
  randomForkIdentity,
} from './forks'
import type { SessionMessagesPatch } from './lookup'
import { getReachableSessionMessages } from './reachable-messages'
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

  /** Tells, once it is stored, whether there is a new branch: a message that none precedes can't begin one. */
  createEdited(
    sessionId: string,
    messageId: string,
    edited: Message,
    onStored: (isCreated: boolean) => void,
  ): Promise<void> {
    let isCreated = false
    const build = (session: Session) => {
      const patch = buildSaveAndResendForkPatch(session, messageId, edited, this.identity)
      isCreated = patch !== null
      return patch
    }
    return this.change(sessionId, build, () => onStored(isCreated))
  }

  switch(sessionId: string, anchorId: string, direction: 'next' | 'prev'): Promise<void> {
    return this.change(sessionId, session => buildSwitchForkPatch(session, anchorId, direction))
  }

  switchTo(sessionId: string, anchorId: string, branchIndex: number): Promise<void> {
    return this.change(sessionId, session => buildSwitchForkToPatch(session, anchorId, branchIndex))
  }

  /** Tells, once it is stored, which messages have gone. */
  delete(sessionId: string, anchorId: string, onStored?: (removed: readonly Message[]) => void): Promise<void> {
    let removed: Message[] = []
    const build = (session: Session) => {
      const patch = buildDeleteForkPatch(session, anchorId)
      const kept = new Set(getReachableSessionMessages({ ...session, ...patch }).map(({ id }) => id))
      removed = getReachableSessionMessages(session).filter(({ id }) => !kept.has(id))
      return patch
    }
    return this.change(sessionId, build, () => onStored?.(removed))
  }

  expand(sessionId: string, anchorId: string): Promise<void> {
    return this.change(sessionId, session => buildExpandForkPatch(session, anchorId))
  }

  private async change(
    sessionId: string,
    build: (session: Session) => SessionMessagesPatch | null,
    onFullSessionPersisted?: () => void,
  ): Promise<void> {
    const update = (session: Session | null | undefined) => {
      if (!session) throw new Error('Session not found')
      const patch = build(session)
      return patch ? { ...session, ...patch } : session
    }
    await this.sessions.updateSessionWithMessages(sessionId, update, { onFullSessionPersisted })
  }
}
