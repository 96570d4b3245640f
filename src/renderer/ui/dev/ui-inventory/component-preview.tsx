/*
 * Shows one catalogue item: a frame with its running preview, or a notice that there is none,
 * followed by what was found in its source. The links and the frame share one piece of state: a
 * click on a link sets the address that the frame loads. The states are turned into cards by their
 * names alone, so nothing in that part renders the component.
 */
import { type ReactNode, useState } from 'react'
import { Mark } from '../mark'
import { InfoRow } from './info-row'
import { getKindLabel, getPreviewFrameHref, type InventoryItem } from './inventory-item'
import { PreviewLinks } from './preview-links'
import { describeState } from './state-looks'

/** The real component where something renders it, and what its source says of it. */
export function ComponentPreview({ item }: { item: InventoryItem }) {
  const { components, title, path, kind, platforms, previewLinks, states, variants, text } = item
  // Worked out once, from the first link, and afterwards changed only by clicks. A new item in the
  // same instance would keep the old address, which is why the page keys this component by the
  // item's path. Without links it is "".
  const [frameHref, setFrameHref] = useState(() => getPreviewFrameHref(previewLinks[0]))
  // Decides between frame and notice, and whether the panel of links is there at all.
  const hasPreview = previewLinks.length > 0
  // Built before the branches because both of them show the same marks, after a different first
  // one.
  const signals = platforms.map(platform => <Mark key={platform}>{platform}</Mark>)
  return (
    <div className="flex flex-col gap-4">
      <Panel>
        <header className="flex items-start justify-between gap-2">
          <div className="min-w-0">
            <h3 className="font-bold wrap-anywhere">{components[0] ?? title}</h3>
            <p className="text-xs wrap-anywhere text-tint-tertiary">{path}</p>
          </div>
          <Mark>{getKindLabel(kind)}</Mark>
        </header>
        {hasPreview ? (
          <>
            <div className="flex flex-wrap gap-1">
              <Mark tone="success">Real rendered preview</Mark> {signals}
            </div>
            <PreviewFrame href={frameHref} />
          </>
        ) : (
          <div className="flex flex-col gap-2 rounded-md bg-background-secondary p-3">
            <div className="flex flex-wrap gap-1">
              <Mark tone="outline">Missing real fixture</Mark> {signals}
            </div>
            <p>
              This component has no story, development route or fixture yet that renders the real component. The data
              below is a source-derived checklist, not a real visual preview.
            </p>
          </div>
        )}
      </Panel>
      {hasPreview && (
        <Panel title="Live Previews">
          <PreviewLinks links={previewLinks} onSelect={link => setFrameHref(getPreviewFrameHref(link))} />
          <p className="text-xs text-tint-tertiary">
            The links to stories need the component-story server to run on port 6006.
          </p>
        </Panel>
      )}
      <Panel title="Preview Data">
        <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
          <PreviewMiniPanel title="States" values={states} empty="No explicit states" />
          <PreviewMiniPanel title="Variants" values={variants} empty="No variants" />
          <PreviewMiniPanel title="Text" values={text} empty="No static text" />
        </div>
        <StatePreviewGrid states={states} />
        <InfoRow label="Platform Notes" values={item.platformNotes} empty="No platform-specific branch detected" />
        <InfoRow label="Preview Modes" values={item.previewModes} empty="Default viewport only" />
        <InfoRow label="Components" values={components} />
      </Panel>
    </div>
  )
}

/**
 * An empty address gets a sentence instead of a frame. As the frame is only rendered for an item
 * with links, that happens when the chosen link has neither a usable `iframeHref` nor an `href`.
 */
const PreviewFrame = ({ href }: { href: string }) =>
  href ? (
    <iframe
      src={href}
      title="Real component preview"
      className="h-[420px] w-full rounded-md border border-line bg-background-primary"
    />
  ) : (
    <p className="rounded-md border border-line p-4 text-tint-tertiary">No preview target selected.</p>
  )

/**
 * Keeps the three small panels short. Of nine values the first six are shown, without a count of
 * the rest.
 */
const MOST_VALUES = 6

/**
 * The values double as React keys, so they have to differ within one list. A long one is cut off
 * by the style and can be read in full from its `title`. The `empty` wording appears only for a
 * list without values.
 */
const PreviewMiniPanel = ({ title, values, empty }: { title: string; values: readonly string[]; empty: string }) => (
  <section className="min-w-0 rounded-md border border-line p-3">
    <h4 className="text-xs font-bold text-tint-tertiary">{title}</h4>
    {values.slice(0, MOST_VALUES).map(value => (
      <p key={value} title={value} className="truncate">
        {value}
      </p>
    ))}
    {values.length === 0 && <p className="text-tint-tertiary">{empty}</p>}
  </section>
)

/**
 * Lists every state, while the small panel above stops at six. The names are the keys here, so
 * they have to be unique.
 */
const StatePreviewGrid = ({ states }: { states: readonly string[] }) => (
  <section className="flex flex-col gap-2">
    <h4 className="text-xs font-bold text-tint-tertiary">Detected State Checklist</h4>
    {states.length === 0 && <p className="text-tint-tertiary">No explicit component states were detected in source.</p>}
    <ul className="grid grid-cols-1 gap-3 sm:grid-cols-2 md:grid-cols-3">
      {states.map(state => (
        <StatePreviewCard key={state} name={state} />
      ))}
    </ul>
  </section>
)

/**
 * Tone and description are looked up apart from each other and can tell of different things:
 * `loadingError` gets the tone of an error, yet the description "Progress indicator active".
 */
function StatePreviewCard({ name }: { name: string }) {
  const { tone, description } = describeState(name)
  return (
    <li className="flex min-w-0 flex-col items-start gap-2 rounded-md border border-line p-3">
      <Mark tone={tone}>{name}</Mark>
      <p className="font-semibold">{description}</p>
      <p className="text-xs wrap-anywhere text-tint-tertiary">
        This card lists a detected `{name}` branch. It is not a rendered component fixture.
      </p>
    </li>
  )
}

/**
 * The title is optional because the first panel brings a header of its own, with the name, path
 * and kind.
 */
const Panel = ({ title, children }: { title?: string; children: ReactNode }) => (
  <section className="flex flex-col gap-3 rounded-md border border-line p-4">
    {title && <h3 className="font-semibold">{title}</h3>}
    {children}
  </section>
)
