/**
 * Changes of the branches that follow a message, its anchor. They keep one rule: the branch that is shown stands in the
 * list that holds the anchor, and its own list is empty; every other branch holds its messages itself. So each change
 * first decides which branch is to be shown and works out its index last.
 */
import type { Message } from '../../../shared/session/message'
import type { MessageFork, MessageForkList, Session } from '../../../shared/session/session'
import { findMessageLocation, findMessagePlace, patchMessageList, type SessionMessagesPatch } from './lookup'
import { indexOfMessage } from './message-list'
import { collectReachableMessages, forkTailStartIndex, getFork, type MessageForks } from './reachable-messages'

export interface ForkIdentity {
  createId: () => string
  now: () => number
}

export const randomForkIdentity: ForkIdentity = { createId: () => crypto.randomUUID(), now: () => Date.now() }

/** "next" and "prev" go around; a number is the index of a branch. */
export type ForkTarget = 'next' | 'prev' | number

/** The list that holds the anchor, and the anchor's entry: null when the fork is over. */
interface ForkChange {
  messages: Message[]
  fork: MessageFork | null
}

/** Parks the messages behind the anchor in a branch and opens an empty one. Null when there are none to park. */
export function buildCreateForkPatch(session: Session, anchorId: string, identity = randomForkIdentity) {
  return applyForkTransform(session, anchorId, getForkOrNew(session, anchorId, identity), (list, fork) => {
    const { head, tail } = splitBehindAnchor(list, anchorId)
    return tail.length ? { messages: head, fork: openBranch(fork, tail, identity) } : null
  })
}

/** Opens a branch that starts with the edited message. Null for a message that no other one precedes. */
export function buildSaveAndResendForkPatch(
  session: Session,
  editedMessageId: string,
  edited: Message | Message[],
  identity = randomForkIdentity,
) {
  const location = findMessageLocation(session, editedMessageId)
  const anchor = location?.list.slice(0, location.index).findLast(message => !message.isSummary)
  if (!anchor) return null
  return applyForkTransform(session, anchor.id, getForkOrNew(session, anchor.id, identity), (list, fork) => {
    const { head, tail } = splitBehindAnchor(list, anchor.id)
    if (tail[0]?.id !== editedMessageId) return null
    return { messages: head.concat(edited), fork: openBranch(fork, tail, identity) }
  })
}

export function buildSwitchForkPatch(session: Session, anchorId: string, direction: 'next' | 'prev') {
  return buildSwitchForkTargetPatch(session, anchorId, direction)
}

export function buildSwitchForkToPatch(session: Session, anchorId: string, branchIndex: number) {
  return buildSwitchForkTargetPatch(session, anchorId, branchIndex)
}

/** Unlike the other changes this one also works inside a branch that is not shown. */
export function buildSwitchForkTargetPatch(
  session: Session,
  anchorId: string,
  target: ForkTarget,
): SessionMessagesPatch | null {
  const fork = getFork(session.messageForksHash, anchorId)
  const host = fork && findMessagePlace(session, anchorId)
  const change = host && switchForkInMessages(host.list, fork, anchorId, target)
  if (!change) return null
  const patch = patchMessageList(session, host.place, change.messages)
  const forks = patch.messageForksHash ?? session.messageForksHash
  return { ...patch, messageForksHash: computeNextMessageForksHash(forks, anchorId, change.fork) }
}

/** The chat with the branches shown that lead to the message: it then stands in the main list or in a thread. */
export function showMessage(session: Session, messageId: string): Session {
  let shown = session
  const visitedAnchorIds = new Set<string>() // a damaged chat may lead in a circle
  for (;;) {
    const place = findMessagePlace(shown, messageId)?.place
    if (place?.kind !== 'branch' || visitedAnchorIds.has(place.anchorId)) return shown
    visitedAnchorIds.add(place.anchorId)
    shown = { ...shown, ...buildSwitchForkToPatch(shown, place.anchorId, place.index) }
  }
}

/** Shows another branch. One that is left without a message is dropped, and with it a fork that has no other choice. */
export function switchForkInMessages(
  list: Message[],
  fork: MessageFork,
  anchorId: string,
  target: ForkTarget,
): ForkChange | null {
  const left = fork.lists[fork.position]
  if (!left || fork.lists.length < 2 || indexOfMessage(list, anchorId) < 0) return null
  const { head, tail } = splitBehindAnchor(list, anchorId)
  const branches = tail.length ? fork.lists : fork.lists.filter(branch => branch !== left)
  const shown =
    typeof target === 'number'
      ? fork.lists[target]
      : stepAround(branches, Math.min(fork.position, branches.length - 1), target)
  if (!shown || shown === left) return null
  const messages = [...head, ...shown.messages]
  if (branches.length === 1) return { messages, fork: null }
  const lists = branches.map(branch => {
    if (branch === shown) return { ...branch, messages: [] }
    return branch === left ? { ...branch, messages: tail } : branch
  })
  return { messages, fork: { ...fork, lists, position: branches.indexOf(shown) } }
}

/** Removes the branch that is shown, with all forks inside it. */
export function buildDeleteForkPatch(session: Session, anchorId: string): SessionMessagesPatch | null {
  const patch = applyForkTransform(session, anchorId, getFork(session.messageForksHash, anchorId), (list, fork) => {
    const { head } = splitBehindAnchor(list, anchorId)
    const next = dropShownBranch(fork)
    return { messages: [...head, ...next.messages], fork: next.fork }
  })
  return patch && { ...patch, messageForksHash: keepReachableForks({ ...session, ...patch }) }
}

/** Shows all branches, one behind the other. */
export function buildExpandForkPatch(session: Session, anchorId: string) {
  return applyForkTransform(session, anchorId, getFork(session.messageForksHash, anchorId), (list, fork) => {
    const saved = fork.lists.flatMap(branch => branch.messages)
    return { messages: saved.length ? [...list, ...saved] : list, fork: null }
  })
}

/** Changes a fork whose anchor stands in the main list or a thread. */
export function applyForkTransform(
  session: Session,
  anchorId: string,
  fork: MessageFork | undefined,
  transform: (list: Message[], fork: MessageFork) => ForkChange | null,
): SessionMessagesPatch | null {
  const host = findMessagePlace(session, anchorId)
  if (!fork || !host || host.place.kind === 'branch') return null
  const change = transform(host.list, fork)
  if (!change) return null
  return {
    ...patchMessageList(session, host.place, change.messages),
    messageForksHash: computeNextMessageForksHash(session.messageForksHash, anchorId, change.fork),
  }
}

/** Sets or removes an entry; a map without entries is absent. */
export function computeNextMessageForksHash(
  forks: MessageForks,
  anchorId: string,
  fork: MessageFork | null,
): MessageForks {
  if (fork) return { ...forks, [anchorId]: fork }
  if (!getFork(forks, anchorId)) return forks
  return selectForks(forks, id => id !== anchorId)
}

/** What takes the place of the shown branch when it goes: its neighbour's messages. A fork may be left with one list. */
export function dropShownBranch(fork: MessageFork): ForkChange {
  const branches = fork.lists.filter((_, index) => index !== fork.position)
  const shown = branches[Math.min(fork.position, branches.length - 1)]
  if (!shown) return { messages: [], fork: null }
  const lists = branches.map(branch => (branch === shown ? { ...branch, messages: [] } : branch))
  return { messages: shown.messages, fork: { ...fork, lists, position: branches.indexOf(shown) } }
}

function getForkOrNew(session: Session, anchorId: string, identity: ForkIdentity): MessageFork {
  const known = getFork(session.messageForksHash, anchorId)
  return known ?? { position: 0, lists: [createBranch([], identity)], createdAt: identity.now() }
}

function createBranch(messages: Message[], identity: ForkIdentity): MessageForkList {
  return { id: `fork_list_${identity.createId()}`, messages }
}

function openBranch(fork: MessageFork, shownMessages: Message[], identity: ForkIdentity): MessageFork {
  const parked = fork.lists.toSpliced(fork.position, 1, createBranch(shownMessages, identity))
  return { ...fork, lists: [...parked, createBranch([], identity)], position: parked.length }
}

function splitBehindAnchor(list: Message[], anchorId: string) {
  const start = forkTailStartIndex(list, indexOfMessage(list, anchorId))
  return { head: list.slice(0, start), tail: list.slice(start) }
}

function stepAround(branches: readonly MessageForkList[], index: number, direction: 'next' | 'prev') {
  return branches.at((index + (direction === 'next' ? 1 : -1)) % branches.length)
}

/** Without the forks whose anchors have gone. */
export function keepReachableForks(session: Session): MessageForks {
  const lists = [session.messages, ...(session.threads ?? []).map(thread => thread.messages)]
  const { visitedForkIds } = collectReachableMessages(session, lists)
  return selectForks(session.messageForksHash, id => visitedForkIds.has(id))
}

function selectForks(forks: MessageForks, isKept: (anchorId: string) => boolean): MessageForks {
  const kept = Object.entries(forks ?? {}).filter(([anchorId]) => isKept(anchorId))
  return kept.length ? Object.fromEntries(kept) : undefined
}
