import { describeError } from '../../core/session/describe-error'
import type { SessionEvent, SessionEventListener } from '../../core/session/session-events'
import { getLogger } from '../../platform/logging/logger'

const log = getLogger('session-events')

declare module '../../platform/application' {
  interface RendererApplication {
    sessionEvents: SessionEventBus
  }
}

/** Tells everybody who listens what has happened to the stored chats. */
export class SessionEventBus {
  private readonly listeners = new Set<SessionEventListener>()

  subscribe(listener: SessionEventListener): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** Resolves when every listener has finished; the failure of one reaches neither the others nor the publisher. */
  async publish(event: SessionEvent): Promise<void> {
    const outcomes = await Promise.allSettled([...this.listeners].map(async listener => listener(event)))
    for (const [listenerIndex, outcome] of outcomes.entries()) {
      if (outcome.status === 'fulfilled') continue
      const error = describeError(outcome.reason)
      log.error('Session event listener failed', { eventType: event.type, listenerIndex, error })
    }
  }
}
