import { lazy, Suspense } from 'react'
import { registerDialog } from '../../render/components/dialogs/dialogs'

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    /** Whether people have gone to set up a provider. */
    welcome: { answer: 'setup' | undefined }
  }
}

const Welcome = lazy(async () => ({ default: (await import('./welcome')).Welcome }))

/** Once at start. Any screen may greet new people with it; the start itself doesn't. */
export function registerWelcome(): void {
  registerDialog('welcome', properties => (
    <Suspense>
      <Welcome {...properties} />
    </Suspense>
  ))
}
