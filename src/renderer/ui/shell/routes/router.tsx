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
import { withTimeout } from 'es-toolkit'
import { areDevPagesEnabled } from '../../../dev/dev-tools-config'
import { loadModels } from '../../../models/dependencies/create-model'
import { modelRegistry } from '../../../models/registry/current-registry'
import { rendererApplication } from '../../../platform/application'
import { registerNavigation } from '../../../platform/ui-state/navigation'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { HomePage } from '../../chat/home/home-page'
import { createDevRoute } from '../../dev/dev-routes'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { registerChatSettings } from '../../settings/chat/register-chat-settings'
import { openSettings } from '../../settings/frame/open-settings'
import { getSettingsSearchParam, readText, searchOfTexts } from '../../settings/frame/search'
import { preloadSettings } from '../../settings/frame/sections'
import { SettingsPage } from '../../settings/frame/settings-page'
import { createSettingsRoutes } from '../../settings/frame/settings-routes'
import { registerConfigModal } from '../../settings/mcp/register-config-modal'
import { createCopilotsRoute } from '../copilots/copilot-routes'
import { registerCopilotSettings } from '../copilots/register-copilot-settings'
import { RootRouteComponent } from '../frame/root-route-component'
import { registerWelcome } from '../welcome/register-welcome'

// What the address says behind "?" reaches a screen only where a route names it.
const rootRoute = createRootRoute({
  component: RootRouteComponent,
  validateSearch: search => ({ settings: getSettingsSearchParam(search) }),
})
const getParentRoute = () => rootRoute

const ChatPage = lazyRouteComponent(() => import('../../chat/page/chat-page'), 'ChatPage')

const homeRoute = createRoute({
  getParentRoute,
  path: '/',
  component: HomePage,
  validateSearch: ({ copilotId, copilot }) => ({ copilotId: readText(copilotId), copilot: readText(copilot) }),
})

const sessionRoute = createRoute({
  getParentRoute,
  path: '/session/$sessionId',
  beforeLoad: ({ params, abortController }) => stayOnHomePage(params.sessionId, abortController.signal),
  component: ChatPage,
})

const aboutRoute = createRoute({
  getParentRoute,
  path: '/about',
  component: lazyRouteComponent(() => import('../about/about-page'), 'AboutPage'),
})

const guideRoute = createRoute({
  getParentRoute,
  path: '/guide',
  component: lazyRouteComponent(() => import('../about/guide-page'), 'GuidePage'),
})

const imageCreatorRoute = createRoute({
  getParentRoute,
  path: '/image-creator',
  component: lazyRouteComponent(() => import('../image-creator/image-creator-page'), 'ImageCreatorPage'),
})

const settingsRoute = createRoute({ getParentRoute, path: '/settings', component: SettingsPage })

export const router = createRouter({
  routeTree: rootRoute.addChildren([
    homeRoute,
    sessionRoute,
    aboutRoute,
    guideRoute,
    imageCreatorRoute,
    createCopilotsRoute(rootRoute),
    ...(areDevPagesEnabled ? [createDevRoute(rootRoute)] : []),
    settingsRoute.addChildren(createSettingsRoutes(settingsRoute)),
  ]),
  history: createHashHistory(),
  search: { strict: true },
  ...searchOfTexts,
  defaultNotFoundComponent: () => <Navigate to="/" replace />,
})

const LONGEST_STAY_MILLISECONDS = 1000

/** Until the chat is read, which would come up empty. After a while its own page tells that it is on its way. */
async function stayOnHomePage(sessionId: string, left: AbortSignal): Promise<void> {
  if (router.state.resolvedLocation?.pathname !== '/' || sessionStartupRecovery.getLoadTarget(sessionId) === null)
    return
  sessionStartupRecovery.begin(sessionId)
  left.addEventListener('abort', () => sessionStartupRecovery.abandon(sessionId), { once: true })
  const read = () => rendererApplication.sessionQueryBridge.getSession(sessionId)
  await withTimeout(read, LONGEST_STAY_MILLISECONDS).catch(() => {}) // That page also tells what went wrong.
}

/** Goes to a path that is put together at run time, such as that of a chat. */
export function navigateToDynamicPath(target: Pick<NavigateOptions, 'to' | 'search' | 'mask' | 'replace'>): void {
  void router.navigate(target)
}

// People go on to a chat from the first screen: its page is there before they ask for it, and so is all that follows.
const stopWaiting = router.subscribe('onRendered', () => {
  stopWaiting()
  requestIdleCallback(async () => {
    await ChatPage.preload?.()
    // The first message needs them. Should they not load now, its reply tells why.
    requestIdleCallback(() => loadModels().catch(() => {}))
    requestIdleCallback(() => modelRegistry.prefetchModelRegistry().catch(() => {}))
    void preloadSettings()
  })
})

registerNavigation(
  (to, options) => navigateToDynamicPath({ to, ...options }),
  () => router.latestLocation.pathname,
)
registerSettingsNavigation(path => openSettings(router, path))
registerSharedDialogs()
registerChatSettings()
registerConfigModal()
registerCopilotSettings()
registerWelcome()
