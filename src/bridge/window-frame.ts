// Where the system draws no frame, the page's title bar moves the window and its edges resize it.
import type { Edge } from '../shared/channels/frame-channels'
import type { Connection } from './connection'

interface Drag {
  /** Where the window has yet to go: only the latest place counts. */
  pointer: { x: number; y: number } | null
}

const CONTROLS = '[data-controls], button, a, input, textarea, select, [contenteditable], [role="button"]'

export function replaceFrame({ invoke, on }: Connection): void {
  const edges = drawEdges()
  on('frame:mode', mode => {
    edges.hidden = mode !== 'normal'
  })

  let drag: Drag | null = null
  /** The window follows as fast as it can, and a little longer than the pointer is down: another drag may have begun. */
  async function follow(followed: Drag, edge: Edge | '', start: PointerEvent) {
    await invoke('frame:grab', edge, start.screenX, start.screenY)
    while (followed === drag || followed.pointer) {
      const target = followed.pointer
      followed.pointer = null
      if (target) await invoke('frame:drag', target.x, target.y)
      else await new Promise(requestAnimationFrame)
    }
  }

  addEventListener(
    'pointerdown',
    event => {
      const edge = edgeOf(event)
      if (event.button !== 0 || drag || (edge === undefined && !onTitleBar(event))) return
      drag = { pointer: null }
      void follow(drag, edge ?? '', event)
    },
    true,
  )
  addEventListener(
    'pointermove',
    event => {
      if (!drag) return
      document.documentElement.setPointerCapture(event.pointerId) // framed pages would take the rest of the way
      drag.pointer = { x: event.screenX, y: event.screenY }
    },
    true,
  )
  for (const event of ['pointerup', 'pointercancel']) {
    addEventListener(
      event,
      () => {
        drag = null
      },
      true,
    )
  }
  // Dragging selects no text, and a field keeps its cursor.
  addEventListener('mousedown', event => {
    if (drag) event.preventDefault()
  })
  addEventListener('dblclick', event => {
    if (onTitleBar(event)) void invoke('frame:toggle-maximized')
  })
}

function onTitleBar({ target }: Event): boolean {
  return target instanceof Element && target.closest('[data-titlebar]') !== null && target.closest(CONTROLS) === null
}

const EDGES: Record<Edge, string> = {
  n: 'top:0; left:8px; right:8px; height:4px; cursor:n-resize',
  e: 'right:0; top:8px; bottom:8px; width:4px; cursor:e-resize',
  s: 'bottom:0; left:8px; right:8px; height:4px; cursor:s-resize',
  w: 'left:0; top:8px; bottom:8px; width:4px; cursor:w-resize',
  ne: 'top:0; right:0; width:8px; height:8px; cursor:ne-resize',
  se: 'bottom:0; right:0; width:8px; height:8px; cursor:se-resize',
  sw: 'bottom:0; left:0; width:8px; height:8px; cursor:sw-resize',
  nw: 'top:0; left:0; width:8px; height:8px; cursor:nw-resize',
}

/** Thin strips along the window's edges, above everything in the page. */
function drawEdges(): HTMLElement {
  const frame = document.createElement('div')
  for (const [edge, style] of Object.entries(EDGES)) {
    const strip = document.createElement('div')
    strip.dataset.edge = edge
    strip.style.cssText = `position:fixed; z-index:2147483647; touch-action:none; ${style}`
    frame.append(strip)
  }
  document.documentElement.append(frame)
  return frame
}

function edgeOf({ target }: Event): Edge | undefined {
  const edge = target instanceof HTMLElement ? target.dataset.edge : undefined
  return edge !== undefined && edge in EDGES ? (edge as Edge) : undefined
}
