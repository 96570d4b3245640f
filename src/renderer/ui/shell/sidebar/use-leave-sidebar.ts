import { useUIStore } from '../../../platform/ui-state/ui-store'
import { useIsSmallScreen } from '../../render/theme/screen-size'

/** For whatever leads somewhere else: on a small screen the sidebar lies over that and closes. */
export function useLeaveSidebar(): () => void {
  const isSmall = useIsSmallScreen()
  const setShowSidebar = useUIStore(ui => ui.setShowSidebar)
  return () => {
    if (isSmall) setShowSidebar(false)
  }
}
