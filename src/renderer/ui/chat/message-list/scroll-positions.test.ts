/*
 * Fills the scroll cache to its limit, saves chat 0 again and adds one more: saving anew protects
 * a place, so chat 1 has to go instead.
 */
import { expect, test } from 'vitest'
import { getScrollPosition, MAX_SCROLL_CACHE_SIZE, setScrollPosition } from './scroll-positions'

test('the chats left last keep their place', () => {
  const at = (scrollTop: number) => ({ ranges: [], scrollTop })
  for (let index = 0; index < MAX_SCROLL_CACHE_SIZE; index++) setScrollPosition(`${index}`, at(index))
  setScrollPosition('0', at(1000))
  setScrollPosition('new', at(5))
  expect(getScrollPosition('0')).toEqual(at(1000))
  expect(getScrollPosition('1')).toBeUndefined()
  expect(getScrollPosition('2')).toEqual(at(2))
})
