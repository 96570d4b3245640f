// The replies that the open conversation may stop, and that keep it locked while they run.
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { collectReachableMessages } from './reachable-messages'

export const EMPTY_ACTIVE_GENERATION_MESSAGE_IDS: ReadonlySet<string> = new Set()

interface GenerationControlBase {
  /** Reachable from the main list. */
  currentMessageIds: ReadonlySet<string>
  /** Reachable from the main list, then from the threads. */
  visibleMessages: readonly Message[]
}

const generationControlBaseCache = new WeakMap<Session, GenerationControlBase>()

/** Remembered for each chat record, since a walk through a long chat takes milliseconds. */
export function getGenerationControlBase(session: Session): GenerationControlBase {
  const known = generationControlBaseCache.get(session)
  if (known) return known
  const traversal = collectReachableMessages(session, [session.messages])
  const currentMessageIds = new Set(traversal.seenMessageIds)
  const threads = session.threads?.map(thread => thread.messages) ?? []
  const base = { currentMessageIds, visibleMessages: collectReachableMessages(session, threads, traversal).messages }
  generationControlBaseCache.set(session, base)
  return base
}

/** All messages of the current thread, and those of archived ones whose reply is running. */
export function getGenerationControlMessages(
  session: Session,
  activeMessageIds = EMPTY_ACTIVE_GENERATION_MESSAGE_IDS,
): Message[] {
  const { currentMessageIds, visibleMessages } = getGenerationControlBase(session)
  return visibleMessages.filter(
    message =>
      currentMessageIds.has(message.id) ||
      isCancellableGeneratingAssistantMessage(message, activeMessageIds.has(message.id)),
  )
}

/**
 * Those of them that are being written. Asked for with every piece of a reply, so the walk through all branches is
 * saved where nothing is written outside of the main list.
 */
export function getGeneratingControlMessages(session: Session, activeMessageIds?: ReadonlySet<string>): Message[] {
  const forks = Object.values(session.messageForksHash ?? {})
  const others = [...(session.threads ?? []), ...forks.flatMap(({ lists }) => lists)]
  const isOnlyHere = !others.some(({ messages }) => messages.some(isGenerating))
  return (isOnlyHere ? session.messages : getGenerationControlMessages(session, activeMessageIds)).filter(isGenerating)
}

const isGenerating = (message: Message) => message.generating === true

export function isCancellableGeneratingAssistantMessage(message: Message, generationActive: boolean): boolean {
  return message.role === 'assistant' && message.generating === true && generationActive
}

export function countCancellableGeneratingAssistantMessages(
  messages: readonly Message[],
  activeMessageIds: ReadonlySet<string>,
): number {
  return messages.filter(message => isCancellableGeneratingAssistantMessage(message, activeMessageIds.has(message.id)))
    .length
}
