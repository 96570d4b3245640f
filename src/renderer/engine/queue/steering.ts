// Hands messages that people want in the running reply over to it.
import type { ModelMessage } from 'ai'
import type { Message } from '../../../shared/session/message'
import { getLogger } from '../../platform/logging/logger'
import { insertMessageAfter } from '../conversation/change-messages'
import type { SteeringConsumer } from '../replies/generation-dependencies'
import {
  changeAllQueued,
  changeQueued,
  getQueue,
  getQueuedMessageText,
  getQueuePausedReason,
  isSteerableQueuedMessage,
  type QueuedMessage,
  removeQueuedMessage,
} from './message-queue'

interface Injected {
  /** Where the model has read it: what it wrote since stands behind. */
  index: number
  message: ModelMessage
}

const log = getLogger('message-queue')
const consumers = new Map<string, SteeringConsumer>()

export function registerSteeringConsumer(
  sessionId: string,
  contextIds: ReadonlySet<string>,
): SteeringConsumer | undefined {
  if (consumers.has(sessionId)) return undefined
  const knownIds = new Set(contextIds)
  const injected: Injected[] = []
  /** They stay in the queue, unseen, until the reply has ended: should the program end before, they are answered then. */
  const takenIds: string[] = []

  const consumer: SteeringConsumer = {
    async inject(stepMessages, anchorId) {
      const messages = [...stepMessages]
      for (const { index, message } of injected) messages.splice(index, 0, message)
      const consumed: Message[] = []
      for (;;) {
        const item = takeRequestedSteerableMessage(sessionId, id => knownIds.has(id))
        if (!item) break
        const message: Message = { ...item.message, generating: false, steered: true }
        try {
          await insertMessageAfter(sessionId, message, consumed.at(-1)?.id ?? anchorId, { requireAnchor: true })
        } catch (error) {
          log.error('Failed to persist steered message, leaving it queued:', error)
          releaseInFlightQueuedMessage(sessionId, item.id)
          break
        }
        takenIds.push(item.id)
        knownIds.add(item.id)
        consumed.push(message)
        const text = getQueuedMessageText(message)
        const interjection: ModelMessage = { role: 'user', content: [{ type: 'text', text }] }
        injected.push({ index: messages.length, message: interjection })
        messages.push(interjection)
      }
      return { messages: injected.length > 0 ? messages : undefined, consumed }
    },
    admitAnchor: id => void knownIds.add(id),
    release() {
      consumers.delete(sessionId)
      for (const id of takenIds) removeQueuedMessage(sessionId, id)
      changeAllQueued(sessionId, item => (item.steerRequested ? withoutRequest(item) : item))
    },
  }
  consumers.set(sessionId, consumer)
  return consumer
}

/** The next message that people want in the reply, which is then on its way. */
function takeRequestedSteerableMessage(
  sessionId: string,
  isKnown: (anchorId: string) => boolean,
): QueuedMessage | undefined {
  if (getQueuePausedReason(sessionId)) return undefined
  const item = getQueue(sessionId).find(
    ({ steerRequested, inFlight, isBeingEdited, message, conversationAnchorId }) =>
      steerRequested &&
      !inFlight &&
      !isBeingEdited &&
      isSteerableQueuedMessage(message) &&
      conversationAnchorId !== undefined &&
      isKnown(conversationAnchorId),
  )
  if (item) changeQueued(sessionId, item.id, queued => ({ ...queued, inFlight: true }))
  return item
}

/** It waits for its turn like all others. */
function releaseInFlightQueuedMessage(sessionId: string, itemId: string): void {
  changeQueued(sessionId, itemId, ({ inFlight: _, ...item }) => withoutRequest(item))
}

function withoutRequest({ steerRequested: _, ...item }: QueuedMessage): QueuedMessage {
  return item
}
