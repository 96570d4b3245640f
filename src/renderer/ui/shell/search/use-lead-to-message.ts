/*
 * Scrolls at once if the chat is open and its list can do so; otherwise it switches chats and
 * tries again whenever `messageScrolling` changes in the UI store. `stopLast` ends both
 * subscriptions on arrival, on leaving for another chat or on the next call.
 */
import { useRouter } from '@tanstack/react-router'
import { useCallback, useRef } from 'react'
import { getRouteSessionId, switchCurrentSession } from '../../../engine/actions/switch-session'
import { scrollToMessage } from '../../../platform/ui-state/scroll-messages'
import { uiStore } from '../../../platform/ui-state/ui-store'

/** Opens the chat, and leads to the message as soon as the list is there, unless people have gone elsewhere by then. */
export function useLeadToMessage() {
  const router = useRouter()
  const stopLast = useRef(() => {})
  return useCallback(
    (sessionId: string, messageId: string, words: string) => {
      stopLast.current()
      const lead = () => scrollToMessage(sessionId, messageId, 'center', 'auto', words)
      if (getRouteSessionId() === sessionId && lead()) return
      const stopWaiting = uiStore.subscribe(({ messageScrolling }, before) => {
        if (messageScrolling !== before.messageScrolling && lead()) stopLast.current()
      })
      const stopWatching = router.subscribe('onBeforeNavigate', () => {
        if (getRouteSessionId() !== sessionId) stopLast.current()
      })
      stopLast.current = () => {
        stopWaiting()
        stopWatching()
      }
      // Comes after the subscriptions, or a list that is ready at once could be missed.
      switchCurrentSession(sessionId)
    },
    [router],
  )
}
