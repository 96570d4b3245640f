// Which messages an exported chat holds, in which order.
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { forkTailStartIndex, getFork, type MessageForks } from '../session/reachable-messages'

export interface ExportThread {
  name: string
  messages: readonly Message[]
}

/** The earlier threads where they are wanted, then the current one. Each branch can become a thread of its own. */
export function buildSessionExportThreads(
  session: Session,
  allThreads: boolean,
  expandBranches = false,
): ExportThread[] {
  const current = { name: session.threadName || session.name, messages: session.messages }
  const threads: ExportThread[] = [...(allThreads ? (session.threads ?? []) : []), current]
  if (!expandBranches) return threads
  return threads.flatMap(({ name, messages }) => {
    const paths = expandMessageBranches(messages, session.messageForksHash)
    return paths.map((path, index) => ({
      name: paths.length > 1 ? `${name} (Branch ${index + 1}/${paths.length})` : name,
      messages: path,
    }))
  })
}

/** Every way through the conversation. The one on screen comes at its place among its alternatives. */
export function expandMessageBranches(messages: readonly Message[], forks: MessageForks): Message[][] {
  const paths: Message[][] = []
  const expandedAnchors = new Set<string>()

  function walk(before: readonly Message[], rest: readonly Message[]): void {
    const anchorIndex = rest.findIndex(({ id }) => !expandedAnchors.has(id) && getFork(forks, id)?.lists.length)
    const anchor = rest[anchorIndex]
    const fork = anchor && getFork(forks, anchor.id)
    if (!fork) {
      paths.push([...before, ...rest])
      return
    }
    const tailStart = forkTailStartIndex(rest, anchorIndex)
    const path = [...before, ...rest.slice(0, tailStart)]
    const shown = fork.lists[fork.position] ? fork.position : 0
    expandedAnchors.add(anchor.id)
    for (const [index, list] of fork.lists.entries()) {
      // The list that is on screen holds only a placeholder.
      walk(path, index === shown ? rest.slice(tailStart) : list.messages)
    }
    expandedAnchors.delete(anchor.id)
  }

  walk([], messages)
  return paths
}
