/*
 * Lays out the window: the sidebar, the card that holds the current route, and the dialogs,
 * pictures and notices over them. The root also starts the hooks that last as long as it does,
 * such as opening the last chat and guarding against double clicks. Page and settings have error
 * boundaries of their own, so a failure in one leaves the other and the sidebar in use. Some facts
 * are passed to the styles as data attributes, on the page's frame and on the document element.
 */
import { Outlet, useLocation } from '@tanstack/react-router'
import { useEffect, useLayoutEffect } from 'react'
import { getOS } from '../../../platform/desktop/operating-system'
import { platform } from '../../../platform/desktop/platform'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { focusMessageInputIfLost } from '../../../platform/ui-state/message-input'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { DefaultErrorFallback } from '../../render/frame/default-error-fallback'
import { ErrorBoundary, type ErrorFallbackProps } from '../../render/frame/error-boundary'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { SettingsModal } from '../../settings/frame/settings-modal'
import { BackgroundImageOverlay } from '../background/background-image-overlay'
import { useHasBackgroundImage } from '../background/use-background-picture'
import { useScreenChange } from '../screen/use-screen-change'
import { SearchDialog } from '../search/search-dialog'
import { Sidebar } from '../sidebar/sidebar'
import { DesktopDownloadReminder } from './desktop-download-reminder'
import { guardDoubleClicks } from './double-clicks'
import { ExitFullscreenButton } from './exit-fullscreen-button'
import './frame.css'
import { Page } from '../../render/frame/page'
import { PictureViewer } from '../../render/picture-viewer/picture-viewer'
import { usePublishedSidebarWidth } from '../sidebar/use-sidebar-width'
import { DbSchemaGuardDialog } from '../updates/db-schema-guard-dialog'
import { RemoteDialogWindow } from './remote-dialog-window'
import { SettingsModalErrorFallback } from './settings-modal-error-fallback'
import { Toasts } from './toasts'
import { useOpening } from './use-opening'

/** The sidebar, the page beside it, and what lies over every page. */
export function Root() {
  useScreenChange()
  useOpening()
  usePublishedSidebarWidth()
  useRoomForMacControls()
  // The guard returns the function that removes its listeners, and React calls that as the
  // effect's cleanup. The empty list keeps it from being put up again with each drawing.
  useEffect(guardDoubleClicks, [])
  const isSidebarShown = useUIStore(ui => ui.showSidebar)
  useFocusAfterSidebar(isSidebarShown)
  // Only a setting that is missing counts as true; a false that somebody chose stays false.
  const spellCheck = useSettingsStore(settings => settings.spellCheck ?? true)
  const hasPicture = useHasBackgroundImage()
  // Selecting the path alone keeps changes of the search part from drawing the root again. The
  // path is also the reset key of the page's boundary, so going from a failed page to another one
  // clears the failure.
  const path = useLocation({ select: location => location.pathname })
  // The strip for leaving fullscreen is drawn only on desktop under Windows and Linux, the
  // download reminder only elsewhere than on desktop. Without a picture the attribute is left out
  // altogether, because undefined, unlike false, makes React omit it.
  return (
    <div spellCheck={spellCheck} className="relative isolate h-full overflow-hidden bg-background-frame">
      {platform.isDesktopLike && ['Windows', 'Linux'].includes(getOS()) && <ExitFullscreenButton />}
      <BackgroundImageOverlay />
      <Sidebar />
      <div
        className="frame-page"
        data-sidebar={isSidebarShown ? 'open' : 'closed'}
        data-picture={hasPicture || undefined}
      >
        <div data-titlebar className="h-2 shrink-0 max-sm:hidden" />
        {!platform.isDesktopLike && <DesktopDownloadReminder />}
        <main className="frame-card">
          <ErrorBoundary name="main" resetKey={path} fallback={FailedPage}>
            <Outlet />
          </ErrorBoundary>
        </main>
      </div>
      <PictureViewer />
      <RemoteDialogWindow />
      <Toasts />
      <ErrorBoundary name="settings-modal" fallback={SettingsModalErrorFallback}>
        <SettingsModal />
      </ErrorBoundary>
      <SearchDialog />
      <DbSchemaGuardDialog />
    </div>
  )
}

/** With its title bar, so that the window can still be moved and closed. */
function FailedPage(failure: ErrorFallbackProps) {
  // Drawn inside the card in place of the route, so the sidebar and the dialogs around it go on
  // working.
  return (
    <Page>
      <DefaultErrorFallback {...failure} />
    </Page>
  )
}

/** The button that opens or closes the sidebar goes away with the click; people write on where they were. */
function useFocusAfterSidebar(isSidebarShown: boolean): void {
  // A small screen is left out, so opening or closing the sidebar there does not move the focus.
  // The effect also runs at the first drawing and when the screen changes between small and large.
  const isSmall = useIsSmallScreen()
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the sidebar has come or gone
  useEffect(() => {
    if (!isSmall) focusMessageInputIfLost()
  }, [isSidebarShown, isSmall])
}

function useRoomForMacControls(): void {
  const { needRoomForMacWindowControls } = useNeedRoomForWinControls()
  // Runs before the browser paints, so the page doesn't appear first without the room and then
  // jump.
  useLayoutEffect(() => {
    const { dataset } = document.documentElement
    // The attribute is there only while room is needed. It is deleted rather than set to "false",
    // which a selector for its mere presence would still match.
    if (needRoomForMacWindowControls) dataset.needRoomForMacControls = 'true'
    else delete dataset.needRoomForMacControls
  }, [needRoomForMacWindowControls])
}
