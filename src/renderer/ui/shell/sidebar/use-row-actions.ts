import { type RefObject, useState } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { archiveSession, togglePin } from './session-actions'

/** What people do with a chat in its row, whatever that looks like. */
export function useRowActions(session: SessionMetaRecord, row: RefObject<HTMLElement | null>) {
  const [isArchiving, setArchiving] = useState(false)
  const archive = async () => {
    if (isArchiving) return
    setArchiving(true)
    await keepFocusNear(row.current, () => archiveSession(session.id))
    setArchiving(false)
  }
  const pin = () => keepFocusNear(row.current, () => togglePin(session))
  return { isArchiving, archive, pin }
}

/** A row that leaves the page takes the focus with it. Then the row that stood beside it gets it. */
async function keepFocusNear(row: HTMLElement | null, act: () => Promise<void>): Promise<void> {
  const item = row?.closest('li')
  const neighbours = [item?.nextElementSibling, item?.previousElementSibling]
  const links = neighbours.map(neighbour => neighbour?.querySelector<HTMLElement>('.session-body'))
  await act()
  requestAnimationFrame(() => {
    if (document.activeElement === document.body) links.find(link => link?.isConnected)?.focus({ preventScroll: true })
  })
}
