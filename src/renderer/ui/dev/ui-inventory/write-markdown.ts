/*
 * Turns the collected items into one Markdown text. The items are grouped by area, the areas
 * sorted by name, and each item becomes a section of its own under its area, in the order in which
 * it came in.
 */
import { groupBy } from 'es-toolkit'
import { getKindLabel, type InventoryItem } from './inventory-item'

/** The catalogue as a document, with a heading for each area. */
export function writeMarkdown(items: readonly InventoryItem[], generatedAt: string): string {
  // Names are compared by code unit, so "Zoom" comes before "about". Two areas never compare
  // equal, since each is a key of the grouped object.
  const areas = Object.entries(groupBy(items, ({ area }) => area)).sort(([one], [other]) => (one < other ? -1 : 1))
  return [
    '# UI Inventory',
    `${items.length} files, generated at ${generatedAt}`,
    ...areas.flatMap(([area, itsItems]) => [`## ${area} (${itsItems.length})`, ...itsItems.map(describe)]),
  ].join('\n\n')
}

function describe(item: InventoryItem): string {
  const lists = [
    ['Components', item.components],
    ['Platforms', [...item.platforms, ...item.platformNotes]],
    ['States', item.states],
    ['Variants', item.variants],
    ['Text', item.text],
    ['Stories', item.stories],
  ] as const
  // An empty list gives no line at all, rather than a name with nothing behind it.
  const lines = lists.flatMap(([name, values]) =>
    values.length > 0 ? [`- ${name}: ${values.map(quote).join(', ')}`] : [],
  )
  const route = item.route ? ` at ${quote(item.route)}` : ''
  return [`### ${item.title}`, '', `${getKindLabel(item.kind)}${route}`, '', ...lines].join('\n')
}

/** As code, since a text of the interface may hold any sign. */
const quote = (text: string) => (text.includes('`') ? `\`\` ${text} \`\`` : `\`${text}\``)
