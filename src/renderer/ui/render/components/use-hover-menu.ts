import type { MenuProps } from '@mantine/core'
import { useRef, useState } from 'react'
import { useIsSmallScreen } from '../theme/screen-size'

/**
 * For a menu that opens under a resting pointer, too. Only a press, by mouse or by keyboard, takes the focus into it:
 * whoever writes while the pointer lies there writes on.
 */
export function useHoverMenu() {
  const isSmall = useIsSmallScreen()
  const [isPressed, setPressed] = useState(false)
  const [opened, setOpened] = useState(false)
  // A pointer that has just come into the menu asks for it once more, which may arrive after a choice has closed it.
  const isAskedFor = useRef(false)
  const ask = () => {
    isAskedFor.current = true
  }
  const menu: MenuProps = {
    trigger: isSmall ? 'click' : 'click-hover',
    openDelay: 100,
    closeDelay: 100,
    opened,
    onChange(opens) {
      if (opens && !isAskedFor.current) return
      isAskedFor.current = opens
      setOpened(opens)
    },
    trapFocus: isPressed,
    returnFocus: isPressed,
    onClose: () => setPressed(false),
  }
  const press = () => {
    ask()
    setPressed(true)
  }
  return { menu, target: { onClick: press, onMouseEnter: ask } }
}
