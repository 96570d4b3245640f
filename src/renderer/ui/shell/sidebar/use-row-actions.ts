import { type RefObject, useState } from 'react'
import type { SessionMetaRecord } from '../../../../shared/session/session'
import { keepFocusNear } from '../../render/components/keep-focus-near'
import { archiveSession, togglePin } from './session-actions'

/** What opens the chat of a row. */
const CHAT = '.session-body'

/** What people do with a chat in its row, whatever that looks like. */
export function useRowActions(session: SessionMetaRecord, row: RefObject<HTMLElement | null>) {
  const [isArchiving, setArchiving] = useState(false)
  const archive = async () => {
    if (isArchiving) return
    setArchiving(true)
    await keepFocusNear(row.current, CHAT, () => archiveSession(session.id))
    setArchiving(false)
  }
  const pin = () => keepFocusNear(row.current, CHAT, () => togglePin(session))
  return { isArchiving, archive, pin }
}
