import { lazy, Suspense } from 'react'
import { openDialog, registerDialog } from '../../render/components/dialogs/dialogs'
import type { ConfigModalProperties } from './config-modal'

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'mcp-server': { properties: ConfigModalProperties; answer: undefined }
  }
}

const ConfigModal = lazy(async () => ({ default: (await import('./config-modal')).ConfigModal }))

/** One at a time: what a link asks for never changes a dialog in which people write. */
export function registerConfigModal(): void {
  registerDialog(
    'mcp-server',
    properties => (
      <Suspense>
        <ConfigModal {...properties} />
      </Suspense>
    ),
    { oneQuestionAtATime: true },
  )
}

export const openConfigModal = (properties: ConfigModalProperties) => openDialog('mcp-server', properties)
