/*
 * Draws one item of the catalogue as a card with its marks, its buttons and rows of what was found
 * in its source. The preview button hands the item to the page, which shows it in a dialog, while
 * the links and the open button lead away from the card by themselves.
 */
import { Button } from '@mantine/core'
import { IconEye } from '@tabler/icons-react'
import { memo } from 'react'
import { navigate } from '../../../platform/ui-state/navigation'
import { Mark } from '../mark'
import { InfoRow } from './info-row'
import { getKindLabel, type InventoryItem, previewableKinds } from './inventory-item'
import { PreviewLinks } from './preview-links'

interface InventoryCardProps {
  item: InventoryItem
  /**
   * Has to be the same function at each render, or `memo` compares in vain and all cards render
   * again at every letter typed. The page passes its state setter, which React keeps stable.
   */
  onPreview: (item: InventoryItem) => void
}

/** All of a few hundred cards are there, and the browser lays out those that people see. */
export const InventoryCard = memo(({ item, onPreview }: InventoryCardProps) => {
  const { title, path, kind, area, route, previewLinks, stories } = item
  // Changes the look and the words of the preview button, but not what it does: without links it
  // still calls `onPreview`, and the preview then says that a fixture is missing.
  const hasPreview = previewLinks.length > 0
  return (
    <li className="flex flex-col gap-3 rounded-md border border-line p-4 [contain-intrinsic-block-size:auto_30rem] [content-visibility:auto]">
      <header className="flex flex-wrap items-start justify-between gap-2">
        <div className="flex min-w-0 flex-1 basis-60 flex-col gap-1">
          <div className="flex flex-wrap gap-1">
            <Mark>{getKindLabel(kind)}</Mark>
            <Mark tone="gray">{area}</Mark>
            {route && <Mark tone="outline">{route}</Mark>}
          </div>
          <h2 title={title} className="truncate font-bold">
            {title}
          </h2>
          <p title={path} className="truncate text-xs text-tint-tertiary">
            {path}
          </p>
        </div>
        <div className="flex flex-wrap gap-2">
          <Button
            size="compact-sm"
            variant={hasPreview ? 'light' : 'subtle'}
            color={hasPreview ? undefined : 'parlane-gray'}
            leftSection={<IconEye size={14} />}
            aria-label={`${hasPreview ? 'Real Preview' : 'Missing Fixture'}: ${title}`}
            onClick={() => onPreview(item)}
          >
            {hasPreview ? 'Real Preview' : 'Missing Fixture'}
          </Button>
          {previewableKinds.has(kind) && <OpenButton {...item} />}
        </div>
      </header>
      <InfoRow label="Components" values={item.components} />
      {hasPreview && <PreviewLinks links={previewLinks} />}
      <InfoRow label="Platform Signals" values={item.platforms} />
      <InfoRow label="Platform Notes" values={item.platformNotes} empty="No platform-specific branch detected" />
      <InfoRow label="Preview Modes" values={item.previewModes} empty="Default viewport only" />
      <InfoRow label="States" values={item.states} empty="No explicit state detected" />
      <InfoRow label="Variants" values={item.variants} empty="No variant props detected" />
      <InfoRow label="Text" values={item.text} empty="No static text detected" scrolls />
      {stories.length > 0 && <InfoRow label="Stories" values={stories} />}
    </li>
  )
})
// The component is an arrow function given straight to `memo` and so has no name of its own for
// React's developer tools.
InventoryCard.displayName = 'InventoryCard'

/** A page of which there are many, such as that of a chat, has no address before one of them is chosen. */
function OpenButton({ kind, route, title }: InventoryItem) {
  // Only pages and stories get here, as the card asks `previewableKinds` first.
  const isStory = kind === 'story'
  // A page without a route, or with a parameter in it such as `/chat/$id`, gets no button. A story
  // keeps its button in any case, disabled while it has no route.
  if (!isStory && (!route || route.includes('$'))) return null
  const label = isStory ? 'Run Storybook' : 'Open Route'
  return (
    <Button
      size="compact-sm"
      variant="light"
      disabled={!route}
      aria-label={`${label}: ${title}`}
      onClick={() => route && navigate(route)}
    >
      {label}
    </Button>
  )
}
