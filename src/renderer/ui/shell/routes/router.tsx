// Every screen and the path that leads to it.
import {
  createHashHistory,
  createRootRoute,
  createRoute,
  createRouter,
  lazyRouteComponent,
  Navigate,
  type NavigateOptions,
} from '@tanstack/react-router'
import { registerNavigation } from '../../../platform/ui-state/navigation'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { GeneralSettings } from '../../settings/general/general-settings'
import { RootRouteComponent } from '../frame/root-route-component'
import { getSettingsSearchParam } from './settings-search'

const rootRoute = createRootRoute({
  component: RootRouteComponent,
  validateSearch: search => ({ settings: getSettingsSearchParam(search) }),
})

// biome-ignore lint/style/noRestrictedImports: stands in until the chat screen and the home page are there
const PlainChat = lazyRouteComponent(() => import('../../../dev/plain-chat'), 'PlainChat')

const screens = [
  createRoute({ getParentRoute: () => rootRoute, path: '/', component: PlainChat }),
  createRoute({ getParentRoute: () => rootRoute, path: '/session/$sessionId', component: PlainChat }),
  createRoute({ getParentRoute: () => rootRoute, path: '/settings/general', component: GeneralSettings }),
]

export const router = createRouter({
  routeTree: rootRoute.addChildren(screens),
  history: createHashHistory(),
  search: { strict: true },
  defaultNotFoundComponent: () => <Navigate to="/" replace />,
})

/** Goes to a path that is put together at run time, such as that of a chat. */
export function navigateToDynamicPath(target: Pick<NavigateOptions, 'to' | 'search' | 'mask' | 'replace'>): void {
  void router.navigate(target)
}

registerNavigation((to, options) => navigateToDynamicPath({ to, ...options }))
registerSettingsNavigation(() => navigateToDynamicPath({ to: '/settings/general' }))
