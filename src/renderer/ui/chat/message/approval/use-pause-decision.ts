import { type KeyboardEvent, type MouseEvent, type PointerEvent, useLayoutEffect, useRef, useState } from 'react'
import type { PendingPauseInteraction } from '../../../../core/pauses/pending-interactions'
import {
  continuePausedToolCall,
  disableToolCallLimitPauseAndContinue,
  stopPausedToolCall,
} from '../../../../engine/sending/settle-tool-calls'
import { useTranslate } from '../../../../locales/translate'
import { getLogger } from '../../../../platform/logging/logger'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { getPauseInteractionKey, isPositivePauseAction, type PauseAction } from './pause-interactions'

/** After another request has come up, people need as long to see it. */
const READING_MILLISECONDS = 300

const log = getLogger('pending-action-bar')

export interface PauseDecision {
  /** What is being done with the request; a second decision has to wait for it. */
  pending: PauseAction | undefined
  /** The last one taken in this bar. */
  last: PauseAction
  decide(action: PauseAction, event: MouseEvent): void
  /** Goes on, and no longer asks at the limit. */
  continueWithoutPauses(scope: 'session' | 'global', event: MouseEvent): void
  /** For the element around all buttons. */
  handlers: { onPointerDownCapture(event: PointerEvent): void; onKeyDownCapture(event: KeyboardEvent): void }
}

interface Failure {
  log: string
  /** For people. */
  notice: string
}

/** Decides on the first of the requests, once for each click that was meant for it. */
export function usePauseDecision(sessionId: string, interactions: readonly PendingPauseInteraction[]): PauseDecision {
  const t = useTranslate()
  const [running, setRunning] = useState<{ key: string; action: PauseAction }>()
  const [last, setLast] = useState<PauseAction>('approve')
  const head = interactions[0]
  const key = head && getPauseInteractionKey(head)
  const { isMeant, handlers } = useMeantClicks(key)
  // Once the request is taken up the next one can be decided, while the reply goes on for as long as it needs.
  const isWaiting = running && interactions.some(interaction => getPauseInteractionKey(interaction) === running.key)
  if (running && !isWaiting) setRunning(undefined)

  const run = async (action: PauseAction, event: MouseEvent, work: () => Promise<void>, failed: Failure) => {
    if (!key || isWaiting || !isMeant(event)) return
    const own = { key, action }
    setLast(action)
    setRunning(own)
    try {
      await work()
    } catch (error) {
      log.error(failed.log, error)
      toastActions.add(failed.notice)
    }
    setRunning(current => (current === own ? undefined : current))
  }

  return {
    pending: isWaiting ? running.action : undefined,
    last,
    handlers,
    decide(action, event) {
      if (!head) return
      const settle = isPositivePauseAction(action) ? continuePausedToolCall : stopPausedToolCall
      void run(action, event, () => settle(sessionId, head.messageId, head.toolCallId), {
        log: `Failed to ${action} paused tool call:`,
        notice: t('Failed to apply the action. Please try again.'),
      })
    },
    continueWithoutPauses(scope, event) {
      if (head?.kind !== 'tool_call_limit') return
      const { messageId, toolCallId, maxToolCalls: count } = head
      void run(
        'continue',
        event,
        async () => {
          await disableToolCallLimitPauseAndContinue(sessionId, messageId, toolCallId, scope)
          toastActions.add(
            scope === 'global'
              ? t(
                  "Chats won't pause every {{count}} steps anymore. You can turn it back on for a chat in its Conversation Settings.",
                  { count },
                )
              : t(
                  "This chat won't pause every {{count}} steps anymore. You can turn it back on in Conversation Settings.",
                  { count },
                ),
          )
        },
        {
          log: 'Failed to turn off the step pause:',
          notice: t('Failed to update the setting. Please try again.'),
        },
      )
    },
  }
}

/**
 * A click counts when it began after people could see what it is about. The second half of a double click did not, nor
 * did a key that is still held down.
 */
function useMeantClicks(key: string | undefined) {
  const shownAt = useRef(0)
  const pressedAt = useRef<number>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: from the moment of another request
  useLayoutEffect(() => {
    shownAt.current = performance.now()
  }, [key])
  const handlePress = (event: PointerEvent | KeyboardEvent) => {
    pressedAt.current = event.timeStamp
  }
  return {
    isMeant(event: MouseEvent): boolean {
      const begun = pressedAt.current ?? event.timeStamp
      pressedAt.current = undefined
      return begun - shownAt.current >= READING_MILLISECONDS
    },
    handlers: {
      onPointerDownCapture: handlePress,
      onKeyDownCapture(event: KeyboardEvent) {
        if (!event.repeat) handlePress(event)
        else if (event.key === 'Enter' || event.key === ' ') event.preventDefault()
      },
    },
  }
}
