import { Button } from '@mantine/core'
import { useQuery } from '@tanstack/react-query'
import { useParams } from '@tanstack/react-router'
import { useSetAtom } from 'jotai'
import { type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { Session } from '../../../../shared/session/session'
import { clearSessionActivity } from '../../../engine/actions/session-activity'
import { submitNewUserMessage } from '../../../engine/messages/send-message'
import { useGenerationStop } from '../../../engine/messages/use-stop-operation'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { currentSessionIdAtom } from '../../../platform/state/current-session'
import { navigate } from '../../../platform/ui-state/navigation'
import { ErrorBoundary } from '../../shell/frame/error-boundary'
import { Page } from '../../shell/frame/page'
import { InputBox, type SubmitPayload } from '../input/input-box'
import { MessageList, type MessageListHandle } from '../message-list/message-list'
import { useSessionLockState } from '../session-effects/use-session-lock-state'
import { SessionMenu } from './session-menu'

/** One chat: its messages, and below them the box to write in. */
export function SessionPage() {
  const { sessionId = '' } = useParams({ strict: false })
  return <Conversation key={sessionId} sessionId={sessionId} />
}

function Conversation({ sessionId }: { sessionId: string }) {
  // Only what these parts need is read: a reply that grows redraws nothing here.
  const name = useSessionPart(sessionId, session => session?.name)
  const isGone = useSessionPart(sessionId, session => session === null)
  const list = useRef<MessageListHandle>(null)
  useOpenedSession(sessionId, name !== undefined)

  if (isGone) return <ConversationNotFound />
  if (name === undefined) return <Page>{null}</Page>
  return (
    <Page title={name} right={<SessionMenu sessionId={sessionId} />}>
      <div className="flex h-full flex-col">
        <Messages sessionId={sessionId} list={list} />
        <ErrorBoundary name="session-inputbox">
          <Input sessionId={sessionId} list={list} />
        </ErrorBoundary>
      </div>
    </Page>
  )
}

interface PartProps {
  sessionId: string
  list: RefObject<MessageListHandle | null>
}

function Messages({ sessionId, list }: PartProps) {
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  return session && <MessageList ref={list} currentSession={session} className="min-h-0 flex-1" />
}

function Input({ sessionId, list }: PartProps) {
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  const lockState = useSessionLockState(session)
  const { requestStop, status } = useGenerationStop(sessionId)
  // Each call gives a new function that does the same. With the first one the box is not drawn again for every word.
  const [stop] = useState(() => requestStop)
  const { provider, modelId } = session?.settings ?? {}
  const model = useMemo(() => (provider && modelId ? { provider, modelId } : undefined), [provider, modelId])

  const onSubmit = useCallback(
    async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
      const { autoScrollNewMessagesToTop } = rendererApplication.settings.getSettings()
      list.current?.setIsNewMessage(autoScrollNewMessagesToTop)
      list.current?.scrollToBottom('auto')
      await submitNewUserMessage(sessionId, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
    },
    [sessionId, list],
  )
  const onSelectModel = useCallback(
    async (provider: string, modelId: string) => {
      await rendererApplication.sessions.updateSession(sessionId, session => ({
        ...session,
        settings: { ...session.settings, provider, modelId },
      }))
    },
    [sessionId],
  )
  return (
    <InputBox
      sessionId={sessionId}
      sessionType={session?.type}
      model={model}
      lockState={lockState}
      onSelectModel={onSelectModel}
      onSubmit={onSubmit}
      onStopGenerating={stop}
      stopGenerationStatus={status}
    />
  )
}

function ConversationNotFound() {
  const t = useTranslate()
  return (
    <Page>
      <div className="grid h-full place-content-center justify-items-center gap-4 p-4 text-center">
        <h1 className="text-lg font-semibold">{t('Conversation not found')}</h1>
        <Button onClick={() => navigate('/', { replace: true })}>{t('Back to HomePage')}</Button>
      </div>
    </Page>
  )
}

function useOpenedSession(sessionId: string, isThere: boolean): void {
  const setCurrentSessionId = useSetAtom(currentSessionIdAtom)
  useEffect(() => {
    if (isThere) setCurrentSessionId(sessionId) // Also after Back, or a link.
    clearSessionActivity(sessionId)
  }, [sessionId, isThere, setCurrentSessionId])

  const settings = useSessionPart(sessionId, session => (session?.type === 'picture' ? undefined : session?.settings))
  const { provider, modelId } = settings ?? {}
  useEffect(() => {
    if (provider && modelId) rendererApplication.lastUsedModelStore.getState().setChatModel(provider, modelId)
  }, [provider, modelId])
}

function useSessionPart<Part>(sessionId: string, select: (session: Session | null) => Part): Part | undefined {
  return useQuery({ ...rendererApplication.sessionQueryBridge.queries.session(sessionId), select }).data
}
