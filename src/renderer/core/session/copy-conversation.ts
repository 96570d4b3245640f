/*
 * Copies a conversation in steps that share one map from old to new message ids. The main list and
 * the threads are copied first, then the branches hanging on any copied message, and last the
 * compaction points are translated. That order is needed because a point can be translated only
 * once both messages it names are in the map.
 */
import { copyMessagesWithMapping, type Message } from '../../../shared/session/message'
import type { CompactionPoint, MessageFork, Session } from '../../../shared/session/session'
import { changeItems } from '../change-items'
import { withoutIndexes } from './long-file-owners'
import { getFork } from './reachable-messages'

type Conversation = Pick<Session, 'messages' | 'threads' | 'messageForksHash' | 'compactionPoints'>

/** The same threads, branches and summaries, in which every message has an id of its own. */
export function copyConversation(
  { messages, threads, messageForksHash, compactionPoints }: Conversation,
  change: (message: Message) => Message = message => message,
): Conversation {
  const newIds = new Map<string, string>()
  const copy = (originals: Message[]) => {
    const { messages: copies, idMapping } = copyMessagesWithMapping(originals)
    for (const [id, newId] of idMapping) newIds.set(id, newId)
    return changeItems(copies, message => change(withoutIndexes(message)))
  }
  const copied = copy(messages)
  const copiedThreads = threads?.map(thread => {
    return { ...thread, id: crypto.randomUUID(), createdAt: Date.now(), messages: copy(thread.messages) }
  })
  const forks: [string, MessageFork][] = []
  // The branches of branches are found on the way: what is copied joins the end of the map.
  for (const [id, newId] of newIds) {
    // A fork whose anchor was never copied isn't reached here, so it is left out.
    const fork = getFork(messageForksHash, id)
    if (!fork) continue
    // The lists keep their order, so the position taken over from the fork still names the branch
    // that is shown.
    const lists = fork.lists.map(branch => ({ id: crypto.randomUUID(), messages: copy(branch.messages) }))
    forks.push([newId, { ...fork, lists }])
  }
  const follow = (points: CompactionPoint[] | undefined) => {
    const followed = points?.flatMap(point => {
      const summaryMessageId = newIds.get(point.summaryMessageId)
      const boundaryMessageId = newIds.get(point.boundaryMessageId)
      // A point that lacks either message in the copy is dropped, as an old id would name nothing
      // there.
      return summaryMessageId && boundaryMessageId ? { ...point, summaryMessageId, boundaryMessageId } : []
    })
    return followed?.length ? followed : undefined
  }
  return {
    messages: copied,
    threads: copiedThreads?.map(thread => ({ ...thread, compactionPoints: follow(thread.compactionPoints) })),
    messageForksHash: forks.length > 0 ? Object.fromEntries(forks) : undefined,
    compactionPoints: follow(compactionPoints),
  }
}
