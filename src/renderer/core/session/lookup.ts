// Where a message stands, and which messages lead to it.
import type { Message } from '../../../shared/session/message'
import type { Session, SessionThread } from '../../../shared/session/session'
import { indexOfMessage } from './message-list'
import { forkTailStartIndex, getFork } from './reachable-messages'

export interface MessageLocation {
  list: Message[]
  index: number
}

/** To be laid over the chat: a field that it names replaces the chat's, also without a value. */
export type SessionMessagesPatch = Partial<Pick<Session, 'messages' | 'threads' | 'messageForksHash'>>

/** Which of a chat's lists is meant. */
export type ListPlace =
  { kind: 'main' } | { kind: 'thread'; index: number } | { kind: 'branch'; anchorId: string; index: number }

/** The first list that holds the message: the main one, a thread, a saved branch. */
export function findMessagePlace(session: Session, messageId: string): (MessageLocation & { place: ListPlace }) | null {
  for (const { list, place } of messageLists(session)) {
    const index = indexOfMessage(list, messageId)
    if (index >= 0) return { list, index, place }
  }
  return null
}

export function findMessageLocation(session: Session, messageId: string): MessageLocation | null {
  const found = findMessagePlace(session, messageId)
  return found && { list: found.list, index: found.index }
}

export function findMessage(session: Session, messageId: string): Message | undefined {
  const location = findMessageLocation(session, messageId)
  return location?.list[location.index]
}

/** Every list of a chat: the main one, the threads, the saved branches. */
export function* messageLists(session: Session): Generator<{ list: Message[]; place: ListPlace }> {
  yield { list: session.messages, place: { kind: 'main' } }
  for (const [index, thread] of (session.threads ?? []).entries()) {
    yield { list: thread.messages, place: { kind: 'thread', index } }
  }
  for (const [anchorId, fork] of Object.entries(session.messageForksHash ?? {})) {
    for (const [index, branch] of fork.lists.entries()) {
      yield { list: branch.messages, place: { kind: 'branch', anchorId, index } }
    }
  }
}

/** What changes in the chat when one of its lists does; all other lists stay the same objects. */
export function patchMessageList(session: Session, place: ListPlace, messages: Message[]): SessionMessagesPatch {
  if (place.kind === 'main') return { messages }
  if (place.kind === 'thread') {
    const { threads = [] } = session
    return { threads: threads.map((thread, index) => (index === place.index ? { ...thread, messages } : thread)) }
  }
  const fork = getFork(session.messageForksHash, place.anchorId)
  if (!fork) return {}
  const lists = fork.lists.map((branch, index) => (index === place.index ? { ...branch, messages } : branch))
  return { messageForksHash: { ...session.messageForksHash, [place.anchorId]: { ...fork, lists } } }
}

export interface MessageContext {
  /** For a message of a saved branch, a list that runs from the start of the conversation to the end of the branch. */
  location: MessageLocation
  /** Null for the main list. */
  thread: SessionThread | null
}

/** The message as part of the conversation that leads to it. Null also when only a damaged, circular path does. */
export function searchMessageContext(
  session: Session,
  messageId: string,
  visitedAnchorIds = new Set<string>(),
): MessageContext | null {
  const index = indexOfMessage(session.messages, messageId)
  if (index >= 0) return { location: { list: session.messages, index }, thread: null }
  for (const thread of session.threads ?? []) {
    const index = indexOfMessage(thread.messages, messageId)
    if (index >= 0) return { location: { list: thread.messages, index }, thread }
  }
  for (const [anchorId, fork] of Object.entries(session.messageForksHash ?? {})) {
    if (visitedAnchorIds.has(anchorId)) continue
    for (const branch of fork.lists) {
      const index = indexOfMessage(branch.messages, messageId)
      if (index < 0) continue
      const prefix = buildBranchPathPrefix(session, anchorId, visitedAnchorIds.add(anchorId))
      if (!prefix) continue
      const list = [...prefix.messages, ...branch.messages]
      return { location: { list, index: prefix.messages.length + index }, thread: prefix.thread }
    }
  }
  return null
}

/** The messages from the start of the conversation to the anchor and its summaries. */
export function buildBranchPathPrefix(session: Session, anchorId: string, visitedAnchorIds: Set<string>) {
  const context = searchMessageContext(session, anchorId, visitedAnchorIds)
  if (!context) return null
  const { list, index } = context.location
  return { messages: list.slice(0, forkTailStartIndex(list, index)), thread: context.thread }
}

export function findMessageContext(session: Session, messageId: string): MessageLocation | null {
  return searchMessageContext(session, messageId)?.location ?? null
}

export function findMessageSourceThread(session: Session, messageId: string): SessionThread | null {
  return searchMessageContext(session, messageId)?.thread ?? null
}
