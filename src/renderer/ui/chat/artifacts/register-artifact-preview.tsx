import { lazy, Suspense } from 'react'
import type { PublishedPage } from '../../../models/publishing/publications'
import { registerDialog } from '../../render/components/dialogs/dialogs'

/** Whose page it is decides where it is published again. */
export interface ArtifactPreviewProperties extends PublishedPage {
  htmlCode: string
  /** Where the page is served with its files. */
  previewUrl?: string
  /** The file behind that address. */
  sandboxPath?: string
}

declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'artifact-preview': { properties: ArtifactPreviewProperties; answer: undefined }
  }
}

const ArtifactPreview = lazy(async () => ({ default: (await import('./artifact-preview')).ArtifactPreview }))

registerDialog('artifact-preview', properties => (
  <Suspense>
    <ArtifactPreview {...properties} />
  </Suspense>
))
