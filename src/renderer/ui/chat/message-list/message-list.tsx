import { type MouseEvent, memo, type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import type { SessionLockState } from '../../../core/session/lock-state'
import { getFork } from '../../../core/session/reachable-messages'
import { getSessionAgentModeEntry } from '../../../engine/actions/agent-mode-entry'
import { isActionAvailableInMode, resolveSessionMode } from '../../../engine/actions/session-mode'
import { buildMessageRenderItems, type MessageRenderItem } from '../../../engine/messages/render-items'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { BlockCodeCollapsedStateProvider } from '../../render/markdown/code/collapsed-state'
import type { ScrollBehavior } from './follow-output'
import { ListMessage } from './list-item'
import './message-list.css'
import { ReturnBar, type ReturnBarHandle } from './return-bar'
import { ScrollToBottomButton } from './scroll-to-bottom-button'
import { useListScrolling } from './use-list-scrolling'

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
  sessionLocks: SessionLockState
  className?: string
  ref?: Ref<MessageListHandle>
}

const HIGHLIGHT_MILLISECONDS = 2500

/** Every message of a chat, of which only those near the view are drawn. Mount one for each chat: `key={session.id}`. */
export const MessageList = memo(({ currentSession: session, sessionLocks, className = '', ref }: MessageListProps) => {
  const messages = useMemo(() => getAllMessages(session.messages, session.threads), [session.messages, session.threads])
  const items = useMemo(() => buildMessageRenderItems(messages), [messages])
  const latestSummary = useMemo(() => messages.findLast(message => message.isSummary), [messages])
  const sessionMode = resolveSessionMode(getSessionAgentModeEntry(session.id, session).value)
  const hidesSystemPrompts =
    useSettingsStore(settings => settings.hideSystemPromptMessage) ||
    !isActionAvailableInMode('session-system-prompt', sessionMode)
  const autoCollapseCodeBlock = useSettingsStore(settings => settings.autoCollapseCodeBlock)
  const isFullWidth = useUIStore(ui => ui.widthFull)

  const scrolling = useListScrolling(session.id, items, sessionLocks.anyReplyGenerating)
  const reach = useGrowingReach()
  const returnBar = useRef<ReturnBarHandle>(null)
  const [isNewMessage, setIsNewMessage] = useState(false)
  const [highlightedId, highlight] = useHighlight()
  useImperativeHandle(ref, () => ({
    scrollToTop: (behavior = 'auto') => scrolling.scrollToTop(behavior),
    scrollToBottom: (behavior = 'auto') => scrolling.scrollToBottom(behavior),
    scrollToMessage(messageId, behavior = 'smooth') {
      const isThere = scrolling.scrollToMessage(messageId, behavior)
      if (isThere) highlight(messageId)
      return isThere
    },
    setIsNewMessage,
  }))

  const lastMessage = messages.at(-1)
  const drawMessage = (msg: Message) => {
    const fork = getFork(session.messageForksHash, msg.id)
    return (
      <ListMessage
        key={msg.id}
        msg={msg}
        fork={fork && fork.lists.length > 1 ? fork : undefined}
        sessionId={session.id}
        sessionType={session.type ?? 'chat'}
        sessionLocks={sessionLocks}
        sessionMode={sessionMode}
        isHidden={msg.role === 'system' && hidesSystemPrompts}
        isLastReply={msg === lastMessage && msg.role === 'assistant'}
        isLatestSummary={msg === latestSummary}
        isHighlighted={msg.id === highlightedId}
      />
    )
  }
  const drawItem = (index: number, item: MessageRenderItem) => (
    <div
      className="message-row"
      data-full-width={isFullWidth || undefined}
      data-new={(isNewMessage && item.type === 'group' && index === items.length - 1) || undefined}
    >
      {item.messages.map(drawMessage)}
    </div>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: this only keeps the focus where it is
    <div ref={scrolling.element} className={`message-list ${className}`.trim()} onMouseDown={keepFocus}>
      <BlockCodeCollapsedStateProvider defaultCollapsed={autoCollapseCodeBlock}>
        <Virtuoso
          ref={scrolling.list}
          scrollerRef={scrolling.scrollerRef}
          data={items}
          computeItemKey={(_, { key }) => key}
          itemContent={drawItem}
          components={edges}
          increaseViewportBy={reach}
          // A row that is higher than guessed is put in place in the same frame, before anybody sees it push the others.
          skipAnimationFrameInResizeObserver
          {...scrolling.opening}
          atTopStateChange={scrolling.handleAtTopChange}
          atBottomStateChange={scrolling.handleAtBottomChange}
          totalListHeightChanged={scrolling.handleHeightChange}
          onPointerDown={scrolling.handleTouch}
          onKeyDown={scrolling.handleTouch}
          onWheel={scrolling.handleWheel}
          onScroll={event => {
            const { scrollTop, scrollHeight, clientHeight } = event.currentTarget
            scrolling.handleScroll(scrollTop, scrollHeight - clientHeight)
            returnBar.current?.handleScroll(scrollTop, scrollHeight - clientHeight)
          }}
        />
      </BlockCodeCollapsedStateProvider>
      <ReturnBar
        ref={returnBar}
        onTop={() => scrolling.scrollToTop('smooth')}
        onPrevious={scrolling.scrollToPrevious}
      />
      <ScrollToBottomButton onClick={() => scrolling.scrollToBottom('smooth')} />
    </div>
  )
})
MessageList.displayName = 'MessageList'

/** Whoever clicks a button of a message, such as to copy it, goes on writing in the message box. */
function keepFocus(event: MouseEvent<HTMLElement>): void {
  const { target, currentTarget } = event
  // What happens in a dialog of a message also arrives here.
  if (target instanceof Element && currentTarget.contains(target) && target.closest('button')) event.preventDefault()
}

const edges = {
  Header: () => <div className="h-3" />,
  Footer: () => <div className="h-4" />,
}

/** Those of the archived threads come first. */
function getAllMessages(messages: Message[], threads: Session['threads'] = []): Message[] {
  return threads.length > 0 ? [...threads.flatMap(thread => thread.messages), ...messages] : messages
}

/** How far rows are drawn above and below the view, in pixels. */
const REACHES = [100, 400, 800, 1400, 2000] as const

/** What is in view comes first; the rows around it are drawn bit by bit, whenever nobody waits for anything. */
function useGrowingReach(): number {
  const [step, setStep] = useState(0)
  useEffect(() => {
    if (step >= REACHES.length - 1) return undefined
    const waiting = requestIdleCallback(() => setStep(step + 1))
    return () => cancelIdleCallback(waiting)
  }, [step])
  return REACHES[step] ?? 0
}

function useHighlight() {
  const [highlight, setHighlight] = useState<{ messageId: string }>()
  useEffect(() => {
    const timer = highlight && setTimeout(() => setHighlight(undefined), HIGHLIGHT_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [highlight])
  return [highlight?.messageId, (messageId: string) => setHighlight({ messageId })] as const
}
