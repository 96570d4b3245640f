/*
 * Draws the rail as a scrolling column of buttons, with a preview of the one pointed at. Scroll
 * offset and height come from `useViewport`; with the number of anchors they decide which buttons
 * exist and where the first one lies. Pointer and focus feed one state, from which the hovered
 * marker, the widths of the lines and the preview are worked out at each rendering. Keys and focus
 * move a second state, the chosen marker, which holds the tab stop while it is drawn.
 */
import { type KeyboardEvent, memo, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslate } from '../../../../locales/translate'
import type { MinimapAnchor } from './anchors'
import './minimap.css'
import { getLineWidth, getMarkerCentre, getMinimapRenderRange, getPreviewCentre, ITEM_HEIGHT } from './rail-geometry'

interface MessageMinimapRailProps {
  /** At least one. */
  anchors: readonly MinimapAnchor[]
  onJump(anchor: MinimapAnchor): void
}

/** The pointer, from the upper edge of the rail, or the marker that has the focus. */
type Pointed = { pointer: number } | { marker: number }

/** One line for each message of the user: shows what it says, and leads there. Only the lines in view are drawn. */
export const MessageMinimapRail = memo(({ anchors, onJump }: MessageMinimapRailProps) => {
  const t = useTranslate()
  const { viewport, scrollTop, height, measure } = useViewport(anchors.length)
  const [pointed, setPointed] = useState<Pointed>()
  const [chosen, choose] = useState(0)

  // A short column is centred: 5 markers take 60 pixels, so in a rail of 360 `top` is 150. A
  // longer one begins at 0 less the scroll offset.
  const contentHeight = anchors.length * ITEM_HEIGHT
  /** Where the first marker begins, from the upper edge of the rail. */
  const top = Math.max(0, (height - contentHeight) / 2) - scrollTop
  // Worked out from the pointer's place rather than stored, so the marker changes when the rail
  // scrolls under a pointer at rest. With `top` at 150, a pointer at 175 gives floor(25 / 12) = 2.
  const hovered = pointed && findMarker(pointed, top)
  // The pointer can be above or below the markers; then the index matches no anchor and there is
  // no preview. Marker 0 is valid, hence the tests against undefined.
  const preview = hovered === undefined ? undefined : anchors[hovered]
  // On a marker the widths are measured from its centre, elsewhere from the pointer itself, so
  // that lines nearby still widen.
  const pointedAt = preview && hovered !== undefined ? getMarkerCentre(hovered) : findPointer(pointed, top)

  const { start, end } = getMinimapRenderRange(anchors.length, scrollTop, height)
  const isDrawn = chosen >= start && chosen < end
  // Tab needs a drawn button to land on. When the chosen one has left the drawn range, the first
  // in view takes its place.
  const tabStop = isDrawn ? chosen : Math.min(anchors.length - 1, Math.floor(scrollTop / ITEM_HEIGHT))

  const followPointer = ({ clientY, currentTarget }: PointerEvent) =>
    setPointed({ pointer: clientY - currentTarget.getBoundingClientRect().top })

  const walk = (event: KeyboardEvent, from: number) => {
    const wanted = getKeyTarget(event.key, from, anchors.length)
    const element = viewport.current
    if (wanted === undefined || !element) return
    event.preventDefault()
    const index = Math.max(0, Math.min(wanted, anchors.length - 1))
    const markerTop = index * ITEM_HEIGHT
    // Scrolls just far enough to show the whole marker: from offset 0 in a rail of 360, marker 30
    // begins at 360 and needs an offset of 12.
    element.scrollTop = Math.max(markerTop + ITEM_HEIGHT - height, Math.min(element.scrollTop, markerTop))
    // The wanted button may not be drawn yet. Rendering at once, with the new offset and tab stop,
    // puts it in the document before the query below looks for it.
    flushSync(() => {
      choose(index)
      measure()
    })
    element.querySelector<HTMLElement>('[tabindex="0"]')?.focus({ preventScroll: true })
  }

  return (
    <div className="minimap">
      <div
        ref={viewport}
        className="minimap-viewport"
        data-more-above={scrollTop > 1 || undefined}
        data-more-below={contentHeight - scrollTop - height > 1 || undefined}
        onScroll={measure}
        onPointerEnter={followPointer}
        onPointerMove={followPointer}
        onPointerLeave={() => setPointed(undefined)}
      >
        <div className="minimap-markers" style={{ height: contentHeight }}>
          {anchors.slice(start, end).map((anchor, position) => {
            const index = start + position
            return (
              <button
                key={anchor.messageId}
                type="button"
                className="minimap-marker"
                style={{ top: index * ITEM_HEIGHT }}
                tabIndex={index === tabStop ? 0 : -1}
                aria-label={t('Jump to message {{index}}', { index: index + 1 })}
                aria-description={anchor.text || t('Attachment message')}
                aria-keyshortcuts="ArrowUp ArrowDown Home End"
                onClick={() => {
                  setPointed(undefined) // The preview would cover what people came for.
                  onJump(anchor)
                }}
                onKeyDown={event => walk(event, index)}
                onFocus={() => {
                  choose(index)
                  setPointed({ marker: index })
                }}
                onBlur={() => setPointed(undefined)}
              >
                <span
                  className="minimap-line"
                  data-hovered={index === hovered || undefined}
                  style={{ width: getLineWidth(index, pointedAt) }}
                />
              </button>
            )
          })}
        </div>
      </div>
      {preview && hovered !== undefined && (
        <div
          aria-hidden // The marker says the same.
          className="minimap-preview"
          style={{ top: getPreviewCentre(top + getMarkerCentre(hovered), height) }}
        >
          <p dir="auto" className="line-clamp-3 wrap-anywhere">
            {preview.text || t('Attachment message')}
          </p>
          {preview.assistantText && (
            <p dir="auto" className="truncate text-tint-tertiary">
              {preview.assistantText}
            </p>
          )}
        </div>
      )}
    </div>
  )
})
MessageMinimapRail.displayName = 'MessageMinimapRail'

function findPointer(pointed: Pointed | undefined, top: number): number | undefined {
  return pointed && 'pointer' in pointed ? pointed.pointer - top : undefined
}

function findMarker(pointed: Pointed, top: number): number {
  return 'marker' in pointed ? pointed.marker : Math.floor((pointed.pointer - top) / ITEM_HEIGHT)
}

const PAGE = 10

/**
 * Targets may lie outside the list, as PageUp from 4 gives -6; `walk` clamps them. Other keys give
 * undefined and keep their usual effect.
 */
function getKeyTarget(key: string, from: number, count: number): number | undefined {
  const targets: Partial<Record<string, number>> = {
    ArrowUp: from - 1,
    ArrowDown: from + 1,
    PageUp: from - PAGE,
    PageDown: from + PAGE,
    Home: 0,
    End: count - 1,
  }
  return targets[key]
}

/** The part of the rail in view. It begins at the end, and stays there when messages are added. */
function useViewport(count: number) {
  const viewport = useRef<HTMLDivElement>(null)
  const isAtEnd = useRef(true)
  const [{ scrollTop, height }, setMeasured] = useState({ scrollTop: 0, height: 0 })
  // Made once, by the initializer, so that the effects depending on it don't run again at each
  // rendering.
  const [measure] = useState(() => () => {
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = viewport.current ?? {}
    isAtEnd.current = scrollHeight - clientHeight - scrollTop <= 1
    setMeasured({ scrollTop, height: clientHeight })
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever markers come or go
  useLayoutEffect(() => {
    // Relies on what was measured before these markers came. Measuring first would find the end
    // moved away, and the rail would stay behind.
    if (isAtEnd.current) viewport.current?.scrollTo({ top: viewport.current.scrollHeight })
    measure()
  }, [count, measure])
  useEffect(() => {
    const observer = new ResizeObserver(measure)
    if (viewport.current) observer.observe(viewport.current)
    return () => observer.disconnect()
  }, [measure])
  return { viewport, scrollTop, height, measure }
}
