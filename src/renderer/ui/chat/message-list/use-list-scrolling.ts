import { useLayoutEffect, useRef, useState } from 'react'
import type { VirtuosoHandle } from 'react-virtuoso'
import type { MessageRenderItem } from '../../../engine/messages/render-items'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { createSmoothFollowOutputController } from './follow-output'
import { clearScrollPositionCache, getScrollPosition, setScrollPosition } from './scroll-positions'
import { findPreviousStop, type RenderedRow } from './user-stops'

type Behavior = 'auto' | 'smooth'

/** On small screens a bar lies over the top of the list. */
const BAR_HEIGHT = 28

/** Moves through a chat, and keeps its end in view while it grows. */
export function useListScrolling(sessionId: string, items: readonly MessageRenderItem[]) {
  const list = useRef<VirtuosoHandle>(null)
  const element = useRef<HTMLDivElement>(null)
  const [restoredState] = useState(() => getScrollPosition(sessionId))
  const [follower] = useState(() =>
    createSmoothFollowOutputController({
      scrollToBottom: behavior => list.current?.scrollTo({ top: Number.POSITIVE_INFINITY, behavior }),
      stopScrolling: top => list.current?.scrollTo({ top, behavior: 'auto' }),
    }),
  )

  useLayoutEffect(() => {
    const scroller = list.current
    uiStore.setState({
      messageListElement: element.current,
      messageScrolling: scroller,
      messageScrollingAtTop: false,
      messageScrollingAtBottom: !restoredState,
    })
    return () => {
      // Whoever leaves at the end of a chat comes back to its end, also when it has grown meanwhile.
      if (follower.isFollowing()) clearScrollPositionCache(sessionId)
      else scroller?.getState(state => state.ranges.length > 0 && setScrollPosition(sessionId, state))
      follower.dispose()
      if (uiStore.getState().messageScrolling !== scroller) return
      uiStore.setState({ messageListElement: null, messageScrolling: null })
    }
  }, [sessionId, restoredState, follower])

  const scrollToItem = (index: number, align: 'start' | 'center', behavior: Behavior, offset = 0) => {
    follower.pause()
    list.current?.scrollToIndex({ index, align, behavior, offset })
  }
  return {
    list,
    element,
    restoredState,

    scrollToTop: (behavior: Behavior) => scrollToItem(0, 'start', behavior),

    scrollToBottom(behavior: Behavior) {
      follower.resume()
      list.current?.scrollTo({ top: Number.POSITIVE_INFINITY, behavior })
    },

    scrollToMessage(messageId: string, behavior: Behavior): boolean {
      const index = items.findIndex(({ messages }) => messages.some(({ id }) => id === messageId))
      if (index >= 0) scrollToItem(index, 'center', behavior)
      return index >= 0
    },

    /** To what the user said before. */
    scrollToPrevious() {
      const index = element.current && findPreviousStop(items, readRenderedRows(element.current))
      if (index !== null) scrollToItem(index, 'start', 'smooth', -BAR_HEIGHT)
    },

    handleAtTopChange: (atTop: boolean) => uiStore.getState().setMessageScrollingAtTop(atTop),

    handleAtBottomChange(atBottom: boolean) {
      follower.handleAtBottomChange(atBottom)
      uiStore.getState().setMessageScrollingAtBottom(atBottom || follower.isFollowing())
    },

    handleHeightChange: follower.handleHeightChange,

    handleScroll(scrollTop: number, maxScrollTop: number) {
      const hasPaused = follower.handleScroll(scrollTop, maxScrollTop)
      const isAtBottom = !hasPaused && (follower.isFollowing() || uiStore.getState().messageScrollingAtBottom)
      if (isAtBottom !== uiStore.getState().messageScrollingAtBottom) {
        uiStore.getState().setMessageScrollingAtBottom(isAtBottom)
      }
    },
  }
}

function readRenderedRows(list: HTMLElement): RenderedRow[] {
  const { top } = list.getBoundingClientRect()
  return [...list.querySelectorAll<HTMLElement>('[data-item-index]')].map(row => {
    const place = row.getBoundingClientRect()
    return { index: Number(row.dataset.itemIndex), top: place.top - top, bottom: place.bottom - top }
  })
}
