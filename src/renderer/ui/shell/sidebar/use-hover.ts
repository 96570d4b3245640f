import { type RefObject, useEffect, useRef, useState } from 'react'

/** In milliseconds. Rows that pass by under the pointer while the list scrolls draw nothing new. */
const DELAY = 50

/**
 * Whether the pointer rests on an element, also when that is moved away from under it, as a row is that has just been
 * pinned: the browser then tells only the element that comes in its place.
 */
export function useHover(element: RefObject<HTMLElement | null>) {
  const [isHovered, setHovered] = useState(false)
  const timer = useRef<number>(undefined)
  const leave = () => {
    clearTimeout(timer.current)
    setHovered(false)
  }
  useEffect(() => () => clearTimeout(timer.current), [])
  useEffect(() => {
    if (!isHovered) return
    const enterAnother = ({ target }: MouseEvent) => {
      if (target instanceof Node && !element.current?.contains(target)) setHovered(false)
    }
    document.addEventListener('mouseover', enterAnother)
    return () => document.removeEventListener('mouseover', enterAnother)
  }, [isHovered, element])
  return {
    isHovered,
    onMouseOver() {
      clearTimeout(timer.current)
      timer.current = window.setTimeout(() => setHovered(true), DELAY)
    },
    onMouseLeave: leave,
  }
}
