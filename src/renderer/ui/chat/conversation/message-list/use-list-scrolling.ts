import { type MouseEvent, startTransition, useEffect, useLayoutEffect, useRef, useState, type WheelEvent } from 'react'
import { flushSync } from 'react-dom'
import { type MessageScroller, uiStore } from '../../../../platform/ui-state/ui-store'
import { type DrawnRows, followRows } from './drawn-rows'
import { AT_BOTTOM_TOLERANCE } from './follow-output'
import { createListNavigation } from './list-navigation'
import { type Goal, ListView } from './list-view'
import type { MessageRenderItem } from './render-items'
import { clearScrollPositionCache, getScrollPosition, setScrollPosition } from './scroll-positions'

const prefersReducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)')

/** While people scroll, rows are always drawn as far ahead, in pixels. */
const NEAR = 400

type FoundMessage = Goal & { messageId: string; words: string }

/** Joins the view on a chat to its component and to the rest of the window. */
export function useListScrolling(sessionId: string, items: readonly MessageRenderItem[], isReplyGrowing: boolean) {
  const element = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const [view] = useState(
    () =>
      new ListView(items, getScrollPosition(sessionId), (range, isMissing) => {
        const draw = () => setDrawn({ items: view.items, range })
        if (isMissing) draw()
        else startTransition(draw)
      }),
  )
  const [navigation] = useState(() => createListNavigation(view))
  const [drawn, setDrawn] = useState<DrawnRows>({ items, range: view.range })
  const [found, setFound] = useState<FoundMessage>()
  const range = followRows(drawn, items, view.inView)
  if (range !== drawn.range) setDrawn({ items, range })

  useLayoutEffect(() => {
    view.items = items
    view.range = range
    view.behavior = isReplyGrowing && !prefersReducedMotion.matches ? 'smooth' : 'auto'
  })
  useLayoutEffect(() => {
    view.scroller = scroller.current
    const messageScrolling: MessageScroller = {
      scrollToIndex({ index, ...place }) {
        const messageId = index === 'LAST' ? undefined : view.items[index]?.messages[0]?.id
        if (messageId !== undefined) view.jump({ ...place, messageId })
        else if (index === 'LAST') view.jumpToEnd(place.behavior ?? 'auto')
      },
      scrollToMessage(id, place) {
        const isThere = id === sessionId && view.jump(place)
        if (isThere && place.words) setFound({ ...place, words: place.words })
        return isThere
      },
    }
    uiStore.setState({ messageListElement: element.current, messageScrolling })
    return () => {
      // Whoever leaves at the end of a chat comes back to its end, also when it has grown meanwhile.
      const [first] = view.inView
      if (view.follower.isFollowing()) clearScrollPositionCache(sessionId)
      else if (first) setScrollPosition(sessionId, first)
      view.follower.dispose()
      if (uiStore.getState().messageScrolling !== messageScrolling) return
      uiStore.setState({ messageListElement: null, messageScrolling: null })
    }
  }, [sessionId, view])
  useEffect(() => {
    // What was folded in the message has opened for it by then, and the words may stand elsewhere.
    const frame = found && requestAnimationFrame(() => view.jump(found))
    return () => cancelAnimationFrame(frame ?? 0)
  }, [found, view])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the view has to know of other rows
  useLayoutEffect(() => {
    view.handleDrawn()
    tellPlace(view)
  }, [view, range, items.length])
  useEffect(() => {
    const observer = new ResizeObserver(() => {
      view.handleResize()
      // Not now: what would be drawn within this call could get another size again.
      requestAnimationFrame(() => tellPlace(view))
    })
    for (const element of [scroller.current, scroller.current?.firstElementChild])
      if (element) observer.observe(element)
    return () => observer.disconnect()
  }, [view])

  return {
    element,
    scroller,
    navigation,
    /** Marked for as long as people stay in the chat. */
    found,
    range,
    spaceAbove: view.heights.sum(items, 0, range.start),
    spaceBelow: view.heights.sum(items, range.end, items.length),

    handleTouch: () => view.giveUpJump(),
    handleClick: ({ target }: MouseEvent) => view.handleClick(target as Element),

    /** A wheel tells what people want even while the list still glides the other way. */
    handleWheel({ deltaY, ctrlKey, currentTarget }: WheelEvent<HTMLElement>) {
      view.giveUpJump()
      if (deltaY < 0 && !ctrlKey && currentTarget.scrollTop > 0) view.follower.leave()
    },

    handleScroll(scrollTop: number, maxScrollTop: number) {
      view.follower.handleScroll(scrollTop, maxScrollTop)
      tellPlace(view)
      // What comes into view is there before the next frame.
      flushSync(() => view.drawMissing(NEAR))
    },

    handleScrollEnd: () => view.handleScrollEnd(),
  }
}

/** Tells the follower and the window whether the view is at an end of the chat. */
function tellPlace({ scroller, follower }: ListView): void {
  if (!scroller) return
  const { scrollTop, scrollHeight, clientHeight } = scroller
  const isAtBottom = scrollHeight - clientHeight - scrollTop <= AT_BOTTOM_TOLERANCE
  follower.handleAtBottomChange(isAtBottom)
  const { messageScrollingAtTop, messageScrollingAtBottom } = uiStore.getState()
  const [atTop, atBottom] = [scrollTop <= 0, isAtBottom || follower.isFollowing()]
  if (messageScrollingAtTop !== atTop || messageScrollingAtBottom !== atBottom) {
    uiStore.setState({ messageScrollingAtTop: atTop, messageScrollingAtBottom: atBottom })
  }
}
