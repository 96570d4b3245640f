/*
 * Draws a chat as a window onto its rows. The messages of the archived threads and of the session
 * are joined and grouped into rows, and only those within the range from useListScrolling are
 * rendered, between two spacers that stand for the rest. The scroller's events go back to that
 * hook, which moves the range. The page's handle, the rail and the buttons all steer through the
 * one navigation object it returns, and marks on single messages are worked out here and passed
 * down.
 */
import { type MouseEvent, memo, type Ref, useEffect, useImperativeHandle, useMemo, useRef, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import type { Session } from '../../../../../shared/session/session'
import type { SessionLockState } from '../../../../core/session/lock-state'
import { getFork } from '../../../../core/session/reachable-messages'
import { areSystemPromptsHidden, resolveSessionMode } from '../../../../engine/actions/session-mode'
import { getSessionAgentModeEntry } from '../../../../engine/actions/work-mode-entry'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { useUIStore } from '../../../../platform/ui-state/ui-store'
import { ErrorBoundary } from '../../../render/frame/error-boundary'
import { BlockCodeCollapsedStateProvider } from '../../../render/markdown/code/collapsed-state'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { AssistantFaceContext } from '../../message/message-avatar'
import { useMinimapAnchors } from '../minimap/anchors'
import { MessageMinimapRail } from '../minimap/message-minimap-rail'
import { MessageNavigation } from '../minimap/message-navigation'
import { useThreadLabels } from '../threads/use-thread-labels'
import type { ScrollBehavior } from './follow-output'
import { ListMessage } from './list-item'
import type { ListNavigation } from './list-navigation'
import { buildMessageRenderItems, type MessageRenderItem } from './render-items'
import './message-list.css'
import { ReturnBar, type ReturnBarHandle } from './return-bar'
import { ScrollToBottomButton } from './scroll-to-bottom-button'
import { useListScrolling } from './use-list-scrolling'

/** What the chat's page asks of its list. */
export interface MessageListHandle {
  /**
   * Without a behavior this and scrollToBottom use 'auto', while scrollToMessage glides with
   * 'smooth'.
   */
  scrollToTop(behavior?: ScrollBehavior): void
  scrollToBottom(behavior?: ScrollBehavior): void
  /** False when the list has no such message. */
  scrollToMessage(messageId: string, behavior?: ScrollBehavior): boolean
  /** The user has just sent a message: it rises to the top, with room for its reply below. */
  setIsNewMessage(isNew: boolean): void
}

interface MessageListProps {
  /**
   * The list is memoized and compares props by identity, so a session changed in place would not
   * make it render; pass a new object.
   */
  currentSession: Session
  sessionLocks: SessionLockState
  className?: string
  ref?: Ref<MessageListHandle>
}

const HIGHLIGHT_MILLISECONDS = 2500

/** Every message of a chat, of which only those near the view are drawn. Mount one for each chat: `key={session.id}`. */
export const MessageList = memo(({ currentSession: session, sessionLocks, className = '', ref }: MessageListProps) => {
  // With archived threads the joined array is a new one, so this memo is what keeps the rows and
  // the summary below from being computed again at each render.
  const messages = useMemo(() => getAllMessages(session.messages, session.threads), [session.messages, session.threads])
  const items = useMemo(() => buildMessageRenderItems(messages), [messages])
  const latestSummary = useMemo(() => messages.findLast(message => message.isSummary), [messages])
  const sessionMode = resolveSessionMode(getSessionAgentModeEntry(session.id, session).value)
  const threads = useThreadLabels(session, sessionMode)
  // Hidden prompts stay in the messages and in their rows and only get isHidden later, so the
  // setting never shifts a row's index.
  const hidesSystemPrompts = areSystemPromptsHidden(
    sessionMode,
    useSettingsStore(settings => settings.hideSystemPromptMessage),
  )
  const autoCollapseCodeBlock = useSettingsStore(settings => settings.autoCollapseCodeBlock)
  const isSmall = useIsSmallScreen()
  const isFullWidth = useUIStore(ui => ui.widthFull)
  const { assistantAvatarKey: avatarKey, picUrl, type } = session
  // A context value made anew at each render would draw every reader of the context again.
  const face = useMemo(() => ({ avatarKey, picUrl, sessionType: type }), [avatarKey, picUrl, type])

  // The hook reads the stored scroll position only at its first render, which is why each chat
  // needs its own mount.
  const scrolling = useListScrolling(session.id, items, sessionLocks.anyReplyGenerating)
  const { navigation, found } = scrolling
  // Stays null on wide screens, where no ReturnBar is mounted, so the scroll handler has to call
  // it with `?.`.
  const returnBar = useRef<ReturnBarHandle>(null)
  const [isNewMessage, setIsNewMessage] = useState(false)
  const [highlightedId, highlight] = useHighlight()
  // There is no dependency list, so the handle is made again after each render. An older one does
  // the same, because navigation and the state setters keep their identity.
  useImperativeHandle(ref, () => ({
    scrollToTop: (behavior = 'auto') => navigation.scrollToTop(behavior),
    scrollToBottom: (behavior = 'auto') => navigation.scrollToBottom(behavior),
    scrollToMessage(messageId, behavior = 'smooth') {
      const isThere = navigation.scrollToMessage(messageId, behavior)
      // An unknown id returns false and leaves an earlier highlight as it is.
      if (isThere) highlight(messageId)
      return isThere
    },
    setIsNewMessage,
  }))

  // Session messages come after the archived ones, so this is the newest of the current thread, or
  // the last archived one when the session has none.
  const lastMessage = messages.at(-1)
  const drawMessage = (msg: Message) => {
    // A fork with a single list has nothing to switch to and is passed on as undefined, just like
    // no fork.
    const fork = getFork(session.messageForksHash, msg.id)
    return (
      <ListMessage
        key={msg.id}
        msg={msg}
        thread={threads.labels[msg.id]}
        currentThreadTarget={threads.target}
        fork={fork && fork.lists.length > 1 ? fork : undefined}
        sessionId={session.id}
        sessionType={session.type ?? 'chat'}
        sessionLocks={sessionLocks}
        sessionMode={sessionMode}
        isHidden={msg.role === 'system' && hidesSystemPrompts}
        isLastReply={msg === lastMessage && msg.role === 'assistant'}
        isLatestSummary={msg === latestSummary}
        isHighlighted={msg.id === highlightedId || msg.id === found?.messageId}
        foundWords={msg.id === found?.messageId ? found.words : undefined}
      />
    )
  }
  // The key changes when a row leaves the group: once u2 follows u1 and a1, the row group-u1
  // becomes u1 and a1, and both messages are mounted anew. The `|| undefined` drops a data
  // attribute altogether, as React would write false out as "false" and a selector for its
  // presence would still match.
  const drawItem = (item: MessageRenderItem) => (
    <div
      key={item.key}
      className="message-row"
      data-row-key={item.key}
      data-full-width={isFullWidth || undefined}
      data-new={(isNewMessage && item.type === 'group' && item === items.at(-1)) || undefined}
    >
      {item.messages.map(drawMessage)}
    </div>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: this only keeps the focus where it is
    <div ref={scrolling.element} className={`message-list ${className}`.trim()} onMouseDown={keepFocus}>
      <AssistantFaceContext value={face}>
        <BlockCodeCollapsedStateProvider defaultCollapsed={autoCollapseCodeBlock}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: this only watches how people scroll */}
          <div
            ref={scrolling.scroller}
            className="message-scroller"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: for the arrow keys
            tabIndex={0}
            onPointerDown={scrolling.handleTouch}
            onKeyDown={scrolling.handleTouch}
            onClickCapture={scrolling.handleClick}
            onWheel={scrolling.handleWheel}
            onScrollEnd={scrolling.handleScrollEnd}
            onScroll={event => {
              // Measured once, before the first handler, since that one may draw rows at once and
              // change the height. With a scrollHeight of 5000 and a clientHeight of 800, the
              // largest scrollTop is 4200.
              const { scrollTop, scrollHeight, clientHeight } = event.currentTarget
              scrolling.handleScroll(scrollTop, scrollHeight - clientHeight)
              returnBar.current?.handleScroll(scrollTop, scrollHeight - clientHeight)
            }}
          >
            <div>
              <div className="message-space" style={{ height: scrolling.spaceAbove }} />
              {items.slice(scrolling.range.start, scrolling.range.end).map(drawItem)}
              <div className="message-space" style={{ height: scrolling.spaceBelow }} />
            </div>
          </div>
        </BlockCodeCollapsedStateProvider>
      </AssistantFaceContext>
      {isSmall ? (
        <>
          <ReturnBar
            ref={returnBar}
            onTop={() => navigation.scrollToTop()}
            onPrevious={() => navigation.scrollToPrevious()}
          />
          <ScrollToBottomButton onClick={() => navigation.scrollToBottom()} />
        </>
      ) : (
        <ErrorBoundary name="message-ways" fallback={NoWays}>
          <Ways messages={messages} navigation={navigation} />
        </ErrorBoundary>
      )}
    </div>
  )
})
// The function inside memo is anonymous, so React's tools would have no name to show.
MessageList.displayName = 'MessageList'

/** One damaged message must not take the chat away. */
const NoWays = () => null

/** On wide screens: a rail with what the user said, and buttons that lead from one to the next. */
function Ways({ messages, navigation }: { messages: readonly Message[]; navigation: ListNavigation }) {
  // The hook runs in this component, below the ErrorBoundary, so that an error it throws takes
  // away the rail and buttons but not the list.
  const anchors = useMinimapAnchors(messages)
  return (
    <>
      {anchors.length > 0 && <MessageMinimapRail anchors={anchors} onJump={navigation.scrollToAnchor} />}
      <MessageNavigation
        onScrollToTop={navigation.scrollToTop}
        onScrollToBottom={navigation.scrollToBottom}
        onScrollToPrev={navigation.scrollToPrevious}
        onScrollToNext={navigation.scrollToNext}
      />
    </>
  )
}

/** Whoever clicks a button of a message, such as to copy it, goes on writing in the message box. */
function keepFocus(event: MouseEvent<HTMLElement>): void {
  // Preventing mousedown stops the focus from moving, yet the click still fires. React also sends
  // up events from portals, whose targets lie outside currentTarget in the DOM; those keep their
  // normal focus.
  const { target, currentTarget } = event
  // What happens in a dialog of a message also arrives here.
  if (target instanceof Element && currentTarget.contains(target) && target.closest('button')) event.preventDefault()
}

/** Those of the archived threads come first. */
function getAllMessages(messages: Message[], threads: Session['threads'] = []): Message[] {
  // Threads holding [a, b] and [c] with messages [d] give [a, b, c, d]. Without threads the
  // session's own array is returned uncopied, so it must not be changed.
  return threads.length > 0 ? [...threads.flatMap(thread => thread.messages), ...messages] : messages
}

/**
 * The id is wrapped in an object so that highlighting the same message again is a new state and
 * restarts the timer. Marked at 0 and again at 2000 ms, it fades at 4500 ms, not at 2500.
 */
function useHighlight() {
  const [highlight, setHighlight] = useState<{ messageId: string }>()
  useEffect(() => {
    const timer = highlight && setTimeout(() => setHighlight(undefined), HIGHLIGHT_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [highlight])
  return [highlight?.messageId, (messageId: string) => setHighlight({ messageId })] as const
}
