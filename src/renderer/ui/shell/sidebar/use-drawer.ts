import { useFocusReturn, useFocusTrap } from '@mantine/hooks'
import { type RefCallback, useEffect } from 'react'
import { useIsTopDialog } from '../../render/components/open-dialogs'

/** Keeps the focus in the drawer while it lies over the page, and lets Escape close it. Put the answer on its element. */
export function useDrawer(isOpen: boolean, close: () => void): RefCallback<HTMLElement> {
  const isTop = useIsTopDialog(isOpen)
  useFocusReturn({ opened: isOpen })
  useEffect(() => {
    if (!isTop) return
    const pressKey = (event: KeyboardEvent) => {
      // A menu over it, or a row that is being moved, has used the key.
      const isMeant = event.target instanceof Element && !event.target.closest('[role="menu"]')
      if (event.key === 'Escape' && !event.defaultPrevented && isMeant) close()
    }
    window.addEventListener('keydown', pressKey)
    return () => window.removeEventListener('keydown', pressKey)
  }, [isTop, close])
  return useFocusTrap(isOpen)
}
