/*
 * Draws the button that shows or hides the sidebar, reading and writing the flag in the UI store
 * that other views can share. On a wide screen it exists only while the sidebar is hidden, so
 * there a click can only open it.
 */
import { ActionIcon } from '@mantine/core'
import { IconLayoutSidebarLeftExpand, IconMenu2 } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { useNeedRoomForWinControls } from '../../../platform/ui-state/window-state'
import { AppTooltip } from '../components/app-tooltip'
import { useIsSmallScreen } from '../theme/screen-size'

/** Stands at the start of a title bar while the sidebar is away, and always on a small screen. */
export function SidebarToggle() {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const isSidebarShown = useUIStore(ui => ui.showSidebar)
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  const { needRoomForMacWindowControls } = useNeedRoomForWinControls()
  // Has to stay below the hooks: React needs the same hooks in the same order on every drawing,
  // also when nothing is shown.
  if (isSidebarShown && !isSmall) return null
  // The margin keeps the button clear of the Mac window's own controls where these need room.
  return (
    <div data-controls className={needRoomForMacWindowControls ? 'ms-17' : undefined}>
      <AppTooltip label={t('Expand')} position="bottom-start">
        <ActionIcon
          aria-label={t('Expand')}
          aria-expanded={isSidebarShown}
          onClick={() => setShowSidebar(!isSidebarShown)}
        >
          {isSmall ? <IconMenu2 size={20} /> : <IconLayoutSidebarLeftExpand size={20} className="rtl:-scale-x-100" />}
        </ActionIcon>
      </AppTooltip>
    </div>
  )
}
