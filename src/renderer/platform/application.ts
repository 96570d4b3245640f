import type { QueryClient } from '@tanstack/react-query'
import { createContext } from 'react'
import type { SessionHooks } from './session-cache/session-hooks'
import type { SessionQueryBridge } from './session-cache/session-query-bridge'

/**
 * The page's services, built once at start-up. Folders above this one add their members from their own files:
 *
 *     declare module '../platform/application' {
 *       interface RendererApplication { sessions: SessionService }
 *     }
 */
export interface RendererApplication {
  queryClient: QueryClient
  sessionQueryBridge: SessionQueryBridge
  sessionHooks: SessionHooks
}

/** Set before anything is drawn. Read it inside functions, never while a module loads. */
export let rendererApplication: RendererApplication

export function setRendererApplication(application: RendererApplication): void {
  rendererApplication = application
}

export const ParlaneApplicationContext = createContext<RendererApplication | null>(null)
