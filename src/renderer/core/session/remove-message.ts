import type { Message } from '../../../shared/session/message'
import type { CompactionPoint, MessageFork, Session } from '../../../shared/session/session'
import { changeItems } from '../change-items'
import { computeNextMessageForksHash, dropShownBranch } from './forks'
import { findMessage } from './lookup'
import { removeMessage } from './message-list'
import { getFork, type MessageForks } from './reachable-messages'
import { requireSession } from './session-errors'

/** Removes a message from wherever it stands; with a summary also the compaction that it belongs to. */
export function applyMessageRemoval(
  session: Session | null | undefined,
  sessionId: string,
  messageId: string,
): Session {
  const current = requireSession(session, sessionId)
  const message = findMessage(current, messageId)
  if (!message) return current

  const removePoint = (points: CompactionPoint[] | undefined) =>
    message.isSummary && points?.some(point => point.summaryMessageId === messageId)
      ? points.filter(point => point.summaryMessageId !== messageId)
      : points

  let forks = removeMessageFromSavedForks(current.messageForksHash, messageId)
  const removeFrom = (list: Message[]) => {
    const cleaned = cleanupEmptyForkBranch(forks, list, messageId)
    forks = cleaned.forks
    return cleaned.messages
  }
  const messages = removeFrom(current.messages)
  const threads =
    current.threads &&
    changeItems(current.threads, thread => {
      const messages = removeFrom(thread.messages)
      const compactionPoints = removePoint(thread.compactionPoints)
      const unchanged = messages === thread.messages && compactionPoints === thread.compactionPoints
      return unchanged ? thread : { ...thread, messages, compactionPoints }
    })
  return {
    ...current,
    messages,
    threads,
    messageForksHash: forks,
    compactionPoints: removePoint(current.compactionPoints),
  }
}

/** A saved branch that loses its last message goes, and with it a fork that has no other choice. */
export function removeMessageFromSavedForks(forks: MessageForks, messageId: string): MessageForks {
  let next = forks
  for (const [anchorId, fork] of Object.entries(forks ?? {})) {
    const lists = changeItems(fork.lists, branch => {
      const messages = removeMessage(branch.messages, messageId)
      return messages === branch.messages ? branch : { ...branch, messages }
    })
    if (lists === fork.lists) continue
    next = computeNextMessageForksHash(next, anchorId, dropEmptyBranches({ ...fork, lists }))
  }
  return next
}

function dropEmptyBranches(fork: MessageFork): MessageFork | null {
  const shown = fork.lists[fork.position]
  const lists = fork.lists.filter(branch => branch === shown || branch.messages.length > 0)
  const position = shown ? lists.indexOf(shown) : fork.position
  return lists.length > 1 ? { ...fork, lists, position } : null
}

/**
 * Removes a message from a list. When the shown branch of a fork thereby loses its last message, another one is shown.
 * A branch that was empty before stays: it was just opened, and its first message is on the way.
 */
function cleanupEmptyForkBranch(forks: MessageForks, list: Message[], messageId: string) {
  const messages = removeMessage(list, messageId)
  const anchor = messages.at(-1)
  const fork = anchor && getFork(forks, anchor.id)
  const last = list.at(-1)
  // A summary behind the anchor belongs to the anchor, not to the branch.
  if (!fork || last?.id !== messageId || last.isSummary) return { messages, forks }
  const next = dropShownBranch(fork)
  const remaining = next.fork && next.fork.lists.length > 1 ? next.fork : null
  return {
    messages: [...messages, ...next.messages],
    forks: computeNextMessageForksHash(forks, anchor.id, remaining),
  }
}
