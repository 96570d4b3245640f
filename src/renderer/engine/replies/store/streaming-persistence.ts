// How a reply that is being written reaches the screen and the storage.
import type { Message } from '../../../../shared/session/message'
import { countAnew } from '../../../core/session/message-text'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { mergeCachedGeneratingMessages } from '../../../platform/session-cache/generating-messages'
import { ShownReplies } from './shown-replies'
import { StreamingWriteCoordinator } from './streaming-write-coordinator'

const log = getLogger('replies')

interface PersistOptions {
  refreshCounting?: boolean
  /** One of the writes on the way: a newer one may take its place. */
  checkpoint?: boolean
}

interface SessionMessage {
  sessionId: string
  message: Message
}

/** Ids never hold this character. */
const createStreamingWriteKey = (sessionId: string, messageId: string) => `${sessionId}\0${messageId}`

export const streamingWriteCoordinator = new StreamingWriteCoordinator()
const shownReplies = new ShownReplies<SessionMessage>(reply => void showReply(reply))

/** Shows the message on screen and leaves the storage alone. */
export function updateStreamingCache(sessionId: string, message: Message): void {
  const key = createStreamingWriteKey(sessionId, message.id)
  if (streamingWriteCoordinator.isTerminalRequested(key)) return
  shownReplies.update(key, { sessionId, message: { ...message, timestamp: Date.now() } })
}

/** Whoever is about to read what a chat's replies hold gets all that has arrived. */
export function flushStreamingCache(sessionId: string): void {
  shownReplies.flush(createStreamingWriteKey(sessionId, ''))
}

/**
 * Stores the message: as a checkpoint on the way, which a newer one may replace, or for good once it is no longer being
 * written. Resolves when that is done or has become unnecessary.
 */
export async function persistStreamingMessage(
  sessionId: string,
  message: Message,
  { refreshCounting = false, checkpoint = false }: PersistOptions = {},
): Promise<void> {
  const key = createStreamingWriteKey(sessionId, message.id)
  const stored = { ...message, ...(refreshCounting && countAnew(message)), timestamp: Date.now() }
  const write = () => rendererApplication.sessions.updateMessage(sessionId, message.id, stored)
  if (checkpoint) return streamingWriteCoordinator.scheduleCheckpoint(key, write)
  if (message.generating) return write()

  shownReplies.drop(key)
  const { generationRuntime, sessionQueryBridge } = rendererApplication
  try {
    await streamingWriteCoordinator.persistTerminal(key, write)
  } catch (error) {
    // What can't be stored now is at least on the screen, all of it.
    const { generating: _, ...ended } = stored
    await sessionQueryBridge.updateMessageCache(sessionId, message.id, ended).catch(() => {})
    storeShownSoon(sessionId)
    throw error
  }
  generationRuntime.settle(sessionId, message.id)
}

/** For a chat that could not be stored: what people see of it is, once there is room. */
export function storeShownSoon(sessionId: string): void {
  const { sessionQueryBridge, sessionWrites } = rendererApplication
  sessionWrites.discardHeldSession(sessionId)
  const shown = sessionQueryBridge.getCachedSession(sessionId)
  if (shown) sessionWrites.writeSoon(shown)
}

/** For the moment before the page goes, in which nothing gets a second turn: all that running replies hold is kept. */
export function writeRunningReplies(): void {
  const { generationRuntime, sessionQueryBridge, sessionWrites } = rendererApplication
  shownReplies.flush('')
  for (const sessionId of new Set(generationRuntime.listAll().map(reply => reply.sessionId))) {
    const shown = sessionQueryBridge.getCachedSession(sessionId)
    sessionWrites.updateWhileLeaving(sessionId, session => mergeCachedGeneratingMessages(session, shown))
  }
}

async function showReply({ sessionId, message }: SessionMessage): Promise<void> {
  const key = createStreamingWriteKey(sessionId, message.id)
  const show = () =>
    rendererApplication.sessionQueryBridge.updateMessageCache(sessionId, message.id, current =>
      streamingWriteCoordinator.isTerminalRequested(key) ? current : message,
    )
  try {
    await streamingWriteCoordinator.runCacheUpdate(key, show)
  } catch (error) {
    log.error('Failed to update streaming cache:', error)
  }
}
