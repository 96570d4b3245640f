/*
 * Answers a model's questions about the user's chats: pages of their metadata, hits for a search,
 * and the messages of one chat. Each command checks its arguments first, so wrong ones throw
 * before a chat is loaded. Search and read share one rule for which messages belong to a
 * conversation and one short form for them, so their texts are cut alike.
 */
import { cutText } from '../../../../shared/cut-text'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { getMessageText } from '../../../core/session/message-text'
import { searchSessions } from '../../../engine/sessions/search-sessions'
import { rendererApplication } from '../../../platform/application'
import {
  booleanFlag,
  type DomainCommands,
  integerFlag,
  ParlaneCliUsageError,
  readCursor,
  readShortLimit,
  requirePositional,
} from './command-line'

const LONGEST_TEXT = 400
const MOST_FILE_NAMES = 10

export const chatCommands: DomainCommands = {
  async 'chats list'(parsed) {
    const [cursor, limit, archived] = [readCursor(parsed), readShortLimit(parsed), booleanFlag(parsed, 'archived')]
    const { sessions } = rendererApplication
    const page = archived
      ? await sessions.listArchivedSessionsMetaPage(cursor, limit)
      : await sessions.listSessionsMetaPage(cursor, limit)
    const items = page.items.map(({ id, name, type = 'chat', starred, archivedAt, createdAt }) => ({
      id,
      name,
      type,
      starred: Boolean(starred),
      archivedAt,
      createdAt,
    }))
    return { scope: 'global', items, nextCursor: page.nextCursor, total: page.total, archived }
  },

  async 'chats search'(parsed) {
    const query = parsed.positionals.join(' ').trim()
    if (!query) throw new ParlaneCliUsageError('Missing search query.')
    const limit = readShortLimit(parsed)
    const hits: object[] = []
    const collect = (found: Session[]) => {
      // The count is kept across calls of this callback, so hits beyond the limit are dropped
      // however they arrive.
      for (const { id, name, messages } of found)
        for (const message of messages)
          if (hits.length < limit) hits.push({ sessionId: id, sessionName: name, ...describeMessage(message) })
    }
    await searchSessions(query, undefined, collect, { isWanted: isPartOfConversation })
    // True once the list is full, even if there was nothing more to find.
    return { scope: 'global', query, hits, limitReached: hits.length === limit }
  },

  async 'chats read'(parsed) {
    const id = requirePositional(parsed, 'Missing session id.')
    const cursor = readCursor(parsed)
    const limit = integerFlag(parsed, 'limit', { defaultValue: 20, min: 1, max: 50 })
    const session = await rendererApplication.sessionQueryBridge.getSession(id)
    if (!session) throw new ParlaneCliUsageError(`Conversation not found: ${id}`)
    const all = listReadableMessages(session)
    // With 45 messages and a limit of 20, cursor 20 ends at 40, which is the next cursor; cursor
    // 40 ends at 60 and gives null.
    const end = cursor + limit
    return {
      scope: 'session',
      session: { id: session.id, name: session.name, type: session.type ?? 'chat' },
      messages: all.slice(cursor, end),
      nextCursor: end < all.length ? end : null,
      total: all.length,
    }
  },
}

/** The current thread first, then the earlier ones with their names. */
function listReadableMessages({ messages, threads = [] }: Session) {
  // Cursors count through the joined list, so a message added to the current thread moves those of
  // the earlier ones on by one.
  const earlier = threads.flatMap(thread =>
    thread.messages.map(message => ({ message, thread: { threadId: thread.id, threadName: thread.name } })),
  )
  // The last filter drops messages with neither text nor files before the caller slices, so they
  // take no place in a page or in `total`.
  return [...messages.map(message => ({ message, thread: {} })), ...earlier]
    .filter(({ message }) => isPartOfConversation(message))
    .map(({ message, thread }) => ({ ...describeMessage(message), ...thread }))
    .filter(({ text, files }) => text || files)
}

const isPartOfConversation = ({ role, backgroundTask }: Message) =>
  (role === 'user' || role === 'assistant') && !backgroundTask

function describeMessage(message: Message) {
  // A text of 401 characters is cut at 399 to leave room for the ellipsis; one of 400 stays whole.
  const text = getMessageText(message).trim()
  return {
    messageId: message.id,
    role: message.role,
    timestamp: message.timestamp,
    text: text.length > LONGEST_TEXT ? `${cutText(text, LONGEST_TEXT - 1)}…` : text,
    files: message.files?.length ? message.files.slice(0, MOST_FILE_NAMES).map(({ name }) => name) : undefined,
  }
}
