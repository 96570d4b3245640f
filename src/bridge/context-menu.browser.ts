/*
 * Plays the main process for the page's context menus. A fake connection records what the page
 * sends and hands the tests the function that shows a menu. One half of the tests clicks and
 * checks what is reported, the other shows a menu, works it by keyboard and checks which choice
 * goes back.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import type { MenuEntry, MenuTarget } from '../shared/channels/frame-channels'
import type { Connection } from './connection'
import { showMenus } from './context-menu'

const invoke = vi.fn(async () => {})
let show: (menu: number, entries: (MenuEntry | null)[], x: number, y: number) => void

/**
 * Catches the handler that `showMenus` subscribes, so that calling `show` acts like a message from
 * the main process.
 */
const on = (_: string, run: typeof show) => {
  show = run
  return () => {}
}
// Runs once for the file; `beforeEach` renews the body and the recorded calls, but not this
// subscription.
showMenus({ invoke, on } as unknown as Connection)

beforeEach(() => {
  invoke.mockClear()
  document.body.innerHTML = '<textarea>Some text</textarea><input type="range"><p>Only to read</p>'
})
afterEach(() => {
  document.body.innerHTML = ''
})

test.each<[string, string, Partial<MenuTarget>]>([
  ['a field with a selection', 'textarea', { editable: true, selection: 'Some' }],
  ['a field without a cursor', 'input', { editable: false, selection: '' }],
  ['text', 'p', { editable: false }],
])('tells the main process what was clicked: %s', async (_, selector, expected) => {
  // Selects "Some", the first four characters, in every case; the range input must still report no
  // selection.
  document.querySelector('textarea')?.setSelectionRange(0, 4)
  document.querySelector(selector)?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  expect(invoke).toHaveBeenCalledWith('frame:context-menu', expect.objectContaining(expected))
})

test('the page’s own menus stay alone', () => {
  // The paragraph prevents the event before it bubbles further, which marks the menu as the page's
  // own.
  const own = document.querySelector('p')!
  own.addEventListener('contextmenu', event => event.preventDefault())
  own.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  expect(invoke).not.toHaveBeenCalled()
})

/**
 * Choices are counted over the whole list, divider included: Copy is 0, Paste 1, the null 2 and
 * Select All 3.
 */
const ENTRIES = [{ label: 'Copy', enabled: false }, { label: 'Paste', key: 'Ctrl+V' }, null, { label: 'Select All' }]

test('the keyboard chooses an entry, past those that are off, and the field gets its selection back', async () => {
  const field = document.querySelector('textarea')!
  field.focus()
  field.setSelectionRange(0, 4)
  show(5, ENTRIES, 10, 10)
  // The first step skips Copy, which is off, and lands on Paste; the second passes the divider and
  // reaches Select All, hence the 3 sent for menu 5.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{Enter}')
  await expect.poll(() => invoke.mock.calls).toEqual([['frame:menu-choice', 5, 3]])
  expect(document.activeElement).toBe(field)
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 4])
})

test('the way up begins at the last entry', async () => {
  show(5, ENTRIES, 10, 10)
  await userEvent.keyboard('{ArrowUp}{Enter}')
  await expect.poll(() => invoke.mock.calls).toEqual([['frame:menu-choice', 5, 3]])
})

test('Escape chooses nothing and closes no dialog; a menu at the corner stays inside the window', async () => {
  const dialogSees = vi.fn()
  addEventListener('keydown', dialogSees, true)
  onTestFinished(() => removeEventListener('keydown', dialogSees, true))
  // Opened at the lower right corner, the menu would stick out unless it were moved.
  show(6, ENTRIES, innerWidth, innerHeight)
  const menu = document.body.lastElementChild?.shadowRoot?.querySelector('[role=menu]')
  const { right, bottom } = menu!.getBoundingClientRect()
  expect(right).toBeLessThanOrEqual(innerWidth)
  expect(bottom).toBeLessThanOrEqual(innerHeight)
  await userEvent.keyboard('{Escape}')
  // Closing without a choice is still answered, with -1 in the place of an index.
  await expect.poll(() => invoke.mock.calls).toEqual([['frame:menu-choice', 6, -1]])
  // Even a capturing listener on the window misses the first Escape; the second, with the menu
  // gone, gets through.
  expect(dialogSees).not.toHaveBeenCalled()
  await userEvent.keyboard('{Escape}')
  expect(dialogSees).toHaveBeenCalled()
})
