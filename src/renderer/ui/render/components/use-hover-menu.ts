import type { MenuProps } from '@mantine/core'
import { useState } from 'react'
import { useIsSmallScreen } from '../theme/screen-size'

/**
 * For a menu that opens under a resting pointer, too. Only a press, by mouse or by keyboard, takes the focus into it:
 * whoever writes while the pointer lies there writes on.
 */
export function useHoverMenu() {
  const isSmall = useIsSmallScreen()
  const [isPressed, setPressed] = useState(false)
  const menu: MenuProps = {
    trigger: isSmall ? 'click' : 'click-hover',
    openDelay: 100,
    closeDelay: 100,
    trapFocus: isPressed,
    returnFocus: isPressed,
    onClose: () => setPressed(false),
  }
  return { menu, target: { onClick: () => setPressed(true) } }
}
