import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import './account-pane.css'

/** Grows and shrinks with what it holds, so that what stands below moves along rather than jumping. */
export function AccountPane({ children }: { children: ReactNode }) {
  const content = useRef<HTMLDivElement>(null)
  const [height, setHeight] = useState<number>()
  useLayoutEffect(() => {
    const { current: element } = content
    if (!element) return
    const observer = new ResizeObserver(() => setHeight(element.offsetHeight))
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return (
    <div className="account-pane" style={{ height }}>
      <div ref={content}>{children}</div>
    </div>
  )
}
