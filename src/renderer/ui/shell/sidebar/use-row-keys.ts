import { type FocusEvent, type KeyboardEvent, type RefObject, useEffect, useRef } from 'react'
import type { VirtuosoHandle } from 'react-virtuoso'
import type { ListRow } from './list-rows'

/**
 * Makes the list one stop for the Tab key, however long it is: it leads to the row that had the focus last, or to the
 * open chat. The arrow keys lead on from there, to rows that are not drawn yet as well.
 */
export function useRowKeys(list: RefObject<VirtuosoHandle | null>, rows: readonly ListRow[], openId?: string) {
  /** Where the focus is, or was last. */
  const place = useRef({ id: '', index: 0 })
  const isFocused = useRef(false)

  const focusRow = (index: number) => {
    const row = rows[index]
    if (!row) return
    const focus = () => findLink(row.id)?.focus({ preventScroll: true })
    list.current?.scrollIntoView({ index, done: () => requestAnimationFrame(focus) })
  }
  const move = (from: number, step: 1 | -1) => {
    let index = from
    while (rows[index]?.kind === 'section') index += step
    focusRow(index)
  }

  // A row takes the focus with it when it is archived, or pinned out of sight. The next one gets it.
  useEffect(() => {
    const frame = requestAnimationFrame(() => {
      const { id, index } = place.current
      if (!isFocused.current || document.activeElement !== document.body) return
      const next = rows.findIndex(row => row.id === id)
      move(next < 0 ? Math.min(index, rows.length - 1) : next, -1)
    })
    return () => cancelAnimationFrame(frame)
  })

  return {
    onFocus({ target }: FocusEvent<HTMLElement>) {
      // Also in the menu of a row, which is drawn elsewhere.
      isFocused.current = true
      const id = target.closest<HTMLElement>('[data-session-id]')?.dataset.sessionId
      if (id !== undefined) {
        place.current = { id, index: rows.findIndex(row => row.id === id) }
      } else if (target.matches('[data-virtuoso-scroller]:focus-visible')) {
        const known = [place.current.id, openId].map(id => rows.findIndex(row => row.id === id))
        move(known.find(index => index >= 0) ?? 0, 1)
      }
    },
    onBlur() {
      isFocused.current = false
    },
    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      if (!(event.target instanceof HTMLElement) || !event.target.matches('.session-body')) return
      const { index } = place.current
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
      if (event.key === 'Tab' && event.shiftKey) skipOnce(event.currentTarget.querySelector('[data-virtuoso-scroller]'))
    },
  }
}

function findLink(id: string): HTMLElement | null {
  return document.querySelector(`[data-session-id="${CSS.escape(id)}"] .session-body`)
}

/** On the way back the list itself would send the focus into it again. */
function skipOnce(scroller: HTMLElement | null): void {
  if (!scroller) return
  scroller.tabIndex = -1
  setTimeout(() => {
    scroller.tabIndex = 0
  })
}
