import { type AnyRoute, createRoute, lazyRouteComponent } from '@tanstack/react-router'
import { devPages } from './dev-pages'

/** Only for builds that let developers in, see `dev/dev-tools-config.ts`. */
export function createDevRoute(parent: AnyRoute): AnyRoute {
  const layout: AnyRoute = createRoute({
    getParentRoute: () => parent,
    path: '/dev',
    component: lazyRouteComponent(() => import('./dev-layout'), 'DevLayout'),
  })
  const getParentRoute = () => layout
  return layout.addChildren([
    createRoute({
      getParentRoute,
      path: '/',
      component: lazyRouteComponent(() => import('./dev-index-page'), 'DevIndexPage'),
    }),
    ...devPages.map(({ path, load }) =>
      createRoute({
        getParentRoute,
        path: path.slice('/dev'.length),
        component: lazyRouteComponent(async () => ({ default: await load() })),
      }),
    ),
  ])
}
