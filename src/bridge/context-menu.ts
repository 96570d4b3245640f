// Menus that the main process shows: drawn in the page, as a browser lends its own to nobody.
import type { MenuEntry } from '../shared/channels/frame-channels'
import type { Connection } from './connection'

const STYLE = `
  :host { all: initial }
  [popover] {
    position: fixed; outline: 0; margin: 0; padding: 4px; min-width: 180px;
    font: 13px/1.4 system-ui, sans-serif; color: CanvasText; background: Canvas;
    border: 1px solid color-mix(in srgb, CanvasText 16%, transparent); border-radius: 8px;
    box-shadow: 0 8px 24px #0003, 0 1px 3px #0002;
  }
  button {
    display: flex; justify-content: space-between; gap: 32px; width: 100%; padding: 5px 10px;
    font: inherit; color: inherit; text-align: start; background: none; border: 0; border-radius: 5px; outline: 0;
  }
  button:focus { background: color-mix(in srgb, CanvasText 10%, transparent) }
  button:disabled { opacity: .4 }
  kbd { font: inherit; opacity: .6 }
  hr { margin: 4px 6px; border: 0; border-top: 1px solid color-mix(in srgb, CanvasText 12%, transparent) }
`

/**
 * The listener sits on the window and runs after the event has bubbled up, so a part of the page
 * with its own menu can prevent the event first and is then left alone.
 */
export function showMenus({ invoke, on }: Connection): void {
  addEventListener('contextmenu', event => {
    if (event.defaultPrevented) return
    event.preventDefault()
    // For a click inside an open shadow tree event.target would name the host; the path starts at
    // the element that was really hit.
    const target = event.composedPath()[0]
    const field = target instanceof HTMLTextAreaElement || target instanceof HTMLInputElement ? target : null
    const editable = field ? isWritable(field) : target instanceof HTMLElement && target.isContentEditable
    // The document's selection does not cover text marked inside a field, so that is cut from the
    // value. Where the offsets are null, as for a checkbox, slice(0, 0) gives an empty text.
    const selection = field
      ? field.value.slice(field.selectionStart ?? 0, field.selectionEnd ?? 0)
      : String(getSelection() ?? '')
    void invoke('frame:context-menu', { x: event.clientX, y: event.clientY, editable, selection })
  })

  // The browser closes the menu. A dialog below it listens here as well, and would go with it.
  addEventListener(
    'keydown',
    event => {
      if (event.key === 'Escape' && isMenuOpen) event.stopImmediatePropagation()
    },
    true,
  )

  on('frame:show-menu', (menu, entries, x, y) => {
    drawMenu(entries, x, y, choice => void invoke('frame:menu-choice', menu, choice))
  })
}

/** Fields of other kinds, such as a slider, have no cursor. */
function isWritable(field: HTMLInputElement | HTMLTextAreaElement): boolean {
  // An email field has a cursor, yet reports null for selectionStart.
  const isText = field instanceof HTMLTextAreaElement || field.selectionStart !== null || field.type === 'email'
  return isText && !field.readOnly && !field.disabled
}

let isMenuOpen = false

function drawMenu(entries: (MenuEntry | null)[], x: number, y: number, chosen: (choice: number) => void): void {
  const host = document.createElement('div')
  const menu = document.createElement('div')
  menu.popover = 'auto'
  menu.role = 'menu'
  menu.tabIndex = -1
  let choice = -1
  // Separators count too: in [Copy, null, Paste] the index of Paste is 2, its place in the list as
  // it was sent.
  for (const [index, entry] of entries.entries())
    menu.append(entry ? drawEntry(entry, () => choose(index)) : document.createElement('hr'))
  function choose(index: number) {
    choice = index
    menu.hidePopover()
  }

  const before = document.activeElement
  // Comes whichever way the menu closes, so a choice, Escape and a click outside all end here.
  // Without a choice, -1 is reported.
  menu.addEventListener('toggle', event => {
    isMenuOpen = event.newState === 'open'
    if (isMenuOpen) return
    host.remove()
    // What is chosen acts where the cursor was.
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
    chosen(choice)
  })
  menu.addEventListener('keydown', event => {
    event.stopPropagation()
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) moveFocus(menu, step)
    if (step || event.key === 'Tab') event.preventDefault()
  })

  const style = document.createElement('style')
  style.textContent = STYLE
  host.attachShadow({ mode: 'open' }).append(style, menu)
  document.body.append(host)
  menu.showPopover()
  menu.focus({ preventScroll: true }) // its keys work at once; a field keeps its selection meanwhile
  // A popover has no size until it is shown, so it is measured here and then moved. In a window
  // 800 wide, a menu of 200 asked for at x 700 goes to 596; where it does not fit at all, to 4.
  const { width, height } = menu.getBoundingClientRect()
  menu.style.left = `${Math.max(4, Math.min(x, innerWidth - width - 4))}px`
  menu.style.top = `${Math.max(4, Math.min(y, innerHeight - height - 4))}px`
}

function drawEntry(entry: MenuEntry, choose: () => void): HTMLElement {
  const row = document.createElement('button')
  row.role = 'menuitem'
  row.disabled = entry.enabled === false
  const key = document.createElement('kbd')
  key.textContent = entry.key ?? ''
  row.append(entry.label, key)
  row.addEventListener('pointermove', () => row.focus({ preventScroll: true }))
  row.addEventListener('click', choose)
  return row
}

function moveFocus(menu: HTMLElement, step: number): void {
  const rows = [...menu.querySelectorAll<HTMLButtonElement>('button:enabled')]
  const focused = rows.findIndex(row => row.matches(':focus'))
  // With three rows, Down from the last gives 3 % 3 = 0, and Up from the first gives -1, which
  // at() counts from the end. Without focus, Down gives -1 + 1 = 0, but Up needs its own case, as
  // (-1 - 1) % 3 would be the row before the last.
  rows.at(focused < 0 && step < 0 ? -1 : (focused + step) % rows.length)?.focus()
}
