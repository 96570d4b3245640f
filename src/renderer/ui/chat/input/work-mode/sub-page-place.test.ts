/*
 * Checks where placeSubPage puts the second column, with each case giving only what differs from a
 * common panel and window.
 */
import { expect, test } from 'vitest'
import { placeSubPage } from './sub-page-place'

/**
 * Plain data that hides the global `window` in this module.
 */
const window = { width: 1000, height: 700 }
const panel = { left: 100, top: 150, width: 300, height: 500 }

// Only the fields named in a case are compared. The width 218 is 630 - 100 - 300 - 8 - 4, and the
// top 342 is 700 - 8 - 200 - 150.
test.each([
  ['after the panel, at its row', { rowTop: 90 }, { left: 304, width: 240, top: 90 }],
  ['before the panel, where more room is', { panel: { ...panel, left: 650 } }, { left: -244, width: 240 }],
  [
    'before it, where people read from the right',
    { panel: { ...panel, left: 300 }, isRightToLeft: true },
    { left: -244 },
  ],
  ['narrower, where that is enough', { window: { ...window, width: 630 } }, { left: 304, width: 218 }],
  ['over the panel, where neither side has room', { window: { ...window, width: 500 } }, { left: 0, width: 240 }],
  ['down to the end of the panel', {}, { top: 300 }],
  ['not out of the window below', { rowTop: 480 }, { top: 342 }],
  ['nor above', { panel: { ...panel, top: 2, height: 120 } }, { top: 6 }],
])('the second column stands %s', (_, change, place) =>
  expect(placeSubPage({ panel, window, height: 200, ...change })).toMatchObject(place),
)
