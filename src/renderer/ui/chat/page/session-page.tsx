import { useParams } from '@tanstack/react-router'
import { useCallback, useMemo, useRef } from 'react'
import type { Session } from '../../../../shared/session/session'
import { submitNewUserMessage } from '../../../engine/messages/send-message'
import { useGenerationStop } from '../../../engine/messages/use-stop-operation'
import { rendererApplication } from '../../../platform/application'
import { Page } from '../../shell/frame/page'
import { InputBox, type SubmitPayload } from '../input/input-box'
import { MessageList, type MessageListHandle } from '../message-list/message-list'
import { useSessionLockState } from './lock-state'

export function SessionPage() {
  const { sessionId } = useParams({ strict: false })
  const { session } = rendererApplication.sessionHooks.useSession(sessionId)
  if (!session) return <Page>{null}</Page>
  return <Conversation key={session.id} session={session} />
}

function Conversation({ session }: { session: Session }) {
  const list = useRef<MessageListHandle>(null)
  const { requestStop, status } = useGenerationStop(session.id)
  const lockState = useSessionLockState(session)
  const { provider, modelId } = session.settings ?? {}
  const model = useMemo(() => (provider && modelId ? { provider, modelId } : undefined), [provider, modelId])

  const onSubmit = useCallback(
    async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
      list.current?.setIsNewMessage(true)
      list.current?.scrollToBottom('auto')
      await submitNewUserMessage(session.id, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
    },
    [session.id],
  )
  const onSelectModel = useCallback(() => {}, [])

  return (
    <Page title={session.name}>
      <div className="flex h-full flex-col">
        <MessageList key={`message-list${session.id}`} ref={list} currentSession={session} className="min-h-0 flex-1" />
        <InputBox
          key={session.id}
          sessionId={session.id}
          sessionType={session.type}
          model={model}
          lockState={lockState}
          onSelectModel={onSelectModel}
          onSubmit={onSubmit}
          onStopGenerating={requestStop}
          stopGenerationStatus={status}
        />
      </div>
    </Page>
  )
}
