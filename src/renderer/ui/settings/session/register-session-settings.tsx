/*
 * Registers the session settings under the name by which the dialog is opened, and puts off
 * loading their code until then.
 */
import { lazy, Suspense } from 'react'
import type { Session } from '../../../../shared/session/session'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import type { SessionSettingsProperties } from './session-settings'

/**
 * Merged into the interface of the dialogs module, which ties this name to its properties and its
 * answer.
 */
declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'session-settings': { properties: SessionSettingsProperties; answer: Session | undefined }
  }
}

/**
 * React's lazy expects a default export, so the named one is handed over as such.
 */
const SessionSettings = lazy(async () => ({ default: (await import('./session-settings')).SessionSettings }))

/** Once at start. The dialog itself is loaded when somebody opens it. */
export function registerSessionSettings(): void {
  registerDialog('session-settings', properties => (
    <Suspense>
      <SessionSettings {...properties} />
    </Suspense>
  ))
}
