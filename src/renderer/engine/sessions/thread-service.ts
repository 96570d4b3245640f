import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import {
  type CurrentThreadTarget,
  getCurrentThreadTarget,
  matchesCurrentThread,
} from '../../core/session/current-thread'
import { getConversationMessages } from '../../core/session/reachable-messages'
import {
  getThread,
  isUntouchedThread,
  removeThread,
  renameThread,
  startThread,
  switchThread,
} from '../../core/session/threads'
import type { CopySource } from './copy-session'
import type { SessionUpdater } from './session-service'

export interface ThreadServiceOptions {
  sessions: SessionUpdater
  /** Ends the replies among the messages, which people no longer see. */
  cancelMessages(sessionId: string, messages: readonly Message[]): void
  copySession(source: CopySource): Promise<Session>
}

/** Changes the threads of stored chats, each time in one update. The id of the chat stands for the shown thread. */
export class ThreadService {
  constructor(private readonly options: ThreadServiceOptions) {}

  edit(sessionId: string, threadId: string, { name }: { name: string }): Promise<boolean> {
    return this.change(sessionId, null, session => renameThread(session, threadId, name))
  }

  /** With a target given, the shown thread goes only while it is still the one that is meant. */
  remove(sessionId: string, threadId: string, target?: CurrentThreadTarget): Promise<boolean> {
    return this.change(sessionId, threadId, session => {
      const isMeant = threadId !== sessionId || !target || matchesCurrentThread(session, target)
      return isMeant ? removeThread(session, threadId) : session
    })
  }

  switch(sessionId: string, threadId: string): Promise<boolean> {
    return this.change(sessionId, sessionId, session => switchThread(session, threadId))
  }

  /** Gives what `rollbackCreated` needs, or null without such a chat. */
  async createWithRollback(sessionId: string): Promise<CurrentThreadTarget | null> {
    let target: CurrentThreadTarget | null = null
    await this.change(sessionId, sessionId, session => {
      const started = startThread(session)
      target = getCurrentThreadTarget(started)
      return started
    })
    return target
  }

  /** Only as long as nothing was said in the new thread. */
  rollbackCreated(target: CurrentThreadTarget): Promise<boolean> {
    const { sessionId } = target
    return this.change(sessionId, sessionId, session => {
      const isCreated = matchesCurrentThread(session, target) && isUntouchedThread(session)
      return isCreated ? removeThread(session, sessionId) : session
    })
  }

  /** Makes the thread a chat of its own, and gives its id. */
  async moveToConversation(sessionId: string, threadId: string): Promise<string | null> {
    const { sessions, cancelMessages, copySession } = this.options
    const session = await sessions.getSession(sessionId)
    const thread = session && getThread(session, threadId)
    if (!thread) return null
    cancelMessages(sessionId, getConversationMessages(session, thread.messages))
    const { name, messages, compactionPoints, sessionPromptContextSnapshot } = thread
    const settings = session.settings && { ...session.settings, sessionPromptContextSnapshot }
    const copy = await copySession({
      id: sessionId,
      name: name || session.name,
      threadName: name,
      messages,
      threads: undefined,
      compactionPoints,
      settings,
    })
    const copied = new Set(messages.map(({ id }) => id))
    await this.change(sessionId, threadId, latest => {
      // What was said there meanwhile would be lost.
      const isWhole = getThread(latest, threadId)?.messages.every(({ id }) => copied.has(id))
      return isWhole ? removeThread(latest, threadId) : latest
    })
    return copy.id
  }

  /** False when nothing is changed. Otherwise the replies that are being written in the thread which people leave end. */
  private async change(
    sessionId: string,
    leftThreadId: string | null,
    build: (session: Session) => Session,
  ): Promise<boolean> {
    const { sessions, cancelMessages } = this.options
    if (!(await sessions.getSession(sessionId))) return false
    let isChanged = false
    const update = (session: Session) => {
      const next = build(session)
      isChanged = next !== session
      const left = isChanged && leftThreadId !== null ? getThread(session, leftThreadId) : undefined
      if (left) cancelMessages(sessionId, getConversationMessages(session, left.messages))
      return next
    }
    await sessions.updateSessionWithMessages(sessionId, update, { preserveCachedGeneratingMessages: true })
    return isChanged
  }
}
