import { useCallback } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { ResizeHandle } from './resize-handle'
import { SessionList } from './session-list'
import './sidebar.css'
import { SidebarFooter } from './sidebar-footer'
import { SidebarHeader } from './sidebar-header'
import { useDrawer } from './use-drawer'

/**
 * The way to all chats and to everything else: a column beside the page, on a small screen a drawer over it. It stays
 * mounted while it is closed, so that it opens at once and where people left it.
 */
export function Sidebar() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isOpen = useUIStore(ui => ui.showSidebar)
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  const { needRoomForMacWindowControls } = useNeedRoomForWinControls()
  const close = useCallback(() => setShowSidebar(false), [setShowSidebar])
  const drawer = useDrawer(isSmall && isOpen, close)
  return (
    <>
      {/* biome-ignore lint/a11y: Escape and a button do the same */}
      <div className="sidebar-veil" data-open={isOpen} onClick={close} />
      <nav
        ref={drawer}
        aria-label={t('Chats')}
        data-testid={TestId.sidebar.root}
        data-open={isOpen}
        inert={!isOpen}
        className="sidebar"
      >
        {needRoomForMacWindowControls && <div data-titlebar className="h-11 shrink-0" />}
        <SidebarHeader />
        <SessionList />
        <SidebarFooter />
        {!isSmall && <ResizeHandle />}
      </nav>
    </>
  )
}
