import type { Edge } from '../../../shared/channels/frame-channels'
import type { Display, Rect } from './shell'

export interface Drag {
  /** The window as it was when the pointer went down. */
  start: Rect
  /** The edge that is dragged; "" moves the whole window. */
  edge: Edge | ''
  pointer: { x: number; y: number }
}

/** A click that trembles does not yet drag a maximised window off its place. */
export function isMoved({ pointer }: Drag, x: number, y: number): boolean {
  return Math.hypot(x - pointer.x, y - pointer.y) > 8
}

/** Where a window that was maximised gets its normal size: with the pointer at the same part of its title bar. */
export function placeUnder(pointer: Drag['pointer'], normal: Rect, displays: Display[]): Rect {
  const area = displays.map(display => display.workArea).find(area => contains(area, pointer))
  if (!area) return normal
  const part = (pointer.x - area.x) / area.width
  return { ...normal, x: Math.round(pointer.x - part * normal.width), y: area.y }
}

function contains(area: Rect, { x, y }: Drag['pointer']): boolean {
  return x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height
}

/** Place and size of a window whose title bar or edge has been dragged to a point. */
export function dragTo(drag: Drag, x: number, y: number, minimum: { width: number; height: number }): Rect {
  const { start, edge, pointer } = drag
  const right = x - pointer.x
  const down = y - pointer.y
  if (!edge) return { ...start, x: start.x + right, y: start.y + down }

  const wider = edge.includes('e') ? right : edge.includes('w') ? -right : 0
  const higher = edge.includes('s') ? down : edge.includes('n') ? -down : 0
  const width = Math.max(start.width + wider, minimum.width)
  const height = Math.max(start.height + higher, minimum.height)
  return {
    x: edge.includes('w') ? start.x + start.width - width : start.x,
    y: edge.includes('n') ? start.y + start.height - height : start.y,
    width,
    height,
  }
}
