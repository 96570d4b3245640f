import { isEqual } from 'es-toolkit'
import { useEffect, useRef, useState } from 'react'
import { type Look, paintPicture } from './paint-picture'

/** The page has come to rest by then: the sidebar takes a moment to open. */
const REST_MILLISECONDS = 250

/**
 * The address of the picture as it is painted for this window, of whatever can be read. Null for one that can't, as some
 * services show theirs to nobody's scripts.
 */
export function usePaintedPicture(address: string | undefined, look: Look): string | null | undefined {
  const [painted, setPainted] = useState<string | null>()
  const lastLook = useRef(look)
  if (!isEqual(lastLook.current, look)) lastLook.current = look
  const current = lastLook.current

  useEffect(() => {
    const page = document.querySelector('main')
    if (!address || !page) {
      setPainted(undefined)
      return undefined
    }
    const leaving = new AbortController()
    let waiting: ReturnType<typeof setTimeout> | undefined
    let made: string | undefined
    const reading = fetch(address, { signal: leaving.signal }).then(answer => answer.blob())
    const paint = async () => {
      try {
        const blob = await paintPicture(await reading, current, page.getBoundingClientRect(), leaving.signal)
        leaving.signal.throwIfAborted()
        const before = made
        made = URL.createObjectURL(blob)
        setPainted(made)
        if (before) URL.revokeObjectURL(before)
      } catch {
        if (!leaving.signal.aborted) setPainted(null)
      }
    }
    // Reports at once, too.
    const observer = new ResizeObserver(() => {
      clearTimeout(waiting)
      if (made) waiting = setTimeout(paint, REST_MILLISECONDS)
      else void paint()
    })
    observer.observe(page)
    return () => {
      leaving.abort()
      observer.disconnect()
      clearTimeout(waiting)
      if (made) URL.revokeObjectURL(made)
    }
  }, [address, current])
  return painted
}
