import { useState } from 'react'
import { archiveSession } from './session-actions'

/** Archives the chat of a row, once however often it is asked for. */
export function useArchiving(sessionId: string, isOpen: boolean) {
  const [isArchiving, setArchiving] = useState(false)
  const archive = async () => {
    if (isArchiving) return
    setArchiving(true)
    await archiveSession(sessionId, isOpen)
    setArchiving(false)
  }
  return { isArchiving, archive }
}
