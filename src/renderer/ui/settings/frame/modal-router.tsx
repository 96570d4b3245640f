// The settings dialog has a history of its own: moving about in it leaves the page below where it is.
import { createMemoryHistory, createRootRoute, createRouter, Navigate } from '@tanstack/react-router'
import { searchOfTexts } from '../../shell/routes/search'
import { withoutQuery } from './settings-path'
import { SettingsRoot } from './settings-root'
import { createSettingsRoutes } from './settings-routes'

export const settingsModalHistory = createMemoryHistory({ initialEntries: ['/settings'] })

const rootRoute = createRootRoute({ component: SettingsRoot })

export const modalRouter = createRouter({
  routeTree: rootRoute.addChildren(createSettingsRoutes(rootRoute, '/settings')),
  history: settingsModalHistory,
  ...searchOfTexts,
  disableGlobalCatchBoundary: true, // the frame has one around the whole dialog
  defaultPreload: 'intent',
  scrollRestoration: true,
  scrollToTopSelectors: ['[data-scroll-restoration-id="settings-section"]'],
  defaultNotFoundComponent: () => <Navigate to="/settings" replace />,
})

/** Leads the dialog to a complete path, wherever people have moved in it meanwhile. */
export function showInSettingsModal(path: string): void {
  settingsModalHistory.replace(path)
}

/** A query is an errand, such as something to install, and none is run twice. */
export function forgetErrand(): void {
  const { pathname, search } = settingsModalHistory.location
  if (search) settingsModalHistory.replace(withoutQuery(pathname))
}
