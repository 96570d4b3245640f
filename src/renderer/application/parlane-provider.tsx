/*
 * Makes the application and its query client available to the tree below through two nested React
 * contexts. While mounted, it also binds the query lifecycle where the application has one, and
 * whatever the binding returns goes to React as the effect's cleanup.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { type ReactNode, useEffect } from 'react'
import { ParlaneApplicationContext, type RendererApplication } from '../platform/application'
import { bindQueryHostLifecycle } from './query-lifecycle'

interface ParlaneProviderProps {
  application: RendererApplication
  children: ReactNode
}

/** Hands the application and its query cache to everything that is drawn. */
export function ParlaneProvider({ application, children }: ParlaneProviderProps) {
  const { queryClient, queryLifecycle } = application
  useEffect(() => (queryLifecycle ? bindQueryHostLifecycle(queryLifecycle) : undefined), [queryLifecycle])
  return (
    <ParlaneApplicationContext value={application}>
      <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
    </ParlaneApplicationContext>
  )
}
