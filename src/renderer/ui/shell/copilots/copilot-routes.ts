/*
 * Builds the routes under /copilots: a frame that stays around the pages, and four children that
 * render in its outlet. Each component is loaded lazily, when its route needs it.
 */
import { type AnyRoute, createRoute, lazyRouteComponent } from '@tanstack/react-router'
import { readText } from '../../settings/frame/search'

/**
 * Three children take their component from this one module.
 */
const loadPages = () => import('./copilot-pages')

/** The pages about copilots, in the frame that they share. */
export function createCopilotsRoute(parent: AnyRoute): AnyRoute {
  const frame: AnyRoute = createRoute({
    getParentRoute: () => parent,
    path: '/copilots',
    component: lazyRouteComponent(() => import('./copilots-frame'), 'CopilotsFrame'),
  })
  // The children hang below the frame, so their paths are relative to it: 'my' answers to
  // /copilots/my.
  const getParentRoute = () => frame
  return frame.addChildren([
    createRoute({ getParentRoute, path: '/', component: lazyRouteComponent(loadPages, 'CopilotsOverview') }),
    createRoute({
      getParentRoute,
      path: 'featured',
      component: lazyRouteComponent(() => import('./featured-copilots'), 'FeaturedCopilots'),
    }),
    createRoute({ getParentRoute, path: 'my', component: lazyRouteComponent(loadPages, 'MyCopilots') }),
    createRoute({
      getParentRoute,
      path: 'search',
      component: lazyRouteComponent(loadPages, 'CopilotSearch'),
      // The address can hold anything under q, so it passes through readText before CopilotSearch
      // reads it.
      validateSearch: ({ q }) => ({ q: readText(q) }),
    }),
  ])
}
