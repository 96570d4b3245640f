/*
 * Draws the chat named in the route and connects its input to sending, stopping and the choice of
 * a model. SessionPage selects only the name, which decides between the not found screen, the
 * failure screen with a retry, and the page itself. Chat subscribes to the whole session and hands
 * the list and the input callbacks that stay the same while a reply grows. During a change of chat
 * both fall back on the previous value for up to a second, after which the old title and messages
 * disappear.
 */
import { Button } from '@mantine/core'
import { useQuery } from '@tanstack/react-query'
import { useParams } from '@tanstack/react-router'
import { useSetAtom } from 'jotai'
import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Session } from '../../../../shared/session/session'
import { clearSessionActivity } from '../../../engine/actions/session-activity'
import { submitNewUserMessage } from '../../../engine/messages/send-message'
import { useGenerationStop } from '../../../engine/messages/use-stop-operation'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { currentSessionIdAtom } from '../../../platform/ui-state/current-session'
import { navigate } from '../../../platform/ui-state/navigation'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { Page } from '../../render/frame/page'
import { InputBox, type SubmitPayload } from '../input/input-box'
import { runAction } from '../message-actions/run-action'
import { MessageList, type MessageListHandle } from '../message-list/message-list'
import { useSessionLockState } from '../session-effects/use-session-lock-state'
import { ThreadHistoryDrawer } from '../threads/thread-history-drawer'
import { EmptyPage } from './empty-page'
import { FailedConversation } from './failed-conversation'
import { SessionMenu } from './session-menu'
import { SessionTitle } from './session-title'

/** How long the last chat stays in sight while the next one is read, so that nothing flashes. */
const LONGEST_LOOK_BACK_MILLISECONDS = 1000

/** One chat: its messages, and below them the box to write in. */
export function SessionPage() {
  const { sessionId = '' } = useParams({ strict: false })
  // Only what these parts need is read: a reply that grows redraws nothing here.
  const { data: name, isError, refetch } = useSessionPart(sessionId, session => session?.name ?? null)
  useOpenedSession(sessionId, typeof name === 'string')

  const title = useLastWhileWaiting(name ?? undefined)
  if (name === null) return <ConversationNotFound />
  // Only an error without any name leads here. A chat already in the cache stays open when a later
  // read fails.
  if (name === undefined && isError) return <FailedConversation sessionId={sessionId} onRetry={refetch} />
  return (
    <Page
      title={title !== undefined && <SessionTitle sessionId={sessionId} name={title} />}
      right={<SessionMenu key={sessionId} sessionId={sessionId} />}
    >
      <Chat sessionId={sessionId} />
    </Page>
  )
}

/**
 * Drawn again for every piece of a reply, but not what it holds: the same chat gives the same properties. People can
 * write before the chat is read.
 */
function Chat({ sessionId }: { sessionId: string }) {
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  const shown = useLastWhileWaiting(session ?? undefined)
  // Locks are derived from the chat in sight, which may be the previous one. That is why the input
  // below gets them only once session is there, and isn't held back by the locks of another chat.
  const sessionLocks = useSessionLockState(shown)
  const { requestStop, status } = useGenerationStop(sessionId)
  const list = useRef<MessageListHandle>(null)
  const { provider, modelId } = shown?.settings ?? {}
  // Built from the two strings, so each piece of a reply gives the input the same object, even if
  // the session around it is new. Both are needed; with only one of them there is no model.
  const model = useMemo(() => (provider && modelId ? { provider, modelId } : undefined), [provider, modelId])

  // The list is told of the new message and scrolled before the message is submitted, so it is
  // prepared when the message arrives. Settings and list are read at the time of the call, which
  // leaves the chat's id as the only dependency. The submission is awaited, so a failure reaches
  // the caller.
  const onSubmit = useCallback(
    async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
      const { autoScrollNewMessagesToTop } = rendererApplication.settings.getSettings()
      list.current?.setIsNewMessage(autoScrollNewMessagesToTop)
      list.current?.scrollToBottom('auto')
      await submitNewUserMessage(sessionId, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
    },
    [sessionId],
  )
  // The update is a function of the stored chat, not of the one drawn here, and it spreads the
  // existing settings, so only the provider and the model are replaced.
  const onSelectModel = useCallback(
    (provider: string, modelId: string) => {
      const choose = runAction(() =>
        rendererApplication.sessions.updateSession(sessionId, chat => ({
          ...chat,
          settings: { ...chat.settings, provider, modelId },
        })),
      )
      choose()
    },
    [sessionId],
  )
  const viewMessage = useCallback((messageId: string) => void list.current?.scrollToMessage(messageId), [])
  return (
    <div className="flex h-full flex-col">
      <div className="min-h-0 flex-1" inert={!session}>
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
      <ErrorBoundary name="session-inputbox" resetKey={sessionId}>
        <InputBox
          key={sessionId}
          sessionId={sessionId}
          sessionType={session?.type}
          model={model}
          lockState={session ? sessionLocks : undefined}
          onSelectModel={onSelectModel}
          onSubmit={onSubmit}
          onStopGenerating={requestStop}
          stopGenerationStatus={status}
          onViewCompactionSummary={viewMessage}
        />
      </ErrorBoundary>
      <ThreadHistoryDrawer sessionId={sessionId} />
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

/** While there is no value, the last one for a moment. */
function useLastWhileWaiting<Value>(value: Value | undefined): Value | undefined {
  const last = useRef(value)
  if (value !== undefined) last.current = value
  const isWaiting = value === undefined
  const [isLongWait, setLongWait] = useState(false)
  // Depends on whether there is a wait, not on the value, so several changes of value don't touch
  // the timer. The cleanup also resets the flag, so that the next wait has its full second again.
  useEffect(() => {
    if (!isWaiting) return undefined
    const timer = setTimeout(() => setLongWait(true), LONGEST_LOOK_BACK_MILLISECONDS)
    return () => {
      clearTimeout(timer)
      setLongWait(false)
    }
  }, [isWaiting])
  // A value that is there wins over the flag, which may still be set in the render that ends a
  // long wait.
  return value ?? (isLongWait ? undefined : last.current)
}

function useOpenedSession(sessionId: string, isThere: boolean): void {
  const setCurrentSessionId = useSetAtom(currentSessionIdAtom)
  // The chat becomes the current one only when it has been found, so a link to a missing chat
  // leaves the former one in place. Its activity is cleared in either case.
  useEffect(() => {
    if (isThere) setCurrentSessionId(sessionId) // Also after Back, or a link.
    clearSessionActivity(sessionId)
  }, [sessionId, isThere, setCurrentSessionId])

  // A picture session gives undefined, which keeps its model out of the store for chats.
  const { data: settings } = useSessionPart(sessionId, session =>
    session?.type === 'picture' ? undefined : session?.settings,
  )
  const { provider, modelId } = settings ?? {}
  useEffect(() => {
    if (provider && modelId) rendererApplication.lastUsedModelStore.getState().setChatModel(provider, modelId)
  }, [provider, modelId])
}

/**
 * The inline selectors are new functions on each render and so run each time. The query library
 * keeps the former result when the content is equal, so a part that hasn't changed causes no
 * redraw.
 */
function useSessionPart<Part>(sessionId: string, select: (session: Session | null) => Part) {
  return useQuery({ ...rendererApplication.sessionQueryBridge.queries.session(sessionId), select })
}
