import { useEffect, useState } from 'react'
import { useUIStore } from '../../../../platform/ui-state/ui-store'

/**
 * Whether people see the end of the chat. Until the list has told its place, that of the last chat stands in the store,
 * and a way to the end would fade away over a chat that opens there: so it counts as seen.
 */
export function useIsAtEnd(): boolean {
  const isAtBottom = useUIStore(ui => ui.messageScrollingAtBottom)
  const [isPlaceKnown, setPlaceKnown] = useState(false)
  useEffect(() => setPlaceKnown(true), [])
  return isAtBottom || !isPlaceKnown
}
