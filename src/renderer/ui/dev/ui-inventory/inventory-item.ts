/** What the catalogue knows of a file of the interface. */
export interface InventoryItem {
  /** Without its ending. */
  path: string
  /** The path inside of the renderer. */
  title: string
  kind: string
  area: string
  /** Where the program shows it. */
  route?: string
  components: readonly string[]
  platforms: readonly string[]
  platformNotes: readonly string[]
  previewModes: readonly string[]
  states: readonly string[]
  variants: readonly string[]
  text: readonly string[]
  stories: readonly string[]
  previewLinks: readonly PreviewLink[]
}

export interface PreviewLink {
  label: string
  kind: 'storybook' | 'route'
  href: string
  /** For a frame. */
  iframeHref?: string
}

export const kindLabels: Readonly<Record<string, string>> = {
  page: 'Pages',
  component: 'Components',
  'route-component': 'Route Components',
  modal: 'Modals',
  story: 'Storybook',
  ui: 'UI',
}

export const getKindLabel = (kind: string) => (Object.hasOwn(kindLabels, kind) ? kindLabels[kind] : undefined) ?? kind

export const previewableKinds: ReadonlySet<string> = new Set(['page', 'story'])

/** "" without a link. */
export function getPreviewFrameHref(link: PreviewLink | undefined): string {
  if (!link) return ''
  return (link.kind === 'storybook' && link.iframeHref) || link.href
}
