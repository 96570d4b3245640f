/*
 * Registers the chat's settings under the name "session-settings" and adds that name to the
 * Dialogs interface, which ties it to the properties the dialog takes and the answer it gives.
 */
import { lazy, Suspense } from 'react'
import type { Session } from '../../../../shared/session/session'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import type { ChatSettingsProperties } from './chat-settings'

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'session-settings': { properties: ChatSettingsProperties; answer: Session | undefined }
  }
}

/**
 * React's lazy expects a default export, so the named one is wrapped as such.
 */
const ChatSettings = lazy(async () => ({ default: (await import('./chat-settings')).ChatSettings }))

/** Once at start. The dialog itself is loaded when somebody opens it. */
export function registerChatSettings(): void {
  registerDialog('session-settings', properties => (
    <Suspense>
      <ChatSettings {...properties} />
    </Suspense>
  ))
}
