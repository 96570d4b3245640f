import { type RefObject, useEffect, useState } from 'react'

/**
 * Whether the pointer is over an element, also when that is moved away from under it, as a row is that has just been
 * pinned. The browser then tells only the element that comes in its place.
 */
export function useHover(element: RefObject<HTMLElement | null>) {
  const [isHovered, setHovered] = useState(false)
  useEffect(() => {
    if (!isHovered) return
    const enterAnother = ({ target }: MouseEvent) => {
      if (target instanceof Node && !element.current?.contains(target)) setHovered(false)
    }
    document.addEventListener('mouseover', enterAnother)
    return () => document.removeEventListener('mouseover', enterAnother)
  }, [isHovered, element])
  return { isHovered, onMouseOver: () => setHovered(true), onMouseLeave: () => setHovered(false) }
}
