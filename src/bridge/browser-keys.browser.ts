/*
 * Sends made-up key events through the page and checks which ones the browser would still act on.
 * The listeners are installed once, on the window and outside debug mode, so the tests share them
 * together with the counter of closed windows. Listeners on the body stand for page code that
 * looks at a key or stops it.
 */
import { expect, test } from 'vitest'
import { keepBrowserKeysAway } from './browser-keys'

let closed = 0
keepBrowserKeysAway(false, () => closed++)

/** Whether the browser would still act on the key. */
function reachesBrowser(keys: KeyboardEventInit): boolean {
  // `dispatchEvent` returns false once a cancelable event has been prevented. Without `cancelable`
  // it would return true for every key, and without `bubbles` the key would not come back up to
  // the window.
  return document.body.dispatchEvent(new KeyboardEvent('keydown', { ...keys, bubbles: true, cancelable: true }))
}

test.each<[string, KeyboardEventInit, boolean]>([
  ['the search bar', { key: 'f', ctrlKey: true }, false],
  ['the print dialog', { key: 'P', ctrlKey: true, shiftKey: true }, false],
  ['a second window', { key: 'n', metaKey: true }, false],
  ['the developer tools', { key: 'F12' }, false],
  ['the developer tools, by their other key', { key: 'C', ctrlKey: true, shiftKey: true }, false],
  ['the task manager', { key: 'Escape', shiftKey: true }, false],
  ['a reload', { key: 'F5' }, false],
  ['full screen', { key: 'F11' }, true],
  ['copying', { key: 'c', ctrlKey: true }, true],
  ['copying with a Russian keyboard', { key: 'с', code: 'KeyC', ctrlKey: true }, true],
  ['printing with a Russian keyboard', { key: 'з', code: 'KeyP', ctrlKey: true }, false],
  ['pasting without style', { key: 'V', ctrlKey: true, shiftKey: true }, true],
  ['closing the window', { key: 'w', ctrlKey: true }, false],
  ['a word to the left', { key: 'ArrowLeft', ctrlKey: true }, true],
  ['writing', { key: 'f' }, true],
])('%s', (_, keys, expected) => expect(reachesBrowser(keys)).toBe(expected))

// A stopped key never reaches the later listener on the window, so it has to be prevented at the
// moment of stopping. Ctrl+C shows that stopping alone takes nothing from the browser.
test('a key that the page stops on its way does not reach the browser either', () => {
  const stop = (event: Event) => event.stopPropagation()
  document.body.addEventListener('keydown', stop)
  expect(reachesBrowser({ key: 'f', ctrlKey: true })).toBe(false)
  expect(reachesBrowser({ key: 'c', ctrlKey: true })).toBe(true)
  document.body.removeEventListener('keydown', stop)
})

test('the page sees the key as nobody else’s', () => {
  const seen: boolean[] = []
  // The body sees the key between the two listeners on the window, when it must not look used yet.
  const look = (event: Event) => seen.push(event.defaultPrevented)
  document.body.addEventListener('keydown', look)
  reachesBrowser({ key: 'f', ctrlKey: true })
  document.body.removeEventListener('keydown', look)
  expect(seen).toEqual([false])
})

test('Ctrl+W closes the window as its button does, also where the page stops keys, and once however long it is held', () => {
  const stop = (event: Event) => event.stopPropagation()
  document.body.addEventListener('keydown', stop)
  // The row for Ctrl+W in the table above has already raised the counter.
  closed = 0
  // One press and two repeats of a held key, then a plain w: only the first may close.
  for (const repeat of [false, true, true]) reachesBrowser({ key: 'w', ctrlKey: true, repeat })
  reachesBrowser({ key: 'w' })
  document.body.removeEventListener('keydown', stop)
  expect(closed).toBe(1)
})
