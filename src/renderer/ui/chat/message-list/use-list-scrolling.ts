import { useCallback, useEffect, useLayoutEffect, useRef, useState, type WheelEvent } from 'react'
import type { StateSnapshot, VirtuosoHandle, VirtuosoProps } from 'react-virtuoso'
import type { MessageRenderItem } from '../../../engine/messages/render-items'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { bringToPlace, type RowPlace } from './bring-to-place'
import { createSmoothFollowOutputController, type ScrollBehavior } from './follow-output'
import { ignoreMeasuringErrors, keepRowsInPlace } from './keep-rows-in-place'
import { clearScrollPositionCache, getScrollPosition, setScrollPosition } from './scroll-positions'
import { findPreviousStop, type RenderedRow } from './user-stops'

const prefersReducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)')

/** On small screens a bar lies over the top of the list. */
const BAR_HEIGHT = 28

/** So few rows are drawn at once, without measuring one first. */
const FEW_ROWS = 3

type Opening = Pick<
  VirtuosoProps<unknown, unknown>,
  'restoreStateFrom' | 'initialItemCount' | 'initialTopMostItemIndex'
>

/** Moves through a chat, and keeps its end in view while it grows. */
export function useListScrolling(sessionId: string, items: readonly MessageRenderItem[], isReplyGrowing: boolean) {
  const list = useRef<VirtuosoHandle>(null)
  const element = useRef<HTMLDivElement>(null)
  const [restoredState] = useState(() => getScrollPosition(sessionId))
  const [opening] = useState(() => chooseOpening(restoredState, items.length))
  // A reply glides as it grows. What is only measured or loaded late must not be seen to move.
  const behavior = useRef<ScrollBehavior>('auto')
  behavior.current = isReplyGrowing && !prefersReducedMotion.matches ? 'smooth' : 'auto'
  const [follower] = useState(() =>
    createSmoothFollowOutputController({
      getScrollBehavior: () => behavior.current,
      scrollToBottom: behavior => list.current?.scrollTo({ top: Number.POSITIVE_INFINITY, behavior }),
      stopScrolling: top => list.current?.scrollTo({ top, behavior: 'auto' }),
    }),
  )

  useEffect(ignoreMeasuringErrors, [])
  useLayoutEffect(() => {
    const { current: handle } = list
    if (!restoredState) follower.resume() // It opens at its end.
    if (opening.initialItemCount) handle?.scrollTo({ top: Number.POSITIVE_INFINITY })
    uiStore.setState({
      messageListElement: element.current,
      messageScrolling: handle,
      messageScrollingAtTop: false,
      messageScrollingAtBottom: !restoredState,
    })
    return () => {
      // Whoever leaves at the end of a chat comes back to its end, also when it has grown meanwhile.
      if (follower.isFollowing()) clearScrollPositionCache(sessionId)
      else handle?.getState(state => state.ranges.length > 0 && setScrollPosition(sessionId, state))
      follower.dispose()
      giveUpJump.current?.()
      if (uiStore.getState().messageScrolling !== handle) return
      uiStore.setState({ messageListElement: null, messageScrolling: null })
    }
  }, [sessionId, restoredState, opening, follower])

  const scroller = useRef<HTMLElement>(null)
  const watchAdjustments = useCallback(
    (element: HTMLElement | Window | null) => {
      if (!(element instanceof HTMLElement) || element === scroller.current) return
      scroller.current = element
      keepRowsInPlace(element, follower.handleAdjustment)
    },
    [follower],
  )

  const giveUpJump = useRef<() => void>(undefined)
  const jump = (place: RowPlace, behavior: ScrollBehavior) => {
    giveUpJump.current?.()
    follower.leave()
    if (list.current && scroller.current) {
      giveUpJump.current = bringToPlace(list.current, scroller.current, place, behavior)
    }
  }
  return {
    list,
    element,
    opening,
    scrollerRef: watchAdjustments,

    scrollToTop: (behavior: ScrollBehavior) => jump({ index: 0, align: 'start' }, behavior),

    scrollToBottom(behavior: ScrollBehavior) {
      giveUpJump.current?.()
      follower.resume()
      list.current?.scrollTo({ top: Number.POSITIVE_INFINITY, behavior })
    },

    scrollToMessage(messageId: string, behavior: ScrollBehavior): boolean {
      const index = items.findIndex(({ messages }) => messages.some(({ id }) => id === messageId))
      if (index >= 0) jump({ index, align: 'center' }, behavior)
      return index >= 0
    },

    /** To what the user said before. */
    scrollToPrevious() {
      const index = element.current && findPreviousStop(items, readRenderedRows(element.current))
      if (index !== null) jump({ index, align: 'start', gap: BAR_HEIGHT }, 'smooth')
    },

    handleAtTopChange: (atTop: boolean) => uiStore.getState().setMessageScrollingAtTop(atTop),

    handleAtBottomChange(atBottom: boolean) {
      follower.handleAtBottomChange(atBottom)
      uiStore.getState().setMessageScrollingAtBottom(atBottom || follower.isFollowing())
    },

    handleHeightChange: follower.handleHeightChange,

    /** Whoever touches the list decides where it goes. */
    handleTouch: () => giveUpJump.current?.(),

    /** A wheel tells what people want even while the list still glides the other way. */
    handleWheel({ deltaY, ctrlKey, currentTarget }: WheelEvent<HTMLElement>) {
      giveUpJump.current?.()
      if (deltaY < 0 && !ctrlKey && currentTarget.scrollTop > 0) follower.leave()
    },

    handleScroll(scrollTop: number, maxScrollTop: number) {
      const hasPaused = follower.handleScroll(scrollTop, maxScrollTop)
      const isAtBottom = !hasPaused && (follower.isFollowing() || uiStore.getState().messageScrollingAtBottom)
      if (isAtBottom !== uiStore.getState().messageScrollingAtBottom) {
        uiStore.getState().setMessageScrollingAtBottom(isAtBottom)
      }
    },
  }
}

/**
 * A chat opens where it was left, or at its end. To find a place the list first measures, and stays hidden until no row
 * has grown for a while: a chat that has just begun would be empty while its first reply comes in.
 */
function chooseOpening(restoredState: StateSnapshot | undefined, rowCount: number): Opening {
  if (restoredState) return { restoreStateFrom: restoredState }
  if (rowCount <= FEW_ROWS) return { initialItemCount: rowCount }
  return { initialTopMostItemIndex: { index: 'LAST', align: 'end' } }
}

function readRenderedRows(list: HTMLElement): RenderedRow[] {
  const { top } = list.getBoundingClientRect()
  return [...list.querySelectorAll<HTMLElement>('[data-item-index]')].map(row => {
    const place = row.getBoundingClientRect()
    return { index: Number(row.dataset.itemIndex), top: place.top - top, bottom: place.bottom - top }
  })
}
