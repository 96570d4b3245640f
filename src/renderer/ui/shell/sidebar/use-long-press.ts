import { type PointerEvent, type TouchEvent, useEffect, useRef, useState } from 'react'
import { getLogger } from '../../../platform/logging/logger'

/** In milliseconds. */
export const MOBILE_LONG_PRESS_DELAY = 550
/** In pixels. A finger that moves further scrolls. */
export const MOBILE_LONG_PRESS_MOVE_TOLERANCE = 10

/** Tells a held finger from a tap. After a long press `wasLong` is true until the next press, or until `cancel`. */
export function useLongPress(onLongPress: () => void) {
  const [isPressed, setPressed] = useState(false)
  const press = useRef({ timer: 0, x: 0, y: 0, wasLong: false })
  useEffect(() => () => clearTimeout(press.current.timer), [])

  const release = () => {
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
    wasLong: () => press.current.wasLong,
    cancel() {
      release()
      press.current.wasLong = false
    },
    handlers: {
      onPointerDown({ clientX: x, clientY: y }: PointerEvent) {
        release()
        press.current = { x, y, wasLong: false, timer: window.setTimeout(fire, MOBILE_LONG_PRESS_DELAY) }
        setPressed(true)
      },
      onPointerMove({ clientX, clientY }: PointerEvent) {
        const { x, y } = press.current
        if (Math.max(Math.abs(clientX - x), Math.abs(clientY - y)) > MOBILE_LONG_PRESS_MOVE_TOLERANCE) release()
      },
      onPointerUp: release,
      onPointerCancel: release,
      onPointerLeave: release,
      onTouchEnd(event: TouchEvent) {
        // Else the browser makes a click of it, and that closes what the long press has opened.
        if (press.current.wasLong) event.preventDefault()
      },
    },
  }
}

/** Lets the finger feel that it was held long enough, on devices that can. */
export function triggerLongPressHaptic(): void {
  try {
    navigator.vibrate?.(10)
  } catch (error) {
    getLogger('long-press').warn('The device does not vibrate:', error)
  }
}
