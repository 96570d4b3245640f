import { lazy, Suspense } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { registerDialog } from '../../render/components/dialogs/dialogs'

export interface CopilotSettingsProperties {
  /** Without one, people make a new one. */
  copilot?: Copilot
  mode?: 'create' | 'edit'
  /** Stores it, `addOrUpdate` of `useMyCopilots` as a rule. While that fails the dialog stays open with all that was written. */
  onSave: (copilot: Copilot) => unknown
}

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'copilot-settings': { properties: CopilotSettingsProperties; answer: Copilot | undefined }
  }
}

const CopilotSettings = lazy(async () => ({ default: (await import('./copilot-settings')).CopilotSettings }))

/** Once at start. The dialog itself is loaded when somebody opens it. */
export function registerCopilotSettings(): void {
  registerDialog('copilot-settings', properties => (
    <Suspense>
      <CopilotSettings {...properties} />
    </Suspense>
  ))
}
