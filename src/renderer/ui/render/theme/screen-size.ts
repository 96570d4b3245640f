import { useSyncExternalStore } from 'react'

/** Below the theme's "sm" step: menus and dialogs come from below, the sidebar lies over the page. */
export const useIsSmallScreen = mediaHook('(width < 640px)')

/** From the theme's "lg" step on. */
export const useIsLargeScreen = mediaHook('(width >= 1200px)')

function mediaHook(condition: string) {
  const query = window.matchMedia(condition)
  const subscribe = (changed: () => void) => {
    query.addEventListener('change', changed)
    return () => query.removeEventListener('change', changed)
  }
  return () => useSyncExternalStore(subscribe, () => query.matches)
}
