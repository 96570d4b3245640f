/**
 * Conversations as short texts, for tests: "u1 a1 s1" is a user message, a reply and a summary behind it; "y1" would be a
 * system message. Branches stand under their anchor, "*" in place of the one that is shown.
 */
import type { Message } from '../../../shared/session/message'
import type { MessageFork, Session } from '../../../shared/session/session'

export interface Notation {
  main: string
  threads?: string[]
  forks?: Record<string, string[]>
}

export function readConversation({ main, threads, forks }: Notation): Session {
  return {
    id: 'session',
    name: 'Talk',
    messages: readMessages(main),
    threads: threads?.map((text, index) => ({
      id: `thread${index}`,
      name: 'Earlier',
      createdAt: 0,
      messages: readMessages(text),
    })),
    messageForksHash: forks && Object.fromEntries(Object.entries(forks).map(([id, lists]) => [id, readFork(lists)])),
  }
}

/** Leaves out what the chat does not have, so that two notations can be compared. */
export function writeConversation(session: Session): Notation {
  const forks = Object.entries(session.messageForksHash ?? {}).map(([id, fork]) => [id, writeFork(fork)])
  return {
    main: writeMessages(session.messages),
    ...(session.threads && { threads: session.threads.map(thread => writeMessages(thread.messages)) }),
    ...(session.messageForksHash && { forks: Object.fromEntries(forks) }),
  }
}

export function readMessages(text: string): Message[] {
  return text.split(' ').filter(Boolean).map(readMessage)
}

export function writeMessages(messages: readonly Message[]): string {
  return messages.map(message => message.id).join(' ')
}

export function readMessage(id: string): Message {
  const message: Message = { id, role: 'assistant', contentParts: [{ type: 'text', text: id }] }
  if (id.startsWith('u')) return { ...message, role: 'user' }
  if (id.startsWith('y')) return { ...message, role: 'system' }
  return id.startsWith('s') ? { ...message, isSummary: true } : message
}

function readFork(lists: string[]): MessageFork {
  return {
    position: lists.indexOf('*'),
    lists: lists.map((text, index) => ({ id: `list${index}`, messages: text === '*' ? [] : readMessages(text) })),
    createdAt: 0,
  }
}

function writeFork({ lists, position }: MessageFork): string[] {
  return lists.map(({ messages }, index) => (index === position && !messages.length ? '*' : writeMessages(messages)))
}
