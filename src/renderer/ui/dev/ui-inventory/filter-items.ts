/*
 * Narrows the catalogue by exact choices and a text search, and counts it for the figures and
 * filter labels of the page.
 */
import { countBy } from 'es-toolkit'
import type { InventoryItem } from './inventory-item'

/**
 * Null lifts a restriction, and so does a search that is empty or blank.
 */
export interface InventoryFilter {
  search: string
  kind: string | null
  area: string | null
  platform: string | null
}

/**
 * All conditions must hold, and the order of the items is kept. The cheap comparisons come first,
 * so the text is only built for items that pass them.
 */
export function filterItems(items: readonly InventoryItem[], filter: InventoryFilter): InventoryItem[] {
  const { kind, area, platform } = filter
  const query = filter.search.trim().toLowerCase()
  return items.filter(
    item =>
      (kind === null || item.kind === kind) &&
      (area === null || item.area === area) &&
      (platform === null || item.platforms.includes(platform)) &&
      getSearchableText(item).includes(query),
  )
}

/**
 * Keyed by the item object itself, so an item changed in place would still be found by its old
 * text.
 */
const texts = new WeakMap<InventoryItem, string>()

/** Made once for each: a search goes through all of them at every letter. */
function getSearchableText(item: InventoryItem): string {
  const known = texts.get(item)
  if (known !== undefined) return known
  const { path, title, kind, area, route = '' } = item
  const { components, platforms, platformNotes, previewModes, states, variants, text } = item
  const lists = [components, platforms, platformNotes, previewModes, states, variants, text]
  const searchable = [path, title, kind, area, route, ...lists.flat()].join(' ').toLowerCase()
  texts.set(item, searchable)
  return searchable
}

/**
 * An item counts once for each of its platforms, so those counts can add up to more than `total`.
 */
export function summarize(items: readonly InventoryItem[]) {
  return {
    total: items.length,
    byKind: countBy(items, ({ kind }) => kind),
    byArea: countBy(items, ({ area }) => area),
    byPlatform: countBy(
      items.flatMap(({ platforms }) => platforms),
      platform => platform,
    ),
    previewed: items.filter(({ previewLinks }) => previewLinks.length > 0).length,
  }
}
export type InventorySummary = ReturnType<typeof summarize>
