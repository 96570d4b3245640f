import { useEffect } from 'react'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { useIsSmallScreen } from '../../render/theme/screen-size'

/** Hides the sidebar when the window becomes small, and shows it again when it grows. */
export function useScreenChange(): void {
  const isSmall = useIsSmallScreen()
  useEffect(() => uiStore.getState().setShowSidebar(!isSmall), [isSmall])
}
