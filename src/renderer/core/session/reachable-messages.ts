// Every message that a conversation can lead to, through the branches that are not shown as well.
import type { Message } from '../../../shared/session/message'
import type { MessageFork, Session } from '../../../shared/session/session'

export type MessageForks = Session['messageForksHash']

/** The branches that follow a message. Ids come from outside too, so an inherited name must not pass for an entry. */
export function getFork(forks: MessageForks, anchorId: string): MessageFork | undefined {
  return forks && Object.hasOwn(forks, anchorId) ? forks[anchorId] : undefined
}

/** Where the branch that follows an anchor starts: the summaries right behind an anchor belong to it. */
export function forkTailStartIndex(list: readonly Message[], anchorIndex: number): number {
  let index = anchorIndex + 1
  while (list[index]?.isSummary) index++
  return index
}

export interface ReachableMessageTraversal {
  /** In the order found. */
  messages: Message[]
  seenMessageIds: Set<string>
  visitedForkIds: Set<string>
}

export function createReachableMessageTraversal(): ReachableMessageTraversal {
  return { messages: [], seenMessageIds: new Set(), visitedForkIds: new Set() }
}

/** Walks the lists, then the branches in the order discovered. A traversal handed in is continued. */
export function collectReachableMessages(
  session: Session,
  lists: readonly (readonly Message[] | undefined)[],
  traversal = createReachableMessageTraversal(),
): ReachableMessageTraversal {
  const { messages, seenMessageIds, visitedForkIds } = traversal
  const queue = [...lists]
  for (const list of queue) {
    for (const message of list ?? []) {
      if (!seenMessageIds.has(message.id)) {
        seenMessageIds.add(message.id)
        messages.push(message)
      }
      const fork = getFork(session.messageForksHash, message.id)
      if (!fork || visitedForkIds.has(message.id)) continue
      visitedForkIds.add(message.id)
      for (const branch of fork.lists) queue.push(branch.messages)
    }
  }
  return traversal
}

export function getReachableSessionMessages(session: Session): Message[] {
  const threads = session.threads?.map(thread => thread.messages) ?? []
  return collectReachableMessages(session, [session.messages, ...threads]).messages
}

export function getConversationMessages(session: Session, list: readonly Message[]): Message[] {
  return collectReachableMessages(session, [list]).messages
}

export function getCurrentConversationMessages(session: Session): Message[] {
  return getConversationMessages(session, session.messages)
}
