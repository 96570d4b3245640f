// What is shown of the branches beside the current one.
import type { Message } from '../../../../../shared/session/message'
import type { MessageFork } from '../../../../../shared/session/session'

export interface OtherBranch {
  listId: string
  /** In the fork. */
  index: number
  /** The first message that somebody said. */
  head: Message
  /** To a head of the user. */
  reply?: Message
  followUps: Message[]
  /** Messages that are not shown. */
  hiddenCount: number
}

/** A branch in which nobody has said anything is left out. */
export function getOtherBranches(fork: MessageFork, shownFollowUpIds: ReadonlySet<string>): OtherBranch[] {
  return fork.lists.flatMap(({ id: listId, messages }, index) => {
    const headIndex = index === fork.position ? -1 : messages.findIndex(isSpoken)
    const head = messages[headIndex]
    if (!head) return []
    const later = messages.slice(headIndex + 1)
    const reply =
      head.role === 'user' ? later.find(message => message.role === 'assistant' && isSpoken(message)) : undefined
    const others = later.filter(message => message !== reply)
    const followUps = others.filter(message => message.generating || shownFollowUpIds.has(message.id))
    return [{ listId, index, head, reply, followUps, hiddenCount: others.length - followUps.length }]
  })
}

const isSpoken = (message: Message) => !message.isSummary && !message.isForkMarker

/** Which branches are open beside the current one. */
export interface ShownBranches {
  position: number
  knownListIds: readonly string[]
  /** All branches are open, also those to come. */
  isExpanded: boolean
  listIds: ReadonlySet<string>
  followUpIds: ReadonlySet<string>
}

/** At first only those where a reply is being written. */
export function startShowing(fork: MessageFork): ShownBranches {
  return {
    position: fork.position,
    knownListIds: fork.lists.map(({ id }) => id),
    isExpanded: false,
    ...findGenerating(fork),
  }
}

/** A new branch opens, and so does one where a reply begins. Whoever changes the branch starts afresh. */
export function keepShowing(shown: ShownBranches, fork: MessageFork): ShownBranches {
  if (fork.position !== shown.position) return startShowing(fork)
  const generating = findGenerating(fork)
  const added = fork.lists.filter(({ id }, index) => index !== fork.position && !shown.knownListIds.includes(id))
  const listIds = union(shown.listIds, [...generating.listIds, ...added.map(({ id }) => id)])
  const followUpIds = union(shown.followUpIds, generating.followUpIds)
  const knownListIds = fork.lists.map(({ id }) => id)
  const isSame =
    listIds === shown.listIds && followUpIds === shown.followUpIds && knownListIds.join() === shown.knownListIds.join()
  return isSame ? shown : { ...shown, knownListIds, listIds, followUpIds }
}

export function hideAll(shown: ShownBranches): ShownBranches {
  return { ...shown, isExpanded: false, listIds: new Set(), followUpIds: new Set() }
}

function findGenerating({ lists, position }: MessageFork) {
  const others = lists.filter((_, index) => index !== position)
  const messages = others.flatMap(list => list.messages.filter(({ generating }) => generating))
  return {
    listIds: new Set(others.filter(list => list.messages.some(({ generating }) => generating)).map(({ id }) => id)),
    followUpIds: new Set(messages.map(({ id }) => id)),
  }
}

/** The set itself when nothing is added. */
function union(set: ReadonlySet<string>, added: Iterable<string>): ReadonlySet<string> {
  const all = new Set([...set, ...added])
  return all.size === set.size ? set : all
}
