/*
 * The page of the catalogue: figures on top, then the filters, the cards that match and a dialog
 * with the preview of one of them. The items come from a module generated at build time and don't
 * change while the page is open. A change in `Filters` is merged into one filter object, a
 * deferred copy of which picks the cards. A card reports a click through `setPreviewed`, and this
 * opens the preview.
 */
import { uiInventoryGeneratedAt, uiInventoryItems } from 'virtual:ui-inventory'
import { Button, TextInput } from '@mantine/core'
import { IconFileText, IconSearch } from '@tabler/icons-react'
import { useDeferredValue, useMemo, useState } from 'react'
import { platform } from '../../../platform/desktop/platform'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { DetailDialog } from '../detail-dialog'
import { DevHeading } from '../dev-heading'
import { Mark } from '../mark'
import { Metric } from '../metric'
import { ComponentPreview } from './component-preview'
import { filterItems, type InventoryFilter, type InventorySummary, summarize } from './filter-items'
import { InventoryCard } from './inventory-card'
import { getKindLabel, type InventoryItem } from './inventory-item'

/**
 * Lets every item through, so the page starts with the whole catalogue.
 */
const NO_FILTER: InventoryFilter = { search: '', kind: null, area: null, platform: null }

/** Every file of the interface, with what a scan of its source has found. */
export function UiInventoryPage() {
  const [filter, setFilter] = useState(NO_FILTER)
  // Undefined while no preview is asked for, and again after closing.
  const [previewed, setPreviewed] = useState<InventoryItem>()
  // Needs no dependencies, as the catalogue is fixed. It counts all items and not the ones found,
  // so the figures and the numbers in the filter labels stay put while people search.
  const summary = useMemo(() => summarize(uiInventoryItems), [])
  // Renamed because `previewed` is already the item in the dialog. The missing fixtures are simply
  // the rest: of 300 items with 40 previewed, 260.
  const { total, byKind, byPlatform, previewed: previewedCount } = summary
  // The next letter does not wait for hundreds of cards.
  const latestFilter = useDeferredValue(filter)
  // Depends on the deferred filter. The first render after a letter still has the old one, so it
  // gets the same array back and the memoized cards are skipped; only the input is updated. The
  // search over all items follows in a later render, which React may interrupt.
  const found = useMemo(() => filterItems(uiInventoryItems, latestFilter), [latestFilter])
  // A kind that no item has is absent from the counts, not zero.
  const countKind = (kind: string) => byKind[kind] ?? 0
  return (
    <>
      <DevHeading
        title="UI Inventory"
        description="Complete code-derived page and component catalog with detected platform signals, states, variants, text, and preview links."
      >
        <Button variant="light" leftSection={<IconFileText size={16} />} onClick={saveMarkdown}>
          Markdown
        </Button>
      </DevHeading>
      <div className="grid grid-cols-2 gap-3 md:grid-cols-4">
        <Metric label="UI source files" value={total} />
        <Metric label="Pages" value={countKind('page')} />
        <Metric label="Components" value={countKind('component') + countKind('route-component')} />
        <Metric label="Modals" value={countKind('modal')} />
      </div>
      <div className="grid grid-cols-1 gap-3 md:grid-cols-3">
        <Metric label="Real previews" value={previewedCount} />
        <Metric label="Missing fixtures" value={total - previewedCount} />
        <Metric label="Desktop-specific" value={byPlatform.desktop ?? 0} />
      </div>
      <Filters filter={filter} summary={summary} onChange={change => setFilter({ ...filter, ...change })} />
      <div className="flex flex-wrap items-center gap-2 text-xs text-tint-tertiary">
        <p role="status">
          Showing {found.length} of {total}. Generated at {new Date(uiInventoryGeneratedAt).toLocaleString()}.
        </p>
        <Mark>{filter.area ?? 'all areas'}</Mark>
        {filter.platform && <Mark>{filter.platform}</Mark>}
      </div>
      {found.length === 0 && (
        <p className="rounded-md border border-line p-8 text-center text-tint-tertiary">
          No inventory entries match the current filters.
        </p>
      )}
      <ul className="grid grid-cols-1 gap-3 xl:grid-cols-2">
        {found.map(item => (
          <InventoryCard key={item.path} item={item} onPreview={setPreviewed} />
        ))}
      </ul>
      <DetailDialog
        detail={previewed}
        titleOf={({ title }) => `Preview: ${title}`}
        onClose={() => setPreviewed(undefined)}
      >
        {item => <ComponentPreview key={item.path} item={item} />}
      </DetailDialog>
    </>
  )
}

/**
 * The writer is loaded at the click, so opening the page does not need it. The export holds the
 * whole catalogue, whatever the filters say.
 */
async function saveMarkdown() {
  const { writeMarkdown } = await import('./write-markdown')
  platform.exporter.exportTextFile('ui-inventory.md', writeMarkdown(uiInventoryItems, uiInventoryGeneratedAt))
}

interface FiltersProps {
  filter: InventoryFilter
  summary: InventorySummary
  /**
   * Gets only the fields that change; the page lays them over the current filter, so choosing an
   * area leaves search, kind and platform as they are.
   */
  onChange: (change: Partial<InventoryFilter>) => void
}

/**
 * Keeps no state: each control shows its part of `filter` and reports a change of just that part.
 * The null that stands for "All" goes straight into the filter.
 */
function Filters({ filter, summary, onChange }: FiltersProps) {
  const { total, byArea, byKind, byPlatform } = summary
  // Areas and kinds are offered as they occur in the catalogue, so none of them is empty at first.
  // The three platforms below are fixed instead and show 0 where no item has them.
  // `Object.entries` makes a new array, so sorting it leaves the summary alone.
  const areas = Object.entries(byArea).sort(([one], [other]) => one.localeCompare(other))
  const kinds = Object.entries(byKind).sort(([one], [other]) => one.localeCompare(other))
  return (
    <section aria-label="Filters" className="flex flex-col gap-4 rounded-md border border-line p-4">
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <TextInput
          label="Search"
          leftSection={<IconSearch size={16} />}
          placeholder="Search path, component, state, variant, or text"
          value={filter.search}
          onChange={event => onChange({ search: event.currentTarget.value })}
        />
        <AdaptiveSelect
          label="Area"
          placeholder="All areas"
          clearable
          data={areas.map(([area, count]) => ({ value: area, label: `${area} (${count})` }))}
          value={filter.area}
          onChange={area => onChange({ area })}
        />
      </div>
      <Choice
        label="Platform Signal"
        options={[
          [null, `All (${total})`],
          ...['Desktop', 'Mobile', 'Web'].map(
            label => [label.toLowerCase(), `${label} (${byPlatform[label.toLowerCase()] ?? 0})`] as const,
          ),
        ]}
        chosen={filter.platform}
        onChoose={platform => onChange({ platform })}
      />
      <Choice
        label="Kind"
        options={[
          [null, `All (${total})`],
          ...kinds.map(([kind, count]) => [kind, `${getKindLabel(kind)} (${count})`] as const),
        ]}
        chosen={filter.kind}
        onChoose={kind => onChange({ kind })}
      />
    </section>
  )
}

/**
 * The option labels serve as React keys, so no two options of one choice may read the same.
 */
interface ChoiceProps {
  label: string
  /** Null stands for all. */
  options: readonly (readonly [value: string | null, label: string])[]
  /**
   * Compared by identity with the value of each option, so null presses the button for all.
   */
  chosen: string | null
  /**
   * Called with the option's value even if that one is chosen already. A second click does not
   * lift the choice; the option for all does.
   */
  onChoose: (value: string | null) => void
}

/** One of a few, which find room in any window. */
const Choice = ({ label, options, chosen, onChoose }: ChoiceProps) => (
  <fieldset className="flex flex-wrap gap-1">
    <legend className="pb-1 font-semibold">{label}</legend>
    {options.map(([value, text]) => (
      <Button
        key={text}
        size="compact-sm"
        variant={value === chosen ? 'filled' : 'light'}
        aria-pressed={value === chosen}
        onClick={() => onChoose(value)}
      >
        {text}
      </Button>
    ))}
  </fieldset>
)
