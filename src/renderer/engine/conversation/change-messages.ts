// Adding and changing single messages of a stored chat.
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { applyMessageInsert, type MessageInsertOptions } from '../../core/session/insert-message'
import { countAnew, countMessageWords } from '../../core/session/message-text'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'

const log = getLogger('session-messages')

/** Adds the message at the end of the current thread; nothing happens when the chat is gone. */
export function insertMessage(sessionId: string, message: Message): Promise<void> {
  return insertMessages(sessionId, [message])
}

/** The same for several, in one update. */
export async function insertMessages(sessionId: string, messages: readonly Message[]): Promise<void> {
  const { sessions, sessionQueryBridge } = rendererApplication
  if (!(await sessionQueryBridge.getSession(sessionId))) return
  const counted = messages.map(message => ({ ...message, wordCount: countMessageWords(message) }))
  const insert = (session: Session) =>
    counted.reduce((changed, message) => applyMessageInsert(changed, sessionId, message), session)
  let isStored = false
  const onFullSessionPersisted = () => {
    isStored = true
  }
  try {
    const options = { preserveCachedGeneratingMessages: true, onFullSessionPersisted }
    await sessions.updateSessionWithMessages(sessionId, insert, options)
  } catch (error) {
    // Whoever hears of a failure sends them again. The chat's place in the list is mended when the chat is next read.
    if (!isStored) throw error
    log.warn('Messages are stored, but the list of chats is behind:', error)
  }
}

export async function insertMessageAfter(
  sessionId: string,
  message: Message,
  anchorId: string,
  options: MessageInsertOptions = {},
): Promise<void> {
  const { sessions, sessionQueryBridge } = rendererApplication
  if (!options.requireAnchor && !(await sessionQueryBridge.getSession(sessionId))) return
  await sessions.insertMessage(sessionId, { ...message, wordCount: countMessageWords(message) }, anchorId, options)
}

/** Lays the message's fields over the stored ones; a field that it names without a value is cleared. */
export async function modifyMessage(
  sessionId: string,
  message: Message,
  { refreshCounting = false, cacheOnly = false }: { refreshCounting?: boolean; cacheOnly?: boolean } = {},
): Promise<void> {
  const { sessions, sessionQueryBridge } = rendererApplication
  if (!(await sessionQueryBridge.getSession(sessionId))) return
  const changed = { ...message, ...(refreshCounting && countAnew(message)), timestamp: Date.now() }
  if (cacheOnly) await sessionQueryBridge.updateMessageCache(sessionId, message.id, changed)
  else await sessions.updateMessage(sessionId, message.id, changed)
}
