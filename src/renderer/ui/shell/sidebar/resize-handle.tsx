import { useDirection } from '@mantine/core'
import { clamp } from 'es-toolkit'
import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { SIDEBAR_WIDTH_PROPERTY, useSidebarWidth } from './use-sidebar-width'

const MIN_WIDTH = 200
const MAX_WIDTH = 500
const KEY_STEP = 10

/** The sidebar's inner edge, by which its width is dragged. */
export function ResizeHandle() {
  const t = useTranslate()
  const width = useSidebarWidth()
  const setSidebarWidth = useUIStore(ui => ui.setSidebarWidth)
  const outward = useDirection().dir === 'rtl' ? -1 : 1
  const drag = useRef<{ x: number; width: number; dragged: number } | null>(null)

  const start = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    // Without the capture a framed page beside the sidebar would swallow the moves.
    event.currentTarget.setPointerCapture(event.pointerId)
    drag.current = { x: event.clientX, width, dragged: width }
  }
  const move = (event: PointerEvent) => {
    if (!drag.current) return
    const { x, width } = drag.current
    drag.current.dragged = clampWidth(width + (event.clientX - x) * outward)
    // Only the style follows the pointer: each width in the store is written to disk.
    document.documentElement.style.setProperty(SIDEBAR_WIDTH_PROPERTY, `${drag.current.dragged}px`)
  }
  const end = () => {
    if (drag.current && drag.current.dragged !== drag.current.width) setSidebarWidth(drag.current.dragged)
    drag.current = null
  }
  const pressKey = (event: KeyboardEvent) => {
    const step = { ArrowRight: KEY_STEP, ArrowLeft: -KEY_STEP }[event.key]
    if (!step) return
    event.preventDefault()
    setSidebarWidth(clampWidth(width + step * outward))
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule can't be dragged
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={t('Sidebar width')}
      aria-valuenow={width}
      aria-valuemin={MIN_WIDTH}
      aria-valuemax={MAX_WIDTH}
      tabIndex={0}
      className="sidebar-edge"
      onPointerDown={start}
      onPointerMove={move}
      onLostPointerCapture={end}
      onKeyDown={pressKey}
    />
  )
}

const clampWidth = (width: number) => clamp(width, MIN_WIDTH, MAX_WIDTH)
