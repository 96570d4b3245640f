/*
 * Lists the messages of a session that wait for the current reply, under a header that shows how
 * full the queue is or why it is paused. It subscribes to the queue store, so it redraws as
 * messages are added, changed or sent, and hands each row its number and the conditions that hold
 * for the whole queue. Mounting it also wakes the queue of that session. With nothing waiting it
 * draws nothing, but its subscriptions and effects stay in place.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconAlertTriangle, IconList, IconPlaylistX } from '@tabler/icons-react'
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { isActionAvailableInMode } from '../../../../engine/actions/session-mode'
import { useSessionMode } from '../../../../engine/actions/work-mode'
import { resumeQueueAndDrain, wakeQueuedUserMessages } from '../../../../engine/queue/deliver-messages'
import {
  clearPendingQueuedMessages,
  getQueue,
  MAX_QUEUED_MESSAGES,
  messageQueueStore,
  type QueuePausedReason,
} from '../../../../engine/queue/message-queue'
import type { Translate } from '../../../../locales/translate'
import { useTranslate } from '../../../../locales/translate'
import { focusMessageInput } from '../../../../platform/ui-state/message-input'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { TestId } from '../../../test-ids'
import { QueuedMessageItem } from './queued-message-item'

/** The messages of a chat that wait to be sent. */
export function QueuedMessagePanel({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  // Messages already on their way are left out, so the count and the numbers cover only those that
  // wait. The filter has to stay outside the selector: it makes a new array at each call, which
  // the store would take for a change every time.
  const items = useStore(messageQueueStore, state => getQueue(sessionId, state)).filter(({ inFlight }) => !inFlight)
  const pausedReason = useStore(messageQueueStore, ({ paused }) => paused[sessionId])
  // Depends on the mode of the session and so is the same for each row. The pause is passed on
  // separately, because it disables the button instead of hiding it.
  const canSteer = isActionAvailableInMode('steer-queued-message', useSessionMode(sessionId))
  // Runs on mounting and when the session changes. The arrow returns the result of the call, so
  // that has to be nothing or a cleanup function.
  useEffect(() => wakeQueuedUserMessages(sessionId), [sessionId])
  const list = useScrollToNewItem(items.length, items.at(-1)?.id)

  // Must come after the hooks above, which have to run in the same order on each draw, even with
  // an empty queue.
  if (items.length === 0) return null
  return (
    <section
      aria-label={t('Will send after the current response finishes')}
      data-testid={TestId.chat.queuedMessageBar}
      className="mb-2 rounded-2xl border border-line bg-background-secondary text-sm"
    >
      <header className="flex min-h-9 items-center gap-2 py-1 ps-3 pe-2">
        {pausedReason ? (
          <>
            <IconAlertTriangle size={16} className="shrink-0 text-tint-warning" />
            <span role="status" className="flex-1 text-tint-warning">
              {getQueuePausedReasonText(pausedReason, t)}
            </span>
            <Button
              size="compact-sm"
              variant="light"
              className="shrink-0"
              data-testid={TestId.chat.queuedMessageSendNow}
              onClick={() => resumeQueueAndDrain(sessionId)}
            >
              {t('Send now')}
            </Button>
          </>
        ) : (
          <>
            <IconList size={16} className="shrink-0 text-tint-tertiary" />
            <span className="flex-1 text-tint-secondary">{t('Will send after the current response finishes')}</span>
            <span dir="ltr" className="shrink-0 text-xs text-tint-tertiary tabular-nums">
              {items.length} / {MAX_QUEUED_MESSAGES}
            </span>
          </>
        )}
        <AppTooltip label={t('Clear queue')}>
          <ActionIcon
            size="sm"
            variant="subtle"
            color="gray"
            aria-label={t('Clear queue')}
            data-testid={TestId.chat.queuedMessageClear}
            onClick={() => {
              clearPendingQueuedMessages(sessionId)
              // With nothing left to wait, the panel vanishes along with the button just pressed,
              // so the focus goes to the message box.
              focusMessageInput()
            }}
          >
            <IconPlaylistX size={18} />
          </ActionIcon>
        </AppTooltip>
      </header>
      <ol ref={list} className="max-h-[min(30dvh,180px)] overflow-y-auto border-t border-line py-1">
        {items.map((item, index) => (
          <QueuedMessageItem
            key={item.id}
            sessionId={sessionId}
            item={item}
            number={index + 1}
            isPaused={pausedReason !== undefined}
            canSteer={canSteer}
          />
        ))}
      </ol>
    </section>
  )
}

export function getQueuePausedReasonText(reason: QueuePausedReason, t: Translate): string {
  // The Record type makes a new reason for a pause a type error until it has a text here.
  const texts: Record<QueuePausedReason, string> = {
    stopped: t('Generation was stopped, queued messages were not sent'),
    error: t('An error occurred, queued messages were not sent'),
    'agent-mode-suggested': t('Sending paused'),
    'conversation-changed': t('The conversation changed, queued messages were not sent'),
  }
  return texts[reason]
}

/**
 * Scrolls to the end when a message was added there, and otherwise leaves the list where people
 * scrolled it. Growing from 2 to 3 with a new last id scrolls; an edit or a removal does not.
 */
function useScrollToNewItem(count: number, lastId: string | undefined) {
  const list = useRef<HTMLOListElement>(null)
  // What the last run saw. It starts with the first values, so messages already waiting when the
  // panel mounts cause no scrolling.
  const shown = useRef({ count, lastId })
  useLayoutEffect(() => {
    const hasGrown = count > shown.current.count && lastId !== shown.current.lastId
    // Brought up to date on each run, also when the list has shrunk. After 3 and then 2 messages,
    // a third counts as growth again.
    shown.current = { count, lastId }
    if (hasGrown) list.current?.scrollTo({ top: list.current.scrollHeight })
  }, [count, lastId])
  return list
}
