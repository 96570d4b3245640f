// What people do with the threads of a chat.
import type { CurrentThreadTarget } from '../../core/session/current-thread'
import { rendererApplication } from '../../platform/application'
import { focusMessageInput } from '../../platform/ui-state/message-input'
import { scrollToBottom } from '../../platform/ui-state/scroll-messages'
import { releaseFilesAfter } from '../attachments/long-files'
import { copySession } from '../sessions/copy-session'
import { ThreadService } from '../sessions/thread-service'
import { isActionAvailableInMode, resolveSessionMode } from './session-mode'
import { switchCurrentSession } from './switch-session'
import { getSessionAgentModeEntry } from './work-mode-entry'

/** The list needs a moment to draw the messages of the thread. */
const AFTER_SWITCH = 300
const AFTER_START = 100

const threads = new ThreadService({
  sessions: {
    getSession: id => rendererApplication.sessionQueryBridge.getSession(id),
    updateSessionWithMessages: (...change) => rendererApplication.sessions.updateSessionWithMessages(...change),
  },
  cancelMessages(sessionId, messages) {
    const { generationRuntime } = rendererApplication
    for (const { id } of messages) generationRuntime.abort(sessionId, id, 'thread-changed')
  },
  copySession,
})

export function editThread(sessionId: string, threadId: string, patch: { name: string }): Promise<boolean> {
  return threads.edit(sessionId, threadId, patch)
}

export function removeThread(sessionId: string, threadId: string, target?: CurrentThreadTarget): Promise<boolean> {
  return releaseFilesAfter(sessionId, () => threads.remove(sessionId, threadId, target))
}

export async function switchThread(sessionId: string, threadId: string): Promise<boolean> {
  const isSwitched = await threads.switch(sessionId, threadId)
  if (isSwitched) setTimeout(() => scrollToBottom('smooth'), AFTER_SWITCH)
  return isSwitched
}

/** Gives the way back, which is open until something is said; nothing where the chat can't have another thread. */
export async function startNewThread(sessionId: string): Promise<(() => Promise<boolean>) | undefined> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  if (!session) return undefined
  const mode = resolveSessionMode(getSessionAgentModeEntry(sessionId, session).value)
  const target = isActionAvailableInMode('create-thread', mode) && (await threads.createWithRollback(sessionId))
  if (!target) return undefined
  setTimeout(() => {
    scrollToBottom()
    focusMessageInput()
  }, AFTER_START)
  return () => threads.rollbackCreated(target)
}

/** The thread becomes a chat of its own, which is then on screen. */
export async function moveThreadToConversations(sessionId: string, threadId: string): Promise<void> {
  // The indexes of its long files are still copied into the new chat. Maintenance deletes these.
  const movedId = await threads.moveToConversation(sessionId, threadId)
  if (movedId) switchCurrentSession(movedId)
}
