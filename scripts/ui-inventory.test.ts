/*
 * Runs six made-up sources through `describeInterface` in one call, because a route in one file
 * has to find its component in another. The two .ts files only supply routes; the four .tsx files
 * come back described and sorted by path.
 */
import { expect, test } from 'vitest'
import { describeInterface } from './ui-inventory.mjs'

/**
 * Holds things that must not be counted: isOpen belongs to a type, boats is no flag, width is no
 * variant, 7 has no letter, and 'Ebb' appears twice.
 */
const HARBOUR = `
  export const TIDES = ['low', 'high']
  interface Props { isOpen: boolean }
  export function Harbour() {
    const [depth, setDepth] = useState(0)
    const { isLoading, boats } = useBoats()
    const isSmall = useIsSmallScreen()
    return <Quay size="xs" danger width={3} label="Ship's log">{isSmall ? t('Ebb') : t('Ebb')} and flow <b>7</b></Quay>
  }
  const Quay = () => null`

/**
 * Gate is reached through a static import, the harbour through a named function that loads it.
 */
const ROUTES = `
  import { Gate } from '../gate/gate'
  const loadHarbour = () => import('../copilots/harbour')
  const frame = createRoute({ path: '/coast', component: Gate })
  createRoute({ path: '$place', component: lazyRouteComponent(loadHarbour, 'Harbour') })`

/**
 * Outlet is not defined in this source, so the section itself yields no file and just its nested
 * page gets a route.
 */
const SECTIONS = `
  const Locks = lazyRouteComponent(() => import('./locks/locks'), 'Locks')
  const ALL = [{ key: 'canal', page: Outlet, nested: { '/': Locks } }]`

test('the catalogue knows of a file what it defines, shows and depends on, and where the program shows it', () => {
  const items = describeInterface([
    ['src/renderer/ui/shell/routes/router.ts', ROUTES],
    ['src/renderer/ui/settings/sections.ts', SECTIONS],
    ['src/renderer/ui/shell/gate/gate.tsx', 'export const Gate = () => <Outlet />'],
    ['src/renderer/ui/shell/copilots/harbour.tsx', HARBOUR],
    ['src/renderer/ui/settings/locks/locks.tsx', 'export const Locks = () => null'],
    ['src/renderer/ui/render/components/sail.tsx', 'export const Sail = () => null'],
  ])
  expect(items.map(({ title, kind, area, route }) => [title, kind, area, route])).toEqual([
    ['ui/render/components/sail', 'ui', 'common', undefined],
    ['ui/settings/locks/locks', 'page', 'settings', '/settings/canal/'],
    ['ui/shell/copilots/harbour', 'page', 'copilots', '/coast/$place'],
    ['ui/shell/gate/gate', 'route-component', 'layout', '/coast'],
  ])
  // Sorting by path puts the harbour third.
  expect(items[2]).toMatchObject({
    path: 'src/renderer/ui/shell/copilots/harbour',
    components: ['TIDES', 'Harbour', 'Quay'],
    states: ['depth', 'isLoading', 'isSmall'],
    variants: ['size:xs', 'danger'],
    text: ["Ship's log", 'Ebb', 'and flow'],
    platforms: ['mobile'],
  })
})
