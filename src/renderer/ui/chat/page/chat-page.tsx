/*
 * Shows the chat named in the route, from the decision whether it may load at all down to its
 * messages and the input. ChatPage asks the startup record for a target: null leads to the failure
 * screen, an id to Conversation inside an error boundary that reports a crash to the same record.
 * Conversation selects just the name, in which undefined stands for still loading and null for no
 * such chat, and picks the screen from it. Chat below it follows the whole session and keeps the
 * previous one in sight until the next is read.
 */
import { Button, Loader } from '@mantine/core'
import { useQuery } from '@tanstack/react-query'
import { useParams } from '@tanstack/react-router'
import { useSetAtom } from 'jotai'
import { useCallback, useEffect, useRef, useState } from 'react'
import { clearSessionActivity } from '../../../engine/actions/session-activity'
import { useChatModel } from '../../../engine/sessions/use-new-chat-model'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { currentSessionIdAtom } from '../../../platform/ui-state/current-session'
import { navigate } from '../../../platform/ui-state/navigation'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { Page } from '../../render/frame/page'
import { MessageList, type MessageListHandle } from '../conversation/message-list/message-list'
import { ThreadHistoryDrawer } from '../conversation/threads/thread-history-drawer'
import { ChatInput } from './chat-input'
import { ChatMenu } from './chat-menu'
import { ChatTitle } from './chat-title'
import { EmptyPage } from './empty-page'
import { FailedConversation, UnreadableStorage } from './failed-conversation'
import { useSessionLockState } from './use-session-lock-state'
import {
  useSessionStartupGuard,
  useSessionStartupLoadTarget,
  useSessionStartupQueryFailure,
} from './use-session-startup'

/** People who wait longer for a chat are told that it is on its way. */
const PATIENCE_MILLISECONDS = 1000

/** One chat, or the choice what becomes of it when it has failed to open before. */
export function ChatPage() {
  const { sessionId = '' } = useParams({ strict: false })
  const loadTarget = useSessionStartupLoadTarget(sessionId)
  if (loadTarget === null) return <FailedConversation sessionId={sessionId} />
  // A crash while drawing is recorded as a failure of this chat. The target then turns to null,
  // and the next render takes the branch above instead of drawing the same chat again.
  return (
    <ErrorBoundary name="ChatPage" resetKey={loadTarget} onError={() => sessionStartupRecovery.fail(loadTarget)}>
      <Conversation sessionId={loadTarget} />
    </ErrorBoundary>
  )
}

/** Its messages, and below them the box to write in. */
function Conversation({ sessionId }: { sessionId: string }) {
  // Only what these parts need is read: a reply that grows redraws nothing here.
  const query = rendererApplication.sessionQueryBridge.queries.session(sessionId)
  // A missing session becomes null here, so that undefined is left to mean that nothing has been
  // read yet. The checks below depend on that difference.
  const { data: name, error, refetch } = useQuery({ ...query, select: session => session?.name ?? null })
  // Has to stay above the failure hook. Effects run in the order they are declared, so the load is
  // begun before it is settled, abandoned or failed, even when a cached chat does it all in one
  // commit.
  useSessionStartupGuard(sessionId, name !== undefined)
  // An error counts only while there is no name. If a later refetch fails, the first operand is
  // false and the chat that is already open stays open.
  const storageFailure = useSessionStartupQueryFailure(sessionId, name === undefined && error)
  useOpenedSession(sessionId, typeof name === 'string')

  // On a move from chat A to one still unread, A's name stays for up to a second and is then taken
  // away, until the new name is there.
  const title = useLast(name ?? undefined)
  const isLate = useIsLate(name === undefined)
  // The early returns come after all hooks, which React needs in the same order on each render. An
  // error the disk is not to blame for has no branch here: it is recorded as a failure, and
  // ChatPage then changes the screen.
  if (name === null) return <ConversationNotFound />
  if (storageFailure) return <UnreadableStorage failure={storageFailure} retry={refetch} />
  return (
    <Page
      title={title !== undefined && !isLate && <ChatTitle sessionId={sessionId} name={title} />}
      right={<ChatMenu key={sessionId} sessionId={sessionId} />}
    >
      <Chat sessionId={sessionId} isLate={isLate} />
    </Page>
  )
}

/**
 * Drawn again for every piece of a reply, but not what it holds: the same chat gives the same properties. Until the chat
 * is read, the last one stays in sight, so that nothing flashes, and people can write already.
 */
function Chat({ sessionId, isLate }: { sessionId: string; isLate: boolean }) {
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  // From here on, session is the chat asked for and shown may still be the one before. The list
  // draws shown but is inert without session, so nobody acts on messages of a chat they have left.
  const shown = useLast(session ?? undefined)
  const sessionLocks = useSessionLockState(shown)
  const list = useRef<MessageListHandle>(null)
  const { provider, modelId } = shown?.settings ?? {}
  const model = useChatModel(provider, modelId)

  // The setting is read when a message is sent, not when this is drawn, so the callback needs no
  // dependencies and stays the same. Without a list, as before the first chat is read, both calls
  // are skipped.
  const makeRoomForMessage = useCallback(() => {
    const { autoScrollNewMessagesToTop } = rendererApplication.settings.getSettings()
    list.current?.setIsNewMessage(autoScrollNewMessagesToTop)
    list.current?.scrollToBottom('auto')
  }, [])
  const viewMessage = useCallback((messageId: string) => void list.current?.scrollToMessage(messageId), [])
  return (
    <div className="flex h-full flex-col">
      <div className="relative min-h-0 flex-1">
        <div className={`h-full ${isLate ? 'opacity-30 transition-opacity' : ''}`} inert={!session}>
          {shown && (
            <MessageList
              key={shown.id}
              ref={list}
              currentSession={shown}
              sessionLocks={sessionLocks}
              className="h-full"
            />
          )}
        </div>
        {(isLate || !shown) && <ChatOnItsWay />}
      </div>
      <ChatInput
        key={sessionId}
        sessionId={sessionId}
        sessionType={session?.type}
        model={shown && model}
        lockState={session ? sessionLocks : undefined}
        onSend={makeRoomForMessage}
        onViewCompactionSummary={viewMessage}
      />
      <ThreadHistoryDrawer sessionId={sessionId} />
    </div>
  )
}

/** It comes into sight slowly: most chats are there before anybody sees it. */
function ChatOnItsWay() {
  const t = useTranslate()
  return (
    <div
      role="status"
      aria-label={t('Loading...')}
      className="absolute inset-0 grid place-content-center transition-opacity duration-500 starting:opacity-0"
    >
      <Loader color="parlane-tertiary" />
    </div>
  )
}

function ConversationNotFound() {
  const t = useTranslate()
  return (
    <EmptyPage title={t('Conversation not found')}>
      <Button onClick={() => navigate('/', { replace: true })}>{t('Back to HomePage')}</Button>
    </EmptyPage>
  )
}

/** While there is no value, the last one. */
function useLast<Value>(value: Value | undefined): Value | undefined {
  // Written while drawing, so a new value is returned in the same render. The values A, undefined,
  // B give A, A, B. Null would be kept like any other value, which is why callers turn it into
  // undefined first.
  const last = useRef(value)
  if (value !== undefined) last.current = value
  return last.current
}

/**
 * A wait of 400 ms clears the timer and is never late; one of 1500 ms is late from 1000 ms until
 * it ends. Moving to another unread chat during a wait does not start the count again, since
 * isWaiting stays true.
 */
function useIsLate(isWaiting: boolean): boolean {
  const [isLate, setLate] = useState(false)
  useEffect(() => {
    if (!isWaiting) return undefined
    const timer = setTimeout(() => setLate(true), PATIENCE_MILLISECONDS)
    return () => {
      clearTimeout(timer)
      setLate(false)
    }
  }, [isWaiting])
  // The cleanup resets the state only after the render in which the wait ended. Without the second
  // operand, that render would still fade a chat that has just arrived.
  return isLate && isWaiting
}

function useOpenedSession(sessionId: string, isThere: boolean): void {
  const setCurrentSessionId = useSetAtom(currentSessionIdAtom)
  useEffect(() => {
    if (isThere) setCurrentSessionId(sessionId) // Also after Back, or a link.
    clearSessionActivity(sessionId)
  }, [sessionId, isThere, setCurrentSessionId])

  // Pictures yield no settings, so their model is not stored as the last one used for chats. The
  // effect below depends on the two strings and not on the settings object, so changes to other
  // settings don't store the model again.
  const settings = useSessionPart(sessionId, session => (session.type === 'picture' ? undefined : session.settings))
  const { provider, modelId } = settings ?? {}
  useEffect(() => {
    if (provider && modelId) rendererApplication.lastUsedModelStore.getState().setChatModel(provider, modelId)
  }, [provider, modelId])
}
