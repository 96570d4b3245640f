import { useCallback, useEffect } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { useCloseUnderDialogs } from '../../../render/components/open-dialogs'

type MenuName = 'work-mode-panel' | 'approval-status' | 'working-dir-status'

interface ActiveMenu {
  activeMenu?: MenuName
  openMenu(name: MenuName): void
  /** Leaves another one open that has taken its place. */
  closeMenu(name: MenuName): void
}

/** Of the menus of the message box at most one is open. */
export const activeMenuStore = createStore<ActiveMenu>()((set, get) => ({
  openMenu: activeMenu => set({ activeMenu }),
  closeMenu(name) {
    if (get().activeMenu === name) set({ activeMenu: undefined })
  },
}))

/** One of them, for as long as its control is there. */
export function useInputMenu(name: MenuName) {
  const opened = useStore(activeMenuStore, ({ activeMenu }) => activeMenu === name)
  const open = useCallback(() => activeMenuStore.getState().openMenu(name), [name])
  const close = useCallback(() => activeMenuStore.getState().closeMenu(name), [name])
  useCloseUnderDialogs(opened, close)
  useEffect(() => close, [close])
  return { opened, open, close }
}
