/*
 * Checks when the follow controller scrolls, stops and takes up following again, without a
 * browser. Frames are collected in an array and run by hand, and the two scroll callbacks are
 * mocks, so each test feeds in heights and positions and reads back the calls.
 */
import { expect, test, vi } from 'vitest'
import { createSmoothFollowOutputController } from './follow-output'

function createController() {
  const frames: (() => void)[] = []
  const scrollToBottom = vi.fn()
  const stopScrolling = vi.fn()
  const controller = createSmoothFollowOutputController({
    scrollToBottom,
    stopScrolling,
    // `push` returns the new length, so a frame's number is its position counted from one;
    // `cancelFrame` therefore subtracts one.
    requestFrame: callback => frames.push(callback),
    cancelFrame: frame => void frames.splice(frame - 1, 1),
    getScrollBehavior: () => 'smooth',
  })
  const drawFrame = () => {
    for (const callback of frames.splice(0)) callback()
  }
  return { controller, scrollToBottom, stopScrolling, drawFrame }
}

function createFollowing() {
  const parts = createController()
  parts.controller.handleAtBottomChange(true)
  // The first height is only a baseline and scrolls nothing; the first position likewise sets 500
  // of 500, the very end.
  parts.controller.handleHeightChange(1000)
  parts.controller.handleScroll(500, 500)
  return parts
}

test('many changes of height within a frame scroll once', () => {
  const { controller, scrollToBottom, drawFrame } = createFollowing()
  for (const height of [1010, 1020, 1030]) controller.handleHeightChange(height)
  drawFrame()
  expect(scrollToBottom.mock.calls).toEqual([['smooth']])
  // Growth of 0.4 stays within the tolerance of 0.5, and 900 is a shrinkage, so neither asks for a
  // frame.
  controller.handleHeightChange(1030.4)
  controller.handleHeightChange(900)
  drawFrame()
  expect(scrollToBottom).toHaveBeenCalledTimes(1)
})

// From 500 of 500, the third case moves up 20 while the end also moves up 20, so the distance
// stays 0; in the last it becomes 30.
test.each([
  ['less than half a pixel up', 499.6, 500, true],
  ['one pixel up', 499, 500, false],
  ['up because the content shrank', 480, 480, true],
  ['further up than the content shrank', 450, 480, false],
])('%s: still following is %3$s', (_, scrollTop, maxScrollTop, isFollowing) => {
  const { controller, stopScrolling } = createFollowing()
  expect(controller.handleScroll(scrollTop, maxScrollTop)).toBe(!isFollowing)
  expect(controller.isFollowing()).toBe(isFollowing)
  expect(stopScrolling.mock.calls).toEqual(isFollowing ? [] : [[scrollTop]])
})

test('a movement up also stops the scroll that waits for the next frame', () => {
  const { controller, scrollToBottom, drawFrame } = createFollowing()
  controller.handleHeightChange(1100)
  controller.handleScroll(490, 600)
  drawFrame()
  expect(scrollToBottom).not.toHaveBeenCalled()
})

test('the list may move the view itself, up or down', () => {
  const { controller } = createFollowing()
  // Shifts the remembered place from 500 to 342, so the scroll to 342 counts as no movement.
  controller.handleAdjustment(-158)
  expect(controller.handleScroll(342, 500)).toBe(false)
  expect(controller.isFollowing()).toBe(true)
  controller.handleAdjustment(100)
  // After the adjustment 442 is expected, so 441 is one pixel up.
  expect(controller.handleScroll(441, 500)).toBe(true)
})

test('whoever scrolled away is followed again only from the end on, or when asked to', () => {
  const { controller } = createFollowing()
  controller.handleScroll(400, 500)
  controller.handleAtBottomChange(true) // The list counts what is near the end as the end.
  // Five pixels from the end is too far; four, as at 496, is just near enough.
  controller.handleScroll(495, 500)
  expect(controller.isFollowing()).toBe(false)
  controller.handleScroll(496, 500)
  expect(controller.isFollowing()).toBe(true)

  controller.leave()
  controller.handleAtBottomChange(true) // Says where the list was before.
  expect(controller.isFollowing()).toBe(false)
  controller.resume()
  expect(controller.isFollowing()).toBe(true)
})
