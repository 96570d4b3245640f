/*
 * Shows one queued message as a list row that is either a one-line preview with its actions or an
 * inline editor. The row holds only the switch between the two; the text and the steering state
 * come in with the item, and changes go back to the queue by session id and message id. While the
 * editor is mounted it holds the message, and both saving and cancelling unmount it and so run the
 * cleanup of that hold. The helpers at the end reduce a message to what the preview has room for.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconCornerRightUp, IconPaperclip, IconPencil, IconTrash } from '@tabler/icons-react'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { bringsTextOfOthers } from '../../../../core/session/added-text'
import { holdQueuedMessage } from '../../../../engine/queue/deliver-messages'
import {
  getQueuedMessageText,
  isSteerableQueuedMessage,
  type QueuedMessage,
  removeQueuedMessage,
  requestSteerQueuedMessage,
  updateQueuedMessageText,
} from '../../../../engine/queue/message-queue'
import { useTranslate } from '../../../../locales/translate'
import { focusMessageInput } from '../../../../platform/ui-state/message-input'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { TestId } from '../../../test-ids'

interface QueuedMessageItemProps {
  sessionId: string
  item: QueuedMessage
  /** Its place among those that wait, from 1. */
  number: number
  isPaused: boolean
  canSteer: boolean
}

export function QueuedMessageItem(props: QueuedMessageItemProps) {
  const { sessionId, item, number } = props
  // Lives in the row, which the panel keys by message id, so an open editor stays with its message
  // when those before it leave and the numbers shift.
  const [isEditing, setIsEditing] = useState(false)
  return (
    <li
      data-testid={TestId.chat.queuedMessageItem}
      className="group flex min-h-8 items-center gap-2 ps-3 pe-2 has-[textarea]:items-start has-[textarea]:py-1"
    >
      <span className="w-4 shrink-0 text-center text-xs leading-6 text-tint-tertiary tabular-nums">{number}</span>
      {isEditing ? (
        <ItemEditor sessionId={sessionId} item={item} onEnd={() => setIsEditing(false)} />
      ) : (
        <WaitingItem {...props} onEdit={() => setIsEditing(true)} />
      )}
    </li>
  )
}

function WaitingItem({ sessionId, item, isPaused, canSteer, onEdit }: QueuedMessageItemProps & { onEdit: () => void }) {
  const t = useTranslate()
  const attachments = countQueuedMessageAttachments(item.message)
  // Judged from the message alone, while the mode and the pause come in as props. Without canSteer
  // the button is left out; with a message that can't be steered, or a paused queue, it is there
  // but disabled.
  const isSteerable = isSteerableQueuedMessage(item.message)
  return (
    <>
      <span dir="auto" className="min-w-0 flex-1 truncate">
        {getQueuedMessageSummary(item.message)}
      </span>
      {attachments > 0 && (
        <span className="flex shrink-0 items-center gap-0.5 text-xs text-tint-secondary">
          <IconPaperclip size={14} />
          {attachments}
        </span>
      )}
      <span
        data-marked={item.steerRequested}
        className="flex shrink-0 items-center gap-0.5 opacity-60 group-focus-within:opacity-100 group-hover:opacity-100 data-marked:opacity-100"
      >
        {item.steerRequested && (
          <span role="status" className="animate-pulse px-1 text-xs text-tint-brand">
            {t('Interjecting…')}
          </span>
        )}
        {canSteer && !item.steerRequested && (
          <ItemAction
            label={t('Send now')}
            hint={
              isSteerable
                ? t('Send immediately instead of waiting for the current reply')
                : t('Messages with attachments cannot jump the queue')
            }
            testId={TestId.chat.queuedMessageSteer}
            disabled={!isSteerable || isPaused}
            onClick={() => requestSteerQueuedMessage(sessionId, item.id)}
          >
            <IconCornerRightUp size={16} />
          </ItemAction>
        )}
        <ItemAction label={t('Edit')} testId={TestId.chat.queuedMessageEdit} onClick={onEdit}>
          <IconPencil size={16} />
        </ItemAction>
        <ItemAction
          label={t('Remove queued message')}
          testId={TestId.chat.queuedMessageRemove}
          onClick={() => {
            removeQueuedMessage(sessionId, item.id)
            // The button that had the focus goes away with the row, so the focus is moved to the
            // message box instead of being lost.
            focusMessageInput()
          }}
        >
          <IconTrash size={16} />
        </ItemAction>
      </span>
    </>
  )
}

interface ItemActionProps {
  label: string
  /** Said in place of the label under the pointer. */
  hint?: string
  testId: string
  disabled?: boolean
  onClick: () => void
  children: React.ReactNode
}

/**
 * The hint falls back to the label, so the tooltip and the accessible name differ only where a
 * hint is given. The steer button stays "Send now" for screen readers while its hint says what it
 * does or why it can't.
 */
function ItemAction({ label, hint = label, testId, disabled, onClick, children }: ItemActionProps) {
  return (
    <AppTooltip label={hint}>
      <ActionIcon
        size="sm"
        variant="subtle"
        color="gray"
        aria-label={label}
        data-testid={testId}
        disabled={disabled}
        onClick={onClick}
      >
        {children}
      </ActionIcon>
    </AppTooltip>
  )
}

/** As long as it is open, the message is not sent. */
function ItemEditor({ sessionId, item, onEnd }: { sessionId: string; item: QueuedMessage; onEnd: () => void }) {
  const t = useTranslate()
  // Read once as the editor opens, so a later change of the item doesn't overwrite what is being
  // typed.
  const [text, setText] = useState(() => getQueuedMessageText(item.message))
  // Once true it stays true until the editor closes, even if the added text is deleted again.
  // Nothing drawn depends on it, so a ref will do.
  const isToldByOthers = useRef(false)
  const field = useRef<HTMLTextAreaElement>(null)
  // The arrow passes on what holdQueuedMessage returns, and React runs that when the editor closes
  // or the ids change. With braces and no return the hold would not be released here.
  useEffect(() => holdQueuedMessage(sessionId, item.id), [sessionId, item.id])
  // Runs only after mounting, so a redraw during typing can't move the caret or scroll the list.
  useEffect(() => {
    const element = field.current
    element?.focus()
    element?.setSelectionRange(element.value.length, element.value.length) // People mostly add something.
    element?.closest('li')?.scrollIntoView({ block: 'nearest' })
  }, [])

  // Shared by saving, Escape and Cancel. The text field disappears with onEnd, so the focus needs
  // a new place.
  const end = () => {
    onEnd()
    focusMessageInput()
  }
  const save = () => {
    // White space around the text is not stored. If nothing else is left, the message is removed,
    // whatever it carries besides its text.
    const trimmed = text.trim()
    if (trimmed) updateQueuedMessageText(sessionId, item.id, trimmed, isToldByOthers.current)
    else removeQueuedMessage(sessionId, item.id)
    end()
  }
  const handleKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing, Enter and Escape belong to it, and must neither save nor
    // cancel.
    if (event.nativeEvent.isComposing) return
    // Shift+Enter is no save and passes through to the textarea, where it makes a new line.
    const isSave = event.key === 'Enter' && !event.shiftKey
    if (!isSave && event.key !== 'Escape') return
    // Keeps Enter from also adding a line break, and the next line keeps handlers further up from
    // acting on the same key.
    event.preventDefault()
    event.stopPropagation()
    if (isSave) save()
    else end()
  }
  return (
    <div className="min-w-0 flex-1">
      <textarea
        ref={field}
        aria-label={t('Edit')}
        value={text}
        onChange={({ currentTarget: { value } }) => {
          // Here text is still what was there before the change, so the two can be compared. Once
          // the ref is true, the comparison is skipped.
          isToldByOthers.current ||= bringsTextOfOthers(text, value)
          setText(value)
        }}
        onKeyDown={handleKeyDown}
        className="field-sizing-content block max-h-[8.5rem] min-h-[3.25rem] w-full resize-none rounded-lg border border-line-control bg-background-primary px-2 py-1 leading-5 outline-none focus:border-tint-brand"
      />
      <div className="flex flex-wrap items-center justify-end gap-2 pt-1">
        <span className="flex-1 text-xs text-tint-tertiary">
          {t('Enter to save · Esc to cancel · keeps its place in the queue')}
        </span>
        <Button size="compact-xs" variant="subtle" color="gray" onClick={end}>
          {t('Cancel')}
        </Button>
        <Button size="compact-xs" onClick={save}>
          {t('Save')}
        </Button>
      </div>
    </div>
  )
}

export function getQueuedMessageSummary(message: Message): string {
  // Trimming comes first, so leading blank lines don't make the preview empty: "\n Look\nat this"
  // gives "Look". A message without text gives an empty string.
  return getQueuedMessageText(message).trim().split('\n', 1)[0] ?? ''
}

/**
 * Images are counted among the content parts, while files and links have lists of their own that
 * may be absent. Two images and one file give 3.
 */
export function countQueuedMessageAttachments({ contentParts, files = [], links = [] }: Message): number {
  return contentParts.filter(({ type }) => type === 'image').length + files.length + links.length
}
