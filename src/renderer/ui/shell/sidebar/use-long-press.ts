import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { getLogger } from '../../../platform/logging/logger'

/** In milliseconds. */
export const MOBILE_LONG_PRESS_DELAY = 550
/** A finger that moves further than this, in pixels, scrolls. */
export const MOBILE_LONG_PRESS_MOVE_TOLERANCE = 10

/** `wasLongPress` tells the click that ends the press from any other. */
export function useLongPress(onLongPress: () => void) {
  const [isPressed, setPressed] = useState(false)
  const press = useRef<{ timer?: number; x: number; y: number; wasLong: boolean }>({ x: 0, y: 0, wasLong: false })
  useEffect(() => () => clearTimeout(press.current.timer), [])

  const cancel = () => {
    clearTimeout(press.current.timer)
    setPressed(false)
  }
  const fire = () => {
    press.current.wasLong = true
    setPressed(false)
    triggerLongPressHaptic()
    onLongPress()
  }
  return {
    isPressed,
    wasLongPress: () => press.current.wasLong,
    forgetLongPress: () => {
      cancel()
      press.current.wasLong = false
    },
    handlers: {
      onPointerDown({ clientX: x, clientY: y }: PointerEvent) {
        cancel()
        press.current = { x, y, wasLong: false, timer: window.setTimeout(fire, MOBILE_LONG_PRESS_DELAY) }
        setPressed(true)
      },
      onPointerMove({ clientX, clientY }: PointerEvent) {
        const { x, y } = press.current
        if (Math.max(Math.abs(clientX - x), Math.abs(clientY - y)) > MOBILE_LONG_PRESS_MOVE_TOLERANCE) cancel()
      },
      onPointerUp: cancel,
      onPointerCancel: cancel,
      onPointerLeave: cancel,
    },
  }
}

/** Lets the finger feel that the menu is there, on devices that can. */
export function triggerLongPressHaptic(): void {
  try {
    navigator.vibrate?.(10)
  } catch (error) {
    getLogger('long-press').warn('The device does not vibrate:', error)
  }
}
