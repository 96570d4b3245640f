// A chat shows one thread and keeps the earlier ones in `threads`. The shown one has no id and goes by the chat's.
import { createMessage, type Message } from '../../../shared/session/message'
import type { Session, SessionThread, ThreadHistoryItem } from '../../../shared/session/session'
import { getDefaultPrompt } from '../../../shared/settings/prompts'
import { changeItems } from '../change-items'
import { keepReachableForks } from './forks'
import { getMessageText } from './message-text'

export type ThreadContent = Omit<SessionThread, 'id' | 'createdAt'>

export function getThread(session: Session, threadId: string): ThreadContent | undefined {
  const { id, threadName = '', messages, compactionPoints, settings, threads } = session
  if (threadId !== id) return threads?.find(thread => thread.id === threadId)
  const { sessionPromptContextSnapshot } = settings ?? {}
  return { name: threadName, messages, compactionPoints, sessionPromptContextSnapshot }
}

/** Puts the conversation aside and begins another one with the same instructions. */
export function startThread(session: Session): Session {
  const instructions = findInstructions(session)
  const begun = createMessage('system', instructions ? getMessageText(instructions) : getDefaultPrompt())
  const isToldByOthers = instructions?.isToldByOthers
  return show(putAside(session), { name: '', messages: [{ ...begun, ...(isToldByOthers && { isToldByOthers }) }] })
}

/** The chat itself when there is no such thread. */
export function switchThread(session: Session, threadId: string): Session {
  const thread = session.threads?.find(({ id }) => id === threadId)
  return thread ? takeUp(putAside(session), thread) : session
}

export function renameThread(session: Session, threadId: string, name: string): Session {
  if (!session.threads) return session
  if (threadId === session.id) return { ...session, threadName: name }
  const threads = changeItems(session.threads, thread => (thread.id === threadId ? { ...thread, name } : thread))
  return threads === session.threads ? session : { ...session, threads }
}

/** After the shown thread comes the one before it, or an empty one with the same instructions. */
export function removeThread(session: Session, threadId: string): Session {
  if (threadId === session.id) {
    const instructions = findInstructions(session)
    const remaining = dropLostForks({ ...session, messages: [] })
    const earlier = session.threads?.at(-1)
    return earlier ? takeUp(remaining, earlier) : show(remaining, begin(instructions))
  }
  const threads = session.threads?.filter(({ id }) => id !== threadId)
  return threads?.length === session.threads?.length ? session : dropLostForks({ ...session, threads })
}

/** Nothing was said since the thread was begun, so that beginning it can be undone. */
export function isUntouchedThread({ messages, threads }: Session): boolean {
  return messages.length === 1 && messages[0]?.role === 'system' && Boolean(threads?.length)
}

/** The same chat with nothing in it but its instructions. */
export function clearConversation(session: Session): Session {
  const instructions = findInstructions(session)
  return show({ ...session, threads: undefined, messageForksHash: undefined }, begin(instructions))
}

/** By the first message of each thread, in the order of the conversation; empty while there is only one. */
export function getCurrentThreadHistoryHash(session: Session, language?: string): Record<string, ThreadHistoryItem> {
  const { id, threads, threadName = '', messages } = session
  if (!threads) return {}
  const items = [
    ...threads.map(({ id, name, createdAt, messages }) => {
      return { id, name, createdAt, createdAtLabel: describeTime(createdAt, language), messages }
    }),
    { id, name: threadName, messages },
  ]
  return Object.fromEntries(
    items.flatMap(({ messages: [first, ...others], ...item }) => {
      return first ? [[first.id, { ...item, firstMessageId: first.id, messageCount: others.length + 1 }]] : []
    }),
  )
}

function describeTime(time: number, language?: string): string {
  return new Date(time).toLocaleString(language, { dateStyle: 'medium', timeStyle: 'short' })
}

/** The shown thread becomes the most recent of the earlier ones. */
function putAside(session: Session): Session {
  const { id, name, threadName, threads = [] } = session
  const content = { messages: [], ...getThread(session, id), name: threadName || name }
  return { ...session, threads: [...threads, { ...content, id: crypto.randomUUID(), createdAt: Date.now() }] }
}

function takeUp(session: Session, thread: SessionThread): Session {
  return show({ ...session, threads: session.threads?.filter(other => other !== thread) }, thread)
}

function show(session: Session, thread: ThreadContent): Session {
  const { name, messages, compactionPoints, sessionPromptContextSnapshot } = thread
  const settings = session.settings && { ...session.settings, sessionPromptContextSnapshot }
  return { ...session, threadName: name, messages, compactionPoints, settings }
}

function findInstructions({ messages }: Session): Message | undefined {
  return messages.find(({ role }) => role === 'system')
}

function begin(instructions: Message | undefined): ThreadContent {
  return { name: '', messages: instructions ? [instructions] : [] }
}

function dropLostForks(session: Session): Session {
  return { ...session, messageForksHash: keepReachableForks(session) }
}
