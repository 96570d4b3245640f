import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { ModelDetailCard } from './model-detail-card'
import type { ModelOption } from './model-options'

interface HoveredModel {
  option: ModelOption
  row: HTMLElement
}

const WIDTH = 328
const GAP = 8
const EDGE = 12
/** Long enough to move the pointer from the row to its card, in milliseconds. */
const PATIENCE = 120

export function useHoverCard() {
  const [model, setModel] = useState<HoveredModel | null>(null)
  const closing = useRef<number>(undefined)
  const stay = useCallback(() => clearTimeout(closing.current), [])
  const show = useCallback(
    (next: HoveredModel) => {
      stay()
      setModel(next)
    },
    [stay],
  )
  const hide = useCallback(() => setModel(null), [])
  const hideSoon = useCallback(() => {
    stay()
    closing.current = window.setTimeout(hide, PATIENCE)
  }, [stay, hide])
  useEffect(() => stay, [stay])
  return { model, show, stay, hide, hideSoon }
}

interface HoverCardProps extends HoveredModel {
  panel: RefObject<HTMLElement | null>
  onEnter: () => void
  onLeave: () => void
  /** The row is no longer listed. */
  onGone: () => void
}

/** Stands beside the row under the pointer, inside the window. */
export function HoverCard({ option, row, panel, onEnter, onLeave, onGone }: HoverCardProps) {
  const card = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { current: element } = card
    const { current: parent } = panel
    if (!element || !parent) return
    if (!row.isConnected) return onGone()
    const [at, origin, height] = [row.getBoundingClientRect(), parent.getBoundingClientRect(), element.offsetHeight]
    const { x, y } = placeBeside(at, height, { width: innerWidth, height: innerHeight })
    element.style.translate = `${x - origin.left}px ${y - origin.top}px`
  })
  return (
    <div
      ref={card}
      onPointerEnter={onEnter}
      onPointerLeave={onLeave}
      className="absolute left-0 top-0 rounded-[0.75rem] border border-line bg-background-raised p-4 shadow-md transition-opacity duration-100 starting:opacity-0"
      style={{ width: WIDTH }}
    >
      <ModelDetailCard option={option} />
    </div>
  )
}

/** To the right of the row where there is room, and as high as the row as far as the window lets it. */
export function placeBeside(
  row: Pick<DOMRect, 'left' | 'right' | 'top' | 'height'>,
  height: number,
  window: { width: number; height: number },
): { x: number; y: number } {
  const right = row.right + GAP
  const x = right + WIDTH + EDGE <= window.width ? right : Math.max(GAP, row.left - WIDTH - GAP)
  const middle = row.top + row.height / 2 - height / 2
  const isTooHigh = height + 2 * EDGE > window.height
  return { x, y: isTooHigh ? middle : Math.min(Math.max(middle, EDGE), window.height - EDGE - height) }
}
