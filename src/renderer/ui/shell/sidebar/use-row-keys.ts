import { type FocusEvent, type KeyboardEvent, type RefObject, useRef } from 'react'
import type { VirtuosoHandle } from 'react-virtuoso'
import type { ListRow } from './list-rows'

const SCROLLER = '[data-virtuoso-scroller]'

/**
 * Makes the list one stop for the Tab key, however long it is: it leads to the row that had the focus last, or to the
 * open chat. The arrow keys lead on from there, to rows that are not drawn yet as well.
 */
export function useRowKeys(list: RefObject<VirtuosoHandle | null>, rows: readonly ListRow[], openId?: string) {
  /** The chat whose row has the focus, or had it last. */
  const focusedId = useRef<string>(undefined)
  const isOnTheWay = useRef(false)

  const focusRow = (index: number) => {
    const row = rows[index]
    if (!row) return
    focusedId.current = row.id
    // On a long way the list takes the row that people leave out of the page. Had it the focus then, the browser would lay
    // out the page in the middle of that, and scroll back to what is there at that moment. The list itself takes the keys
    // until the new row is there.
    if (!findLink(row.id)) {
      isOnTheWay.current = true
      document.querySelector<HTMLElement>(SCROLLER)?.focus({ preventScroll: true })
      isOnTheWay.current = false
    }
    list.current?.scrollIntoView({ index, done: () => focusWhenDrawn(row.id, () => focusedId.current === row.id) })
  }
  const move = (from: number, step: 1 | -1) => {
    let index = from
    while (rows[index]?.kind === 'section') index += step
    focusRow(index)
  }

  return {
    onFocus({ target }: FocusEvent<HTMLElement>) {
      if (isOnTheWay.current) return
      const id = target.closest<HTMLElement>('[data-session-id]')?.dataset.sessionId
      if (id !== undefined) focusedId.current = id
      else if (target.matches(`${SCROLLER}:focus-visible`)) {
        const known = [focusedId.current, openId].map(id => rows.findIndex(row => row.id === id))
        move(known.find(index => index >= 0) ?? 0, 1)
      }
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (!(event.target instanceof HTMLElement) || !event.target.matches(`.session-body, ${SCROLLER}`)) return
      const index = rows.findIndex(row => row.id === focusedId.current)
      const moves: Record<string, () => void> = {
        ArrowDown: () => move(index + 1, 1),
        ArrowUp: () => move(index - 1, -1),
        Home: () => move(0, 1),
        End: () => move(rows.length - 1, -1),
      }
      if (moves[event.key]) {
        event.preventDefault()
        moves[event.key]?.()
      }
      if (event.key === 'Tab' && event.shiftKey) skipOnce(event.currentTarget.querySelector<HTMLElement>(SCROLLER))
    },
  }
}

/** Null while the row is not drawn. */
const findLink = (id: string) =>
  document.querySelector<HTMLElement>(`[data-session-id="${CSS.escape(id)}"] .session-body`)

/** The list draws the row some frames after it has scrolled there; without a focus the keys would lead nowhere. */
function focusWhenDrawn(id: string, isWanted: () => boolean, frames = 60): void {
  requestAnimationFrame(() => {
    if (!isWanted()) return
    const { activeElement } = document
    if (activeElement !== document.body && !activeElement?.closest(SCROLLER)) return // People went on.
    const link = findLink(id)
    if (link) link.focus({ preventScroll: true })
    else if (frames > 0) focusWhenDrawn(id, isWanted, frames - 1)
  })
}

/** On the way back the list itself would send the focus into it again. */
function skipOnce(scroller: HTMLElement | null): void {
  if (!scroller) return
  scroller.tabIndex = -1
  setTimeout(() => {
    scroller.tabIndex = 0
  })
}
