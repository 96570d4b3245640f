// Repairs a chat that was being written to when the program ended.
import type { Message } from '../../../shared/session/message'
import type { MessageFork, Session } from '../../../shared/session/session'
import { changeItems } from '../../core/change-items'
import { backfillMissingThreadName } from '../../core/session/auto-title'
import { isBlankGenerationPlaceholder } from '../../core/session/ended-replies'
import { buildSwitchForkToPatch, computeNextMessageForksHash } from '../../core/session/forks'
import { type IsReplyRunning, isStaleGeneratingMessage, loadMessages } from '../../core/session/load-messages'
import { findMessageLocation } from '../../core/session/lookup'
import { forkTailStartIndex, getFork } from '../../core/session/reachable-messages'

/** The chat itself when there is nothing to repair. */
export function repairSession(session: Session, isRunning: IsReplyRunning): Session {
  return backfillMissingThreadName(recoverSessionOnLoad(session, isRunning)).session
}

/** Closes replies that nobody writes any more, and drops those that had not begun. */
export function recoverSessionOnLoad(session: Session, isRunning: IsReplyRunning): Session {
  // Serves the chat itself, its threads and the branches of its forks alike, since each holds a
  // `messages` list. A list whose messages did not change comes back as the same object, and the
  // comparisons by identity further down rest on that.
  const load = <List extends { messages: Message[] }>(list: List): List => {
    const { messages } = loadMessages(list.messages, isRunning)
    return messages === list.messages ? list : { ...list, messages }
  }
  const recovered = load(session)
  const threads = session.threads && changeItems(session.threads, load)
  let messageForksHash = session.messageForksHash
  for (const [anchorId, fork] of Object.entries(session.messageForksHash ?? {})) {
    const loaded = dropEmptiedBranches(fork, changeItems(fork.lists, load))
    // Each changed fork is worked into the result of the one before, so that several repairs in
    // one chat add up.
    if (loaded !== fork) messageForksHash = computeNextMessageForksHash(messageForksHash, anchorId, loaded)
  }
  const isUnchanged =
    recovered === session && threads === session.threads && messageForksHash === session.messageForksHash
  // The caller gets its own object back, and can tell by identity that nothing was repaired.
  if (isUnchanged) return session
  return showRemainingBranches(session, { ...recovered, threads, messageForksHash }, isRunning)
}

/** Without the branches, other than the shown one, that loading has emptied. Null when there is nothing left to choose. */
function dropEmptiedBranches(fork: MessageFork, loaded: MessageFork['lists']): MessageFork | null {
  if (loaded === fork.lists) return fork
  const shown = loaded[fork.position]
  // Indexes still agree with `fork.lists` here. A branch that was empty before loading is
  // unchanged and stays. With branches A, B, C, position 2 and B emptied, A and C are left and the
  // position becomes 1.
  const lists = loaded.filter((branch, index) => {
    return branch === shown || branch === fork.lists[index] || branch.messages.length > 0
  })
  if (lists.length < loaded.length && lists.every(branch => branch === shown)) return null
  return { ...fork, lists, position: shown ? lists.indexOf(shown) : fork.position }
}

/** Where the shown branch of a fork was nothing but a dropped reply, another branch takes its place. */
function showRemainingBranches(before: Session, after: Session, isRunning: IsReplyRunning): Session {
  let session = after
  for (const anchorId of Object.keys(after.messageForksHash ?? {})) {
    // Read from the chat as patched so far, because an earlier turn of the loop may have changed
    // the forks.
    const fork = getFork(session.messageForksHash, anchorId)
    if (!fork || !hasLostShownBranch(before, session, anchorId, isRunning)) continue
    // The next branch, or the one before when the last is shown: of three, position 0 leads to 1
    // and position 2 also to 1.
    const neighbour = fork.position < fork.lists.length - 1 ? fork.position + 1 : fork.position - 1
    const patch =
      fork.lists.length > 1
        ? buildSwitchForkToPatch(session, anchorId, neighbour)
        : { messageForksHash: computeNextMessageForksHash(session.messageForksHash, anchorId, null) }
    session = { ...session, ...patch }
  }
  return session
}

function hasLostShownBranch(before: Session, after: Session, anchorId: string, isRunning: IsReplyRunning): boolean {
  const lost = (message: Message) =>
    isStaleGeneratingMessage(message, isRunning) && isBlankGenerationPlaceholder(message)
  // An empty tail alone proves nothing, as it may have been empty before; a dropped placeholder
  // must have stood there. A missing anchor gives undefined, which counts as not lost.
  return getShownBranch(before, anchorId)?.some(lost) === true && getShownBranch(after, anchorId)?.length === 0
}

/**
 * The shown branch is read from the list that holds the anchor, behind it, and not from the lists
 * of the fork.
 */
function getShownBranch(session: Session, anchorId: string): Message[] | undefined {
  const anchor = findMessageLocation(session, anchorId)
  return anchor?.list.slice(forkTailStartIndex(anchor.list, anchor.index))
}
