/*
 * Checks which of two made-up items `filterItems` finds for a text, a kind, an area, a platform
 * and some of these together.
 */
import { expect, test } from 'vitest'
import { filterItems, type InventoryFilter } from './filter-items'
import type { InventoryItem } from './inventory-item'

/**
 * `about` is spread last, so a test names only the fields that matter to it and replaces the
 * defaults.
 */
const describe = (title: string, about: Partial<InventoryItem>): InventoryItem => ({
  path: `src/${title}`,
  title,
  kind: 'component',
  area: 'chat',
  components: [],
  platforms: ['all'],
  platformNotes: [],
  previewModes: [],
  states: [],
  variants: [],
  text: [],
  stories: [],
  previewLinks: [],
  ...about,
})

/**
 * The two differ in each field that can be filtered. "Storm" occurs only among the stories, which
 * shows that these are not searched.
 */
const items = [
  describe('harbour', { kind: 'page', platforms: ['desktop', 'mobile'], text: ['High Tide'], stories: ['Storm'] }),
  describe('quay', { area: 'settings', states: ['isOpen'] }),
]

// Each row holds the test's name, the part of the filter that it sets and the titles expected, in
// order. "harbour page chat" is found because title, kind and area stand side by side in the
// searched text. `quay` is for `all` platforms, and still `desktop` does not find it.
test.each<[string, Partial<InventoryFilter>, string[]]>([
  ['nothing', {}, ['harbour', 'quay']],
  ['a text in any case, with blanks around it', { search: '  high TIDE ' }, ['harbour']],
  ['words of two neighbouring fields', { search: 'harbour page chat' }, ['harbour']],
  ['the name of a story', { search: 'storm' }, []],
  ['a platform, which is not what holds for all', { platform: 'desktop' }, ['harbour']],
  ['a kind', { kind: 'page' }, ['harbour']],
  ['an area together with a text', { area: 'settings', search: 'isopen' }, ['quay']],
  ['an area and a kind of another one', { area: 'settings', kind: 'page' }, []],
])('the catalogue is searched for %s', (_, filter, titles) => {
  // Starts from a filter that lets everything through, which the row then narrows.
  const found = filterItems(items, { search: '', kind: null, area: null, platform: null, ...filter })
  expect(found.map(({ title }) => title)).toEqual(titles)
})
