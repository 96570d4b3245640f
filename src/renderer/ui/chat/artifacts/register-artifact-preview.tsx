import { lazy, Suspense } from 'react'
import { registerDialog } from '../../render/components/dialogs/dialogs'

export interface ArtifactPreviewProperties {
  htmlCode: string
  /** Where the page is served with its files. */
  previewUrl?: string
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
