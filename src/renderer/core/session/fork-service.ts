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
  showMessage,
} from './forks'
import { applyMessageInsert } from './insert-message'
import type { SessionMessagesPatch } from './lookup'
import { getReachableSessionMessages } from './reachable-messages'
import type { SessionMessagesWriter } from './session-writer'
import { applyMessageUpdate } from './update-message'

export interface BranchBeginning {
  /** What the anchor says from now on. */
  anchor?: Message
  reply?: Message
}

/** Changes the forks of stored chats, each time in one update. */
export class ForkService {
  constructor(
    private readonly sessions: SessionMessagesWriter,
    private readonly identity = randomForkIdentity,
  ) {}

  /** Saves what follows the anchor as a branch and opens one that is empty, or begins with the reply. */
  create(sessionId: string, anchorId: string, { anchor, reply }: BranchBeginning = {}): Promise<void> {
    return this.change(sessionId, session => {
      const changed = anchor ? applyMessageUpdate(session, sessionId, anchorId, anchor) : session
      const patch = buildCreateForkPatch(changed, anchorId, this.identity)
      const opened = patch ? { ...changed, ...patch } : changed
      return reply ? applyMessageInsert(opened, sessionId, reply, anchorId) : opened
    })
  }

  /**
   * Opens a branch beside the message that begins with other ones. Tells, once it is stored, whether there is a new
   * branch: a message that none precedes can't begin one.
   */
  createEdited(
    sessionId: string,
    messageId: string,
    messages: Message | Message[],
    onStored: (isCreated: boolean) => void,
  ): Promise<void> {
    let isCreated = false
    const build = (session: Session) => {
      // Meanwhile people may have gone on to another branch.
      const shown = showMessage(session, messageId)
      const patch = buildSaveAndResendForkPatch(shown, messageId, messages, this.identity)
      isCreated = patch !== null
      return patch && { ...shown, ...patch }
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
      return patch && patch !== session ? { ...session, ...patch } : session
    }
    await this.sessions.updateSessionWithMessages(sessionId, update, { onFullSessionPersisted })
  }
}
