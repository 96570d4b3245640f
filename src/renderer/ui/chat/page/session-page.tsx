import { Button } from '@mantine/core'
import { useQuery } from '@tanstack/react-query'
import { useParams } from '@tanstack/react-router'
import { useSetAtom } from 'jotai'
import { useCallback, useEffect, useMemo, useRef } from 'react'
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
import { EmptyPage } from './empty-page'
import { FailedConversation } from './failed-conversation'
import { SessionMenu } from './session-menu'

/** One chat: its messages, and below them the box to write in. */
export function SessionPage() {
  const { sessionId = '' } = useParams({ strict: false })
  return <Conversation key={sessionId} sessionId={sessionId} />
}

function Conversation({ sessionId }: { sessionId: string }) {
  // Only what these parts need is read: a reply that grows redraws nothing here.
  const { data: name, isError, refetch } = useSessionPart(sessionId, session => session?.name ?? null)
  useOpenedSession(sessionId, typeof name === 'string')

  if (name === null) return <ConversationNotFound />
  if (name === undefined)
    return isError ? <FailedConversation sessionId={sessionId} onRetry={refetch} /> : <Page>{null}</Page>
  return (
    <Page title={name} right={<SessionMenu sessionId={sessionId} />}>
      <Chat sessionId={sessionId} />
    </Page>
  )
}

/** Drawn again for every piece of a reply, but not what it holds: the same chat gives the same properties. */
function Chat({ sessionId }: { sessionId: string }) {
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  const sessionLocks = useSessionLockState(session)
  const { requestStop, status } = useGenerationStop(sessionId)
  const list = useRef<MessageListHandle>(null)
  const { provider, modelId } = session?.settings ?? {}
  const model = useMemo(() => (provider && modelId ? { provider, modelId } : undefined), [provider, modelId])

  const onSubmit = useCallback(
    async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
      const { autoScrollNewMessagesToTop } = rendererApplication.settings.getSettings()
      list.current?.setIsNewMessage(autoScrollNewMessagesToTop)
      list.current?.scrollToBottom('auto')
      await submitNewUserMessage(sessionId, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
    },
    [sessionId],
  )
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
  return (
    <div className="flex h-full flex-col">
      {session && (
        <MessageList ref={list} currentSession={session} sessionLocks={sessionLocks} className="min-h-0 flex-1" />
      )}
      <ErrorBoundary name="session-inputbox">
        <InputBox
          sessionId={sessionId}
          sessionType={session?.type}
          model={model}
          lockState={sessionLocks}
          onSelectModel={onSelectModel}
          onSubmit={onSubmit}
          onStopGenerating={requestStop}
          stopGenerationStatus={status}
        />
      </ErrorBoundary>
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

function useOpenedSession(sessionId: string, isThere: boolean): void {
  const setCurrentSessionId = useSetAtom(currentSessionIdAtom)
  useEffect(() => {
    if (isThere) setCurrentSessionId(sessionId) // Also after Back, or a link.
    clearSessionActivity(sessionId)
  }, [sessionId, isThere, setCurrentSessionId])

  const { data: settings } = useSessionPart(sessionId, session =>
    session?.type === 'picture' ? undefined : session?.settings,
  )
  const { provider, modelId } = settings ?? {}
  useEffect(() => {
    if (provider && modelId) rendererApplication.lastUsedModelStore.getState().setChatModel(provider, modelId)
  }, [provider, modelId])
}

function useSessionPart<Part>(sessionId: string, select: (session: Session | null) => Part) {
  return useQuery({ ...rendererApplication.sessionQueryBridge.queries.session(sessionId), select })
}
