/*
 * Registers the 'loftwell-publish' dialog as a side effect of being imported, so the import has to
 * run before the dialog is opened. Its component is loaded when it is first rendered, with nothing
 * shown in the meantime.
 */
import { lazy, Suspense } from 'react'
import type { PublishedPage } from '../../../models/publishing/publications'
import { registerDialog } from '../../render/components/dialogs/dialogs'

export interface PublishProperties extends PublishedPage {
  html: string
}

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'loftwell-publish': { properties: PublishProperties; answer: undefined }
  }
}

const PublishDialog = lazy(async () => ({ default: (await import('./publish-dialog')).PublishDialog }))

registerDialog('loftwell-publish', properties => (
  <Suspense>
    <PublishDialog {...properties} />
  </Suspense>
))
