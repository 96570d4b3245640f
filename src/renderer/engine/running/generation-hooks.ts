/*
 * Bridges the runtime store to React: both hooks listen to every change, but redraw a component
 * only when their own snapshot differs.
 */
import { useSyncExternalStore } from 'react'
import type { GenerationRuntimeStore } from './running-replies'

declare module '../../platform/application' {
  interface RendererApplication {
    generationHooks: ReturnType<typeof createGenerationHooks>
  }
}

/** Which replies are being written, for screens. */
export function createGenerationHooks(runtime: GenerationRuntimeStore) {
  // Made once per store, so React gets the same function on each render and does not subscribe
  // anew.
  const subscribe = (changed: () => void) => runtime.subscribe(changed)
  return {
    /** Changes whenever anything does. */
    useVersion: () => useSyncExternalStore(subscribe, () => runtime.getVersion()),
    useIsActive: (sessionId: string, messageId: string) =>
      useSyncExternalStore(subscribe, () => runtime.get(sessionId, messageId) !== undefined),
  }
}
