// The chats in which a model needs a decision. People in another chat, or after a new start, would else not learn of it.
import { isEqual } from 'es-toolkit'
import { z } from 'zod'
import { hasPendingPauseInteraction } from '../../core/pauses/pending-interactions'
import { rendererApplication } from '../../platform/application'
import { keepTwice } from '../../platform/ui-state/kept-twice'
import { readLocally } from '../../platform/ui-state/local-storage'

const KEY = 'waiting-sessions'

/** Those that an earlier run of the program has left. */
let left: readonly string[] = []
/** What is known of chats that nobody has read lately. */
let waiting: readonly string[] = []

/** Before the first screen. Which chats wait is kept from then on. */
export function rememberWaitingSessions(): void {
  left = readLocally(KEY, z.array(z.string())) ?? []
  waiting = left
  rendererApplication.generationRuntime.subscribe(() => {
    const paused = rendererApplication.generationRuntime.listAll().map(({ sessionId }) => sessionId)
    const found = [...new Set([...left, ...paused])].filter(isSessionWaiting)
    if (isEqual(found, waiting)) return
    waiting = found
    keepTwice(KEY, JSON.stringify(waiting))
  })
}

/** A request in a branch that people have left waits for nobody. */
export function isSessionWaiting(sessionId: string): boolean {
  const { generationRuntime, sessionQueryBridge } = rendererApplication
  const paused = generationRuntime.list(sessionId).filter(({ phase }) => phase === 'paused')
  if (paused.length === 0 && !left.includes(sessionId)) return false
  const messages = sessionQueryBridge.getCachedSession(sessionId)?.messages
  if (!messages) return paused.length > 0 || waiting.includes(sessionId)
  const isShown = paused.some(({ messageId }) => messages.some(({ id }) => id === messageId))
  return isShown || (left.includes(sessionId) && hasPendingPauseInteraction(messages))
}
