import { useMantineTheme } from '@mantine/core'
import { useLayoutEffect, useSyncExternalStore } from 'react'
import { useUIStore } from '../../../platform/ui-state/ui-store'

/**
 * What the sidebar is as wide as, and the page leaves free beside it. Whoever drags the sidebar's edge changes this
 * property of the document's root, and stores the width in the UI store when the edge is let go.
 */
export const SIDEBAR_WIDTH_PROPERTY = '--parlane-sidebar-width'

const DEFAULT_WIDTHS = [
  { width: 280, window: window.matchMedia('(width >= 1536px)') },
  { width: 240, window: window.matchMedia('(width >= 1200px)') },
  { width: 220, window: window.matchMedia('(width >= 900px)') },
  { width: 200, window: window.matchMedia('(width >= 640px)') },
]
const SMALL_SCREEN_WIDTH = 240

/** In pixels: what people chose, or what suits the window. */
export function useSidebarWidth(): number {
  const { scale = 1 } = useMantineTheme()
  const chosen = useUIStore(ui => ui.sidebarWidth)
  const suitable = useSyncExternalStore(subscribe, getDefaultWidth)
  return chosen ?? suitable * scale
}

export function usePublishedSidebarWidth(): void {
  const width = useSidebarWidth()
  useLayoutEffect(() => document.documentElement.style.setProperty(SIDEBAR_WIDTH_PROPERTY, `${width}px`), [width])
}

function getDefaultWidth(): number {
  return DEFAULT_WIDTHS.find(({ window }) => window.matches)?.width ?? SMALL_SCREEN_WIDTH
}

function subscribe(changed: () => void): () => void {
  for (const { window } of DEFAULT_WIDTHS) window.addEventListener('change', changed)
  return () => {
    for (const { window } of DEFAULT_WIDTHS) window.removeEventListener('change', changed)
  }
}
