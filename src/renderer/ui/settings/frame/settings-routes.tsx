import { type AnyRoute, createRoute, Navigate } from '@tanstack/react-router'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { ITEMS, ParlaneAIAccountPage } from './sections'

/**
 * The pages of the settings below a route. Page and dialog have a router each, and a route belongs to one of them, so
 * each gets its own.
 */
export function createSettingsRoutes(parent: AnyRoute, prefix = ''): AnyRoute[] {
  const getParentRoute = () => parent
  const sections = ITEMS.map(({ key, page, nested = {} }) => {
    const section: AnyRoute = createRoute({ getParentRoute, path: `${prefix}/${key}`, component: page })
    const pages = Object.entries(nested).map(([path, component]) =>
      createRoute({ getParentRoute: () => section, path, component }),
    )
    return pages.length ? section.addChildren(pages) : section
  })
  return [
    createRoute({ getParentRoute, path: `${prefix}/`, component: SettingsIndex }),
    // No section of the list: notices lead there.
    createRoute({ getParentRoute, path: `${prefix}/parlane-ai`, component: ParlaneAIAccountPage }),
    ...sections,
  ]
}

/** On a small screen the list of sections is a page of its own; beside it there is always a section. */
function SettingsIndex() {
  return useIsSmallScreen() ? null : <Navigate to="/settings/provider" replace />
}
