/**
 * Keeps the end of a growing chat in view, as long as people want that: one pixel up stops it, and only they bring it
 * back, by going down to the end or by the button that leads there.
 */

const SCROLL_DIRECTION_TOLERANCE = 0.5
const HEIGHT_CHANGE_TOLERANCE = 0.5
const AT_BOTTOM_TOLERANCE = 4

/** At once, or gliding. */
export type ScrollBehavior = 'auto' | 'smooth'

export interface SmoothFollowOutputController {
  /** The list says whether it is at its end. */
  handleAtBottomChange(atBottom: boolean): void
  handleHeightChange(height: number): void
  /** True for a movement up, away from the end. */
  handleScroll(scrollTop: number, maxScrollTop: number): boolean
  /** The list itself has moved the view, since a row above it got another height. */
  handleAdjustment(movement: number): void
  /** People are being led to another place. */
  leave(): void
  resume(): void
  isFollowing(): boolean
  dispose(): void
}

interface FollowOutputOptions {
  scrollToBottom(behavior: ScrollBehavior): void
  /** Cuts off a smooth movement that is still under way. */
  stopScrolling?(scrollTop: number): void
  requestFrame?(callback: () => void): number
  cancelFrame?(frame: number): void
  getScrollBehavior?(): ScrollBehavior
}

export function createSmoothFollowOutputController({
  scrollToBottom,
  stopScrolling,
  requestFrame = callback => requestAnimationFrame(callback),
  cancelFrame = frame => cancelAnimationFrame(frame),
  getScrollBehavior = () => 'auto',
}: FollowOutputOptions): SmoothFollowOutputController {
  let isFollowing = false
  let hasScrolledAway = false
  let lastScrollTop: number | undefined
  let lastMaxScrollTop: number | undefined
  let lastHeight: number | undefined
  let frame: number | undefined

  const cancelPendingFrame = () => {
    if (frame !== undefined) cancelFrame(frame)
    frame = undefined
  }
  const leave = () => {
    isFollowing = false
    hasScrolledAway = true
    cancelPendingFrame()
  }
  const resume = () => {
    isFollowing = true
    hasScrolledAway = false
  }
  return {
    leave,
    resume,
    isFollowing: () => isFollowing,
    dispose: cancelPendingFrame,

    handleAtBottomChange(atBottom) {
      if (atBottom && !hasScrolledAway) resume()
    },

    handleHeightChange(height) {
      const hasGrown = lastHeight !== undefined && height > lastHeight + HEIGHT_CHANGE_TOLERANCE
      lastHeight = height
      if (!hasGrown || !isFollowing || frame !== undefined) return
      frame = requestFrame(() => {
        frame = undefined
        if (isFollowing) scrollToBottom(getScrollBehavior())
      })
    },

    handleAdjustment(movement) {
      if (lastScrollTop !== undefined) lastScrollTop += movement
    },

    handleScroll(scrollTop, maxScrollTop) {
      const moved = scrollTop - (lastScrollTop ?? scrollTop)
      const distance = maxScrollTop - scrollTop
      const lastDistance = (lastMaxScrollTop ?? maxScrollTop) - (lastScrollTop ?? scrollTop)
      const hasShrunk = maxScrollTop < (lastMaxScrollTop ?? maxScrollTop) - SCROLL_DIRECTION_TOLERANCE
      lastScrollTop = scrollTop
      lastMaxScrollTop = maxScrollTop

      // Content that shrinks moves the view up as well, but never away from the end. Both come together when people
      // scroll up to rows that turn out to be lower than the list thought.
      const isExplained = hasShrunk && distance <= lastDistance + SCROLL_DIRECTION_TOLERANCE
      if (moved < -SCROLL_DIRECTION_TOLERANCE && !isExplained) {
        const wasFollowing = isFollowing
        leave()
        if (wasFollowing) stopScrolling?.(scrollTop)
        return true
      }
      if (moved > SCROLL_DIRECTION_TOLERANCE && hasScrolledAway && distance <= AT_BOTTOM_TOLERANCE) resume()
      return false
    },
  }
}
