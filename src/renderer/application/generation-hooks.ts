import { useSyncExternalStore } from 'react'

/** What the screens need of the store that knows which replies are being written. */
export interface GenerationRuntime<Entry> {
  /** Of one message, or the latest of the session. */
  get(sessionId: string, messageId?: string): Entry | undefined
  /** Counts the changes. */
  getVersion(): number
  subscribe(changed: () => void): () => void
}

export function createGenerationHooks<Entry>(runtime: GenerationRuntime<Entry>) {
  const subscribe = (changed: () => void) => runtime.subscribe(changed)
  return {
    /** The reply begun last in the session. */
    useGeneration: (sessionId: string | undefined) =>
      useSyncExternalStore(subscribe, () => (sessionId ? runtime.get(sessionId) : undefined)),
    useVersion: () => useSyncExternalStore(subscribe, () => runtime.getVersion()),
    useIsActive: (sessionId: string, messageId: string) =>
      useSyncExternalStore(subscribe, () => runtime.get(sessionId, messageId) !== undefined),
  }
}
