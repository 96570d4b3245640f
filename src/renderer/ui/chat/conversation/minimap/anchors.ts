// What the rail beside a chat leads to: each message of the user, with the beginning of its reply.
import { useRef } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { getMessagePreviewText } from '../../message/timeline-layout/preview-text'

export interface MinimapAnchor {
  messageId: string
  text: string
  /** Once the reply is complete. */
  assistantText?: string
}

type Anchors = readonly MinimapAnchor[]
type Messages = readonly Message[]

/** The same list as before unless something in it has changed, so that a growing reply leaves the rail alone. */
export function useMinimapAnchors(messages: Messages): Anchors {
  const last = useRef<{ messages: Messages; anchors: Anchors }>(undefined)
  if (last.current && canReuseMinimapAnchorsDuringGeneration(last.current.messages, messages)) {
    return last.current.anchors
  }
  const built = buildMinimapAnchors(messages)
  const anchors = last.current && areMinimapAnchorsEqual(last.current.anchors, built) ? last.current.anchors : built
  last.current = { messages, anchors }
  return anchors
}

export function isUserNavigationMessage({ role, isSummary, backgroundTask }: Message): boolean {
  return role === 'user' && !isSummary && !backgroundTask
}

export function buildMinimapAnchors(messages: Messages): Anchors {
  return messages.flatMap((message, index) => {
    if (!isUserNavigationMessage(message)) return []
    const reply = findReply(messages, index)
    const assistantText = reply && !reply.generating ? getMessagePreviewText(reply) : undefined
    return { messageId: message.id, text: getMessagePreviewText(message), assistantText }
  })
}

/** Nothing but replies that are being written has changed, and these have no preview yet. */
export function canReuseMinimapAnchorsDuringGeneration(previous: Messages, current: Messages): boolean {
  if (previous.length !== current.length) return false
  for (let index = 0; index < current.length; index++) {
    const [before, now] = [previous[index], current[index]]
    if (before === now) continue
    const isSameReply = before?.id === now?.id && before?.role === 'assistant' && now?.role === 'assistant'
    if (!isSameReply || !before.generating || !now.generating) return false
  }
  return true
}

export function areMinimapAnchorsEqual(some: Anchors, others: Anchors): boolean {
  return (
    some.length === others.length &&
    some.every(({ messageId, text, assistantText }, index) => {
      const other = others[index]
      return messageId === other?.messageId && text === other.text && assistantText === other.assistantText
    })
  )
}

function findReply(messages: Messages, question: number): Message | undefined {
  for (let index = question + 1; index < messages.length; index++) {
    const message = messages[index]
    if (message?.role === 'user') return undefined
    if (message?.role === 'assistant' && !message.isSummary && !message.isForkMarker) return message
  }
  return undefined
}
