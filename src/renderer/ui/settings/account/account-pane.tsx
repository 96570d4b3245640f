import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import './account-pane.css'

/** Grows and shrinks with what it holds, so that what stands below moves along rather than jumping. */
export function AccountPane({ isLoggedIn, children }: { isLoggedIn: boolean; children: ReactNode }) {
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => {
    const { current: element } = content
    if (!element) return
    const observer = new ResizeObserver(() => setHeight(element.offsetHeight))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])

  const previous = useRef(isLoggedIn)
  useEffect(() => {
    if (previous.current === isLoggedIn) return
    previous.current = isLoggedIn
    // What had the focus has gone with the view that held it.
    if (document.activeElement === document.body) content.current?.focus()
  }, [isLoggedIn])
  return (
    <div className="account-pane" style={{ height }}>
      <div ref={content} tabIndex={-1} className="outline-none">
        {children}
      </div>
    </div>
  )
}
