// The measures of the rail, in pixels. Its markers stand one below the other, each in a row of the same height.
export const ITEM_HEIGHT = 12
const BASE_LINE_WIDTH = 6
const MAX_LINE_WIDTH = 24
/** How far around the pointer lines are wider. */
const HOVER_DISTANCE = 60
const HOVER_FALLOFF_POWER = 2
/** The middle of the preview stays as far within the rail. */
const PREVIEW_MARGIN = 28
const WINDOW_OVERSCAN_ITEMS = 8
/** Until the rail is measured. */
const DEFAULT_VIEWPORT_HEIGHT = 360

/** The markers that are drawn: those in view, and a few on each side. `end` is the first one that is not. */
export function getMinimapRenderRange(count: number, scrollTop: number, viewportHeight: number) {
  const height = viewportHeight > 0 ? viewportHeight : DEFAULT_VIEWPORT_HEIGHT
  const first = Math.max(0, Math.floor(scrollTop / ITEM_HEIGHT))
  const visible = Math.max(1, Math.ceil(height / ITEM_HEIGHT))
  return {
    start: Math.min(count, Math.max(0, first - WINDOW_OVERSCAN_ITEMS)),
    end: Math.min(count, first + visible + WINDOW_OVERSCAN_ITEMS),
  }
}

export function getMarkerCentre(index: number): number {
  return index * ITEM_HEIGHT + ITEM_HEIGHT / 2
}

/** A marker is the wider the closer it is to what people point at. */
export function getLineWidth(index: number, pointedAt: number | undefined): number {
  if (pointedAt === undefined) return BASE_LINE_WIDTH
  const closeness = Math.max(0, 1 - Math.abs(getMarkerCentre(index) - pointedAt) / HOVER_DISTANCE)
  return BASE_LINE_WIDTH + smoothstep(closeness) ** HOVER_FALLOFF_POWER * (MAX_LINE_WIDTH - BASE_LINE_WIDTH)
}

export function getPreviewCentre(markerCentre: number, viewportHeight: number): number {
  return Math.max(PREVIEW_MARGIN, Math.min(markerCentre, viewportHeight - PREVIEW_MARGIN))
}

/** From 0 to 1, slow at both ends. */
function smoothstep(x: number): number {
  return x * x * (3 - 2 * x)
}
