import type { QueryClient } from '@tanstack/react-query'
import { createContext } from 'react'

/**
 * The page's services, built once at start-up. Each declares its member beside its class:
 *
 *     declare module '../platform/application' {
 *       interface RendererApplication { sessions: SessionService }
 *     }
 */
export interface RendererApplication {
  queryClient: QueryClient
}

/** Set before anything is drawn. Read it inside functions, never while a module loads. */
export let rendererApplication: RendererApplication

export function setRendererApplication(application: RendererApplication): void {
  rendererApplication = application
}

export const ParlaneApplicationContext = createContext<RendererApplication | null>(null)
