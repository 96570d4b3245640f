import { memo, type Ref, useImperativeHandle, useMemo, useRef } from 'react'
import { Virtuoso, type VirtuosoHandle } from 'react-virtuoso'
import type { Session } from '../../../../shared/session/session'
import { getMessageText } from '../../../core/session/message-text'
import { buildMessageRenderItems } from '../../../engine/messages/render-items'
import { TestId } from '../../test-ids'

type ScrollBehavior = 'auto' | 'smooth'

/** What the chat's page asks of its list. */
export interface MessageListHandle {
  scrollToTop(behavior?: ScrollBehavior): void
  scrollToBottom(behavior?: ScrollBehavior): void
  /** False when the list has no such message. */
  scrollToMessage(messageId: string, behavior?: ScrollBehavior): boolean
  /** The user has just sent a message: it rises to the top, with room for its reply below. */
  setIsNewMessage(isNew: boolean): void
}

interface MessageListProps {
  currentSession: Session
  className?: string
  ref?: Ref<MessageListHandle>
}

/** Every message of a chat, of which only those near the view are drawn. Mount one for each chat: `key={session.id}`. */
export const MessageList = memo(({ currentSession, className, ref }: MessageListProps) => {
  const list = useRef<VirtuosoHandle>(null)
  const items = useMemo(() => buildMessageRenderItems(currentSession.messages), [currentSession.messages])

  useImperativeHandle(ref, () => ({
    scrollToTop: (behavior = 'auto') => list.current?.scrollToIndex({ index: 0, align: 'start', behavior }),
    scrollToBottom: (behavior = 'auto') => list.current?.scrollTo({ top: Number.POSITIVE_INFINITY, behavior }),
    scrollToMessage(messageId, behavior = 'smooth') {
      const index = items.findIndex(({ messages }) => messages.some(({ id }) => id === messageId))
      if (index >= 0) list.current?.scrollToIndex({ index, align: 'center', behavior })
      return index >= 0
    },
    setIsNewMessage() {},
  }))

  return (
    <Virtuoso
      ref={list}
      className={className}
      data={items}
      computeItemKey={(_, { key }) => key}
      initialTopMostItemIndex={{ index: 'LAST', align: 'end' }}
      followOutput="auto"
      increaseViewportBy={2000}
      itemContent={(_, { messages }) =>
        messages.map(message => (
          <article key={message.id} data-testid={TestId.message.item} aria-label={message.role} className="px-4 py-2">
            <p data-testid={TestId.message.content} className="whitespace-pre-wrap wrap-anywhere">
              {getMessageText(message)}
            </p>
          </article>
        ))
      }
    />
  )
})
MessageList.displayName = 'MessageList'
